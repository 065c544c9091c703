/*
 * Adds clients to a TShared and reads from a common log who was told and in which order. Each
 * client adds its letter and then runs mThen, through which a test can change the list while it is
 * being walked.
 */
#include "tools/TShared.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace {

struct Client : TNotified {
    Client(std::string& log, char name) : mLog(log), mName(name) {}
    void OnChange() {
        mLog += mName;
        if (mThen) mThen();
    }
    std::unique_ptr<TSlot> MakeSlot() { return std::make_unique<Slot<Client>>(this, &Client::OnChange); }

    std::string& mLog;
    char mName;
    std::function<void()> mThen;
};

TEST(TShared, TellsItsClientsInOrder) {
    std::string log;
    TShared subject;
    Client a(log, 'a'), b(log, 'b'), c(log, 'c');
    subject.AddClientSilently(a.MakeSlot());
    subject.AddClientSilently(b.MakeSlot());
    subject.AddClient(c.MakeSlot(), true);
    EXPECT_EQ(log, "c");
    subject.NotifyAllExcept(&a);
    EXPECT_EQ(log, "cbc");
    b.Detach(&subject);
    // Leaving twice does nothing the second time.
    b.Detach(&subject);
    EXPECT_EQ(subject.FindSlot(&b), nullptr);
    subject.NotifyAllExcept(nullptr);
    EXPECT_EQ(log, "cbcac");
}

TEST(TShared, LetsClientsLeaveWhileTheyAreTold) {
    std::string log;
    TShared subject;
    Client a(log, 'a'), b(log, 'b'), c(log, 'c');
    for (Client* client : {&a, &b, &c}) subject.AddClientSilently(client->MakeSlot());
    // b leaves before its turn and must not be told, while c still is.
    a.mThen = [&] {
        a.Detach(&subject);
        b.Detach(&subject);
    };
    subject.NotifyAllExcept(nullptr);
    EXPECT_EQ(log, "ac");
}

}  // namespace
