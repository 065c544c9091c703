#pragma once

#include <cstdint>

#include "gp/FileName.h"
#include "tools/TInOut.h"
#include "tools/TStr.h"

// A reference to a file as documents store it: folder, name, and the number of a known extension ("ens" is 1,
// "wav" 4). A name whose extension isn't known keeps it, with number 0.
class TFileName {
public:
    const TStr& GetFolder() const { return mFolder; }
    const TStr& GetName() const { return mName; }
    int32_t GetExtensionIndex() const { return mExtension; }
    TStr GetFullName(bool withExtension = true) const;
    TStr GetFullPath() const;

    void SetFolder(const TStr& folder);  // one trailing separator is taken off
    void SetName(const TStr& name) { mName = name; }
    void SetExtension(const TStr& extension);  // without its dot

    void FromFileName(const ZA::GP::FileName& path);
    void ToFileName(ZA::GP::FileName& path) const;  // cleared when there is no folder
    ZA::GP::FileName ToFileName() const;

    void Write(TInOut& out) const;
    void Read(TInOut& in);

    static void SplitNameAndExtension(const TStr& fullName, TStr& name, int32_t& extension);
    // A path without a known extension is taken for a folder.
    static void SplitPath(const TStr& path, TStr& folder, TStr& name, int32_t& extension);

private:
    TStr mFolder;
    TStr mName;
    int32_t mExtension = 0;
};
