#pragma once
#include <deque>
#include <string>
#include <vector>

#include "platform/MessageBox.h"

// Answers the message boxes of a test and keeps what they said. Without an answer left, the first button is pressed.
class MessageBoxes {
public:
    explicit MessageBoxes(std::deque<int32_t> answers = {}) : mAnswers(std::move(answers)) {
        mPrevious = platform::SetMessageBoxHandler([this](const platform::MessageBoxRequest& request) {
            shown.push_back(request);
            if (mAnswers.empty()) return request.buttonSet == 2 || request.buttonSet == 3 ? 2 : 0;
            const int32_t answer = mAnswers.front();
            mAnswers.pop_front();
            return answer;
        });
    }
    ~MessageBoxes() { platform::SetMessageBoxHandler(std::move(mPrevious)); }

    std::string LastText() const { return shown.empty() ? "" : shown.back().text; }

    std::vector<platform::MessageBoxRequest> shown;

private:
    std::deque<int32_t> mAnswers;
    platform::MessageBoxHandler mPrevious;
};
