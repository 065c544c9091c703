#pragma once
#include <string>
#include <vector>

// While one of these lives, the calling thread's message boxes that only tell something are kept. The outermost shows
// them as it ends. For work under a lock that others can't wait for as long as the user reads; questions can't be kept.
class PostponedMessages {
public:
    PostponedMessages();
    ~PostponedMessages();
    PostponedMessages(const PostponedMessages&) = delete;
    PostponedMessages& operator=(const PostponedMessages&) = delete;

    static bool Keep(const char* text);  // false: it can be shown now

private:
    std::vector<std::string> mTexts;
};
