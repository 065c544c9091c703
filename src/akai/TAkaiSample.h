#pragma once

#include "akai/AkaiRecords.h"
#include "gp/FileName.h"
#include "model/Forward.h"

// A sample of a volume. Its header is read once, its words whenever it is imported.
class TAkaiSample {
public:
    TAkaiSample(const AkaiLocation& location, const std::string& name) : TAkaiSample(location, name, {name}) {}
    virtual ~TAkaiSample() = default;

    const std::string& GetDisplayName() const { return mDisplayName; }
    bool IsStereo() const { return mNames.size() > 1; }
    AkaiResult LoadHeader();
    const AkaiSampleHeader* GetHeader();  // of the left half; null when it can't be read

    // Gives the entry its sample and loop. The name is that of the shared buffer; no file is written.
    AkaiResult ReadInto(TAudioFileMapEntry& entry, const ZA::GP::FileName& name);

protected:
    TAkaiSample(const AkaiLocation& location, const std::string& title, std::vector<std::string> names);

private:
    AkaiLocation mLocation;
    std::string mDisplayName;
    std::vector<std::string> mNames;         // one for each channel
    std::vector<AkaiSampleHeader> mHeaders;  // all or none
};

// Two samples that are the channels of one.
class TAkaiStereoSample : public TAkaiSample {
public:
    TAkaiStereoSample(const AkaiLocation& location, const std::string& base)
        : TAkaiSample(location, base, {base + "-L", base + "-R"}) {}
};
