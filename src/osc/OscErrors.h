/*
 * Gives OSC failures their exception types: a base that returns its stored message, and a parse
 * error with fixed text.
 */
#pragma once
#include <exception>

namespace OSC {

class TError : public std::exception {
public:
    explicit TError(const char* message) : mMessage(message) {}  // a text that lasts
    const char* what() const noexcept override { return mMessage; }

private:
    const char* mMessage;
};

class TParseError : public TError {
public:
    TParseError() : TError("OSC: parse error") {}
};

}  // namespace OSC
