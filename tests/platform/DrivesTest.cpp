/*
 * Feeds mount tables as text to ReadMounts, whose letters outlive a call: the stick stays D
 * although a share now comes before it, and /proc gets no letter.
 */
#include "platform/Drives.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(Drives, KeepTheirLettersWhenOthersComeAndGo) {
    const std::string system = "/dev/sda1 / ext4 rw 0 0\nproc /proc proc rw 0 0\n";
    // Mount tables write a blank as octal 040.
    const std::string stick = "/dev/sdb1 /media/ada/USB\\040Stick vfat rw 0 0\n";
    const std::string share = "nas:/samples /mnt/nas nfs4 rw 0 0\n";
    const auto first = ReadMounts(system + stick);
    ASSERT_EQ(first.size(), 2u);
    EXPECT_EQ(first[0], (Drive{'C', DriveType::kFixed, "", ""}));
    EXPECT_EQ(first[1], (Drive{'D', DriveType::kRemovable, "/media/ada/USB Stick", "/dev/sdb1"}));
    const auto both = ReadMounts(system + share + stick);
    ASSERT_EQ(both.size(), 3u);
    EXPECT_EQ(both[1].letter, 'D');
    EXPECT_EQ(both[1].root, "/media/ada/USB Stick");
    EXPECT_EQ(both[2].type, DriveType::kRemote);
    // The stick is gone, but D isn't given to the share.
    EXPECT_EQ(ReadMounts(system + share)[1].letter, 'E');
}

}  // namespace
}  // namespace platform
