#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "model/Forward.h"

namespace ZA::GP {
class FileName;
}

// All samples of an ensemble in the order in which they came, and by the path of their file.
class SampleList {
public:
    void Add(TAudioFileBuf* sample);
    void Remove(TAudioFileBuf* sample);
    void ForgetPath(TAudioFileBuf* sample);  // before it changes
    void LearnPath(TAudioFileBuf* sample);
    static std::string GetKey(const ZA::GP::FileName& name);  // the same whatever its letters' case

    TAudioFileBuf* Find(const ZA::GP::FileName& name, bool withData) const;  // the first
    // With data: the one of that name, or else one that was read from the file to which the name leads, since there the
    // letters' case doesn't matter.
    TAudioFileBuf* FindOfFile(const ZA::GP::FileName& name) const;

    auto begin() const { return mAll.begin(); }
    auto end() const { return mAll.end(); }
    size_t size() const { return mAll.size(); }
    bool empty() const { return mAll.empty(); }
    TAudioFileBuf* operator[](size_t position) const { return mAll[position]; }

private:
    std::vector<TAudioFileBuf*> mAll;
    std::unordered_map<std::string, std::vector<TAudioFileBuf*>> mByPath;  // its key
};
