/*
 * Keeps samples in the order in which they came and also grouped by path, so that a lookup
 * compares only those with the same key. It holds plain pointers and deletes none. Before the file
 * name of a listed sample changes, the sample must go through ForgetPath, and afterwards through
 * LearnPath.
 */
#include "media/samples/SampleList.h"

#include <algorithm>

#include "media/samples/TAudioFileBuf.h"
#include "platform/Files.h"
#include "platform/Text.h"

std::string SampleList::GetKey(const ZA::GP::FileName& name) {
    std::string key = name.GetPath();
    std::ranges::transform(key, key.begin(), platform::ToUpper);
    return key;
}

void SampleList::LearnPath(TAudioFileBuf* sample) { mByPath[GetKey(sample->fileName)].push_back(sample); }

void SampleList::ForgetPath(TAudioFileBuf* sample) {
    // The group is looked up by the present file name, so the sample must still be filed under it.
    const auto group = mByPath.find(GetKey(sample->fileName));
    std::erase(group->second, sample);
    if (group->second.empty()) mByPath.erase(group);
}

void SampleList::Add(TAudioFileBuf* sample) {
    mAll.push_back(sample);
    sample->isListed = true;
    LearnPath(sample);
}

// Those that go together mostly came together, the last of all.
void SampleList::Remove(TAudioFileBuf* sample) {
    if (!sample->isListed) return;
    ForgetPath(sample);
    sample->isListed = false;
    // The base of a reverse iterator lies one behind its element, hence the step back.
    mAll.erase(std::find(mAll.rbegin(), mAll.rend(), sample).base() - 1);
}

TAudioFileBuf* SampleList::Find(const ZA::GP::FileName& name, bool withData) const {
    const auto group = mByPath.find(GetKey(name));
    if (group == mByPath.end() || name.GetType() == ZA::GP::FileName::kNone) return nullptr;
    const auto found = std::ranges::find_if(group->second, [&](const TAudioFileBuf* sample) {
        return (sample->location != TAudioFileBuf::kNoData) == withData && sample->fileName.Equals(name);
    });
    return found == group->second.end() ? nullptr : *found;
}

TAudioFileBuf* SampleList::FindOfFile(const ZA::GP::FileName& name) const {
    if (TAudioFileBuf* const sample = Find(name, true)) return sample;
    // No name was equal, but the key ignores case, so this group also has the names that differ in
    // case alone. Their native paths tell whether they lead to the same file.
    const auto group = mByPath.find(GetKey(name));
    if (group == mByPath.end()) return nullptr;
    const std::string file = platform::ToNative(name.GetPath());
    const auto found = std::ranges::find_if(group->second, [&](const TAudioFileBuf* sample) {
        return sample->location == TAudioFileBuf::kInOwnFile && platform::ToNative(sample->fileName.GetPath()) == file;
    });
    return found == group->second.end() ? nullptr : *found;
}
