/*
 * Holds back notices per thread: the first keeper made on a thread collects them, and later ones
 * inside it stay idle.
 */
#include "gp/PostponedMessages.h"

#include "gp/Messages.h"

static thread_local PostponedMessages* tMessageKeeper = nullptr;

PostponedMessages::PostponedMessages() {
    if (!tMessageKeeper) tMessageKeeper = this;
}

PostponedMessages::~PostponedMessages() {
    if (tMessageKeeper != this) return;
    // Cleared before the loop, or ShowMessageBox would add to mTexts while it is walked.
    tMessageKeeper = nullptr;
    for (const std::string& text : mTexts) ShowMessageBox(text.c_str());
}

bool PostponedMessages::Keep(const char* text) {
    if (tMessageKeeper) tMessageKeeper->mTexts.emplace_back(text);
    return tMessageKeeper != nullptr;
}
