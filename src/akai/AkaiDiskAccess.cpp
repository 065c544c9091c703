/*
 * Keeps the list of drives and reads bytes from the selected one. A scan fills the list, Select
 * picks a path from it, and the first read opens that path. The selection is held as a path, not
 * an index, so it survives a new scan that orders the drives differently.
 */
#include "akai/AkaiDiskAccess.h"

#include <algorithm>
#include <sstream>

#include "gp/Settings.h"
#include "platform/Drives.h"
#include "platform/Text.h"

void AkaiDiskAccess::ScanDrives() {
    mDrives.clear();
    for (const platform::Drive& drive : platform::GetDrives()) {
        if (drive.type == platform::DriveType::kCdRom) AddDrive(drive.device, drive.letter);
    }
    std::string setting;
    GlobalSettings().ReadString(kImagesSetting, "", setting);
    std::istringstream paths(platform::ToUtf8(setting));
    // Blanks around a path and empty parts are dropped: "a.img ; ;b.img" gives "a.img" and
    // "b.img".
    for (std::string path; std::getline(paths >> std::ws, path, ';');) {
        path.erase(path.find_last_not_of(' ') + 1);
        if (!path.empty()) AddDrive(path, 0);
    }
    if (std::ranges::count(mDrives, mSelected, &AkaiDriveInfo::path) == 0) mSelected.clear();
}

void AkaiDiskAccess::AddDrive(const std::string& path, char letter) {
    // The first entry of a path wins, so a CD drive that the setting names too keeps its letter.
    if (std::ranges::count(mDrives, path, &AkaiDriveInfo::path) > 0) return;
    const platform::RawDrive::Identity is = platform::RawDrive::Identify(path);
    mDrives.push_back({is.vendor, is.product, is.revision, !is.isDisc, is.isForbidden, letter, path});
}

void AkaiDiskAccess::Select(int32_t index) {
    // Selecting the same drive again leaves it open. The index must lie within the list of the
    // last scan.
    if (mSelected != mDrives[index].path) Close();
    mSelected = mDrives[index].path;
}

bool AkaiDiskAccess::ReadBytes(void* data, size_t size, int64_t offset) {
    if (mSelected.empty() || (!mDrive.IsOpen() && !mDrive.Open(mSelected))) return false;
    return mDrive.Read(data, size, offset);
}

// The samplers begin a disk with a row of words that count up by 3333. A few of its bytes may differ.
bool AkaiDiskAccess::IsAkaiMedia() {
    constexpr int32_t kSignatureStart = 8, kSignatureSize = 128, kMostWrongBytes = 4;
    Close();  // the disc may have been changed
    uint8_t bytes[4096];
    if (!ReadBytes(bytes, sizeof bytes, 0)) return false;
    int32_t wrong = 0;
    for (int32_t i = 0; i < kSignatureSize; ++i) {
        // Low byte first, and only the low 16 bits count: the first word is 9999, or 0x270F, so
        // byte 8 should be 0x0F and byte 9 0x27. From the 18th word on, 66660, the value wraps.
        const int32_t word = 9999 + 3333 * (i / 2);
        wrong += bytes[kSignatureStart + i] != static_cast<uint8_t>(word >> (i % 2 * 8));
    }
    return wrong <= kMostWrongBytes;
}
