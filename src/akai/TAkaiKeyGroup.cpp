/*
 * Turns the zones of one keygroup into entries of a sample map. LoadSamples must run first: it
 * resolves the zone names to sample objects, joining left and right halves where it can.
 * ImportIntoMap then makes an entry per zone, or per key, filters them, and has MakeEntry read the
 * audio or share what was read before. The buffers in Import are what links the keygroups of one
 * import, so they all must get the same one.
 */
#include "akai/TAkaiKeyGroup.h"

#include <algorithm>
#include <cmath>

#include "akai/AkaiNames.h"
#include "akai/AkaiPitch.h"
#include "akai/TAkaiBank.h"
#include "akai/TSampleFilter.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "tools/TMessageText.h"

// The sampler's bytes reach 255 but the map's keys and velocities end at 127.
static int32_t Midi(uint8_t value) { return std::min<int32_t>(value, 127); }

void TAkaiKeyGroup::LoadSamples(TAkaiBank& bank) {
    const std::vector<AkaiZoneRecord>& zones = mRecord.zones;
    // The slots run parallel to the zones, and one left null is skipped by the import.
    mSamples = {};
    for (size_t j = 0; j < zones.size(); ++j) {
        if (!zones[j].highVelocity || IsAkaiStereoHalf(zones[j].sampleName) != kLeftHalf) continue;
        for (size_t k = 0; k < zones.size(); ++k) {
            // Both zones get the same stereo sample. The result may be null, and then the loop
            // below gives each its own single sample.
            if (k != j && zones[k].highVelocity && IsAkaiStereoPair(zones[j].sampleName, zones[k].sampleName))
                mSamples[j] = mSamples[k] = bank.GetStereoSampleByName(zones[j].sampleName);
        }
    }
    for (size_t j = 0; j < zones.size(); ++j) {
        if (zones[j].highVelocity && !mSamples[j]) mSamples[j] = &bank.GetSampleByName(zones[j].sampleName);
    }
}

bool TAkaiKeyGroup::ImportIntoMap(Import& import) {
    for (size_t i = 0; i < mRecord.zones.size(); ++i) {
        const AkaiZoneRecord& zone = mRecord.zones[i];
        TAkaiSample* sample = mSamples[i];
        if (!sample || !import.filter.ZonePasses(mRecord, i)) continue;
        if (sample->IsStereo() && IsAkaiStereoHalf(zone.sampleName) == kRightHalf) continue;  // comes with the left
        // A null buffer means that reading failed earlier and the user chose to go on, so there is
        // no second question.
        if (const auto known = import.buffers.find(sample); known != import.buffers.end() && !known->second) continue;
        // A zone of a map follows the keys, so a constant pitch takes one for each of them.
        const int32_t lowKey = Midi(mRecord.lowKey);
        // For keys 36 to 38 this makes three entries. If the high key lies below the low one,
        // there is still one entry.
        const int32_t last = zone.hasConstantPitch ? std::max(lowKey, Midi(mRecord.highKey)) : lowKey;
        for (int32_t key = lowKey; key <= last; ++key) {
            auto entry = MakeEntry(*sample, import);
            if (!entry) {
                const std::string question = "Failure while reading AKAI-Sample data of sample " +
                                             sample->GetDisplayName() +
                                             ".\nIf you want to continue reading the next sample, click Ok.\n"
                                             "On cancel, the whole import-action will be aborted.";
                if (ShowTextMessage(question, kButtonsOkCancel) != kButtonOk) return false;
                // Leaves only the keys of this zone, and the next zone is tried.
                break;
            }
            SetMapEntryFromKeyGroup(*entry, *sample->GetHeader(), zone);
            // Must follow SetMapEntryFromKeyGroup, which sets the whole key range. A root equal to
            // the key plays every key at the same pitch.
            if (zone.hasConstantPitch) entry->lowKey = entry->highKey = entry->rootKey = key;
            // The two channels already carry the sides, so the pan of the left zone must not shift
            // them.
            if (sample->IsStereo()) entry->pan = 0;
            entry->Refresh();
            import.map.entries.push_back(std::move(entry));
        }
    }
    return true;
}

// Null when the sample can't be read.
std::unique_ptr<TAudioFileMapEntry> TAkaiKeyGroup::MakeEntry(TAkaiSample& sample, Import& import) const {
    auto entry = std::make_unique<TAudioFileMapEntry>(&import.map);
    // The reference points into the map, and a new element starts as null. If reading fails it
    // stays null, which is how ImportIntoMap recognises the sample later.
    TAudioFileBuf*& buffer = import.buffers[&sample];
    if (buffer) {
        buffer->AddClient(entry.get());
        entry->SetSample(buffer);
        return entry;
    }
    ZA::GP::FileName name(import.folder + sample.GetDisplayName() + ".wav");
    name.SetKindFromExtension();
    if (sample.ReadInto(*entry, name) != kAkaiOk) return nullptr;
    buffer = entry->sample;
    return entry;
}

void TAkaiKeyGroup::SetMapEntryFromKeyGroup(TAudioFileMapEntry& entry, const AkaiSampleHeader& header,
                                            const AkaiZoneRecord& zone) const {
    constexpr uint32_t kShortestLoop = 11;
    const double tuning = ALGetTuning(mRecord, header, zone);
    entry.transpose = static_cast<int32_t>(std::lround(tuning));
    // What is left after rounding lies within half a semitone: 1.75 gives a transpose of 2 and a
    // tune of -0.25.
    entry.tune = static_cast<float>(tuning - entry.transpose);
    entry.lowKey = Midi(mRecord.lowKey);
    entry.highKey = Midi(mRecord.highKey);
    entry.rootKey = Midi(header.recordedKey);
    entry.lowVelocity = Midi(zone.lowVelocity);
    entry.highVelocity = Midi(zone.highVelocity);
    // The disk's -50 to 50 becomes -1 to 1, so 25 gives 0.5, and bytes outside that range are
    // clamped.
    entry.pan = std::clamp(static_cast<float>(zone.pan) / 50, -1.0f, 1.0f);

    const int64_t frames = entry.sample->buffer->length;
    entry.sampleStart = 0;
    entry.sampleEnd = static_cast<int32_t>(frames);
    entry.loopStart = static_cast<int32_t>(std::min<int64_t>(header.loopStart, frames));
    // The sum is made in 64 bits so that it can't wrap, then cut to the frames that were read.
    // With 1000 frames, a loop from 900 of length 200 ends at 1000.
    entry.loopEnd = static_cast<int32_t>(std::min(int64_t{header.loopStart} + header.loopLength, frames));
    const AkaiPlayMode mode = zone.playMode == AkaiPlayMode::kAsSample ? header.playMode : zone.playMode;
    entry.loopInRelease = mode == AkaiPlayMode::kLoopInRelease;
    // Relies on the order of the modes: those before kNoLoop loop, and so does kAsSample when the
    // header has no known mode either. Loops under 11 frames are left off.
    entry.loopOn = mode < AkaiPlayMode::kNoLoop && header.loopLength >= kShortestLoop;
}
