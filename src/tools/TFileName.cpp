/*
 * Keeps a file reference as folder, name and extension number, and converts it to and from paths,
 * FileName objects and streams. The number is an index into one table, which is searched in one
 * place. When a name is split or a FileName taken over, an extension that isn't found stays in the
 * name, with number 0. A stream holds both the full name and the number, and Read prefers what the
 * name tells.
 */
#include "tools/TFileName.h"

#include <algorithm>

namespace {

constexpr const char* kKnownExtensions[] = {"",    "ens", "ism", "mdl", "wav", "aif", "sd2", "map", "mid", "ssf", "ztf",
                                            "tga", "txt", "dll", "exe", "",    "",    "",    "",    "",    "kcc"};
constexpr int32_t kSd2 = 6;          // only ever stored, never taken from a name
// Write can also store 20, but Read finds kcc by the name and doesn't need the number.
constexpr int32_t kLastStored = 14;  // the last that a stored number may name

int32_t FindKnownExtension(TStr extension) {
    extension.ToLower();
    // Without this, an empty extension would match the empty entry at 15.
    if (extension.IsEmpty()) return 0;
    for (int32_t i = 1; i < static_cast<int32_t>(std::size(kKnownExtensions)); ++i) {
        if (i != kSd2 && extension == kKnownExtensions[i]) return i;
    }
    return 0;
}

}  // namespace

TStr TFileName::GetFullName(bool withExtension) const {
    const TStr extension = kKnownExtensions[mExtension];
    return withExtension && !mName.IsEmpty() && !extension.IsEmpty() ? mName + "." + extension : mName;
}

TStr TFileName::GetFullPath() const {
    return !mFolder.IsEmpty() && !mName.IsEmpty() ? mFolder + "\\" + GetFullName() : mFolder + GetFullName();
}

void TFileName::SetFolder(const TStr& folder) {
    const std::string& text = folder.Text();
    const bool ends = !text.empty() && (text.back() == '\\' || text.back() == '/');
    mFolder = ends ? folder.Substring(0, folder.GetLength() - 1) : folder;
}

void TFileName::SetExtension(const TStr& extension) { mExtension = FindKnownExtension(extension); }

void TFileName::FromFileName(const ZA::GP::FileName& path) {
    SetFolder(path.GetFolder());
    mName = {};
    mExtension = 0;
    if (path.GetType() != ZA::GP::FileName::kFile) return;
    mName = path.GetBaseName();
    const TStr extension = path.GetExtension();
    SetExtension(extension.Substring(1));
    // An unknown extension goes back on the name, and so does sd2: "a.sd2" gives the name "a.sd2"
    // with number 0.
    if (!mExtension) mName += extension;
}

void TFileName::ToFileName(ZA::GP::FileName& path) const {
    path.Clear();
    if (mFolder.IsEmpty()) return;
    // SetFolder takes a trailing separator off, so one is added here: "C:" becomes "C:\".
    path.SetFolder(mFolder.Text() + "\\");
    const TStr fullName = GetFullName();
    if (!fullName.IsEmpty()) path.SetFileName(fullName.Text());
    if (mExtension) path.SetKind(FindFileKindByExtension(kKnownExtensions[mExtension]));
}

ZA::GP::FileName TFileName::ToFileName() const {
    ZA::GP::FileName path;
    ToFileName(path);
    return path;
}

void TFileName::Write(TInOut& out) const { out.WriteStr(mFolder).WriteStr(GetFullName()).WriteInt32(mExtension); }

void TFileName::Read(TInOut& in) {
    TStr folder, fullName;
    int32_t stored;
    in.ReadStr(folder).ReadStr(fullName).ReadInt32(stored);
    SetFolder(folder);
    SplitNameAndExtension(fullName, mName, mExtension);
    // A known ending in the name wins over the stored number. Otherwise the number counts:
    // "kick.sd2" with 6 gets number 6 and is cut to "kick" below.
    if (mExtension || stored < 1 || stored > kLastStored) return;
    mExtension = stored;
    // The full name was stored with the extension; what a name can't tell (sd2) is still on it.
    TStr ending = TStr(".") + kKnownExtensions[stored];
    TStr last = mName.Substring(std::max(mName.GetLength() - ending.GetLength(), 0));
    last.ToLower();
    if (last == ending) mName = mName.Substring(0, mName.GetLength() - ending.GetLength());
}

void TFileName::SplitNameAndExtension(const TStr& fullName, TStr& name, int32_t& extension) {
    const TStr full = fullName;
    const int32_t dot = full.FindChar('.', false);
    extension = dot < 0 ? 0 : FindKnownExtension(full.Substring(dot + 1));
    name = extension ? full.Substring(0, dot) : full;
}

void TFileName::SplitPath(const TStr& path, TStr& folder, TStr& name, int32_t& extension) {
    TStr rest;
    SplitNameAndExtension(path, rest, extension);
    folder = name = {};
    const int32_t separator = std::max(rest.FindChar('\\', false), rest.FindChar('/', false));
    if (separator < 0) {
        // Without a separator the text is a name even if its extension is unknown. "C:kick.wav"
        // gives folder "C:", name "kick" and number 4.
        const int32_t drive = rest.FindChar(':') == 1 ? 2 : 0;
        folder = rest.Substring(0, drive);
        name = rest.Substring(drive);
    } else if (extension || separator == rest.GetLength() - 1) {
        folder = rest.Substring(0, separator);
        name = rest.Substring(separator + 1);
    } else {
        // "C:\a\kick" and "C:\a\kick.xyz" are folders as a whole; "C:\a\kick.wav" would have been
        // split above.
        folder = rest;
    }
}
