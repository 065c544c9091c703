/*
 * Turns a live module tree into the bytes that an earlier version of the program would have
 * stored, picking fields, order and widths by comparing mVersion with thresholds. Write puts down
 * the stream header, an ensemble record if the top is a root, and then walks the tree: module
 * record, inputs, outputs, children. Details that today's modules don't hold come from the public
 * maps and sets, which must be filled before Write. The written counts have to agree with the
 * records that follow, so WriteCounts and WriteTree change together. mWrittenPictures lasts as
 * long as the object, so each file wants a fresh one.
 */
#include "support/sound/OldFile.h"

#include "gp/BinaryStream.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/files/ModuleStream.h"
#include "model/files/OldModuleRecord.h"
#include "model/instruments/PanelsetStore.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/InstrData.h"
#include "model/records/LampViewData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/records/TArrayViewParams.h"
#include "model/records/ViewParams.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "support/sound/TestDocument.h"

namespace {

// In words.
constexpr int32_t kPlacement = 13, kAbsentWindow = 2, kAbsentBrowser = 20, kAbsentSnapshots = 6, kSkippedWindow = 7;

// Takes what lies before the current position, not the whole buffer, so the file must still stand
// at the end of its data. The string is a copy and outlives the file.
std::string BytesOf(MemoryFile& file) {
    return {reinterpret_cast<const char*>(file.GetBuffer()), static_cast<size_t>(file.Tell())};
}

}  // namespace

// One 32-bit word for each value. Conditions may be passed as they are and become 0 or 1.
void OldFile::Ints(std::initializer_list<int32_t> values) {
    for (const int32_t value : values) mOut.WriteInt32(value);
}

// A count of 0 or less writes nothing, so callers pass a condition or a sum of conditions as the
// count: Zeros(mVersion >= 348) is one word or none.
void OldFile::Zeros(int32_t count) {
    while (count-- > 0) mOut.WriteInt32(0);
}

std::string OldFile::Write(TSModul* top) {
    mTop = top;
    mOut.Create(MemoryFile::kReadWrite, 1 << 16, 1);
    GetUserPictures().ResetStreamTable();
    // This and the clearing of marks at the end take the whole ensemble, even when top is a single
    // module inside it.
    NumberInternalConnections(top->mpEnsemble->mRoot);
    // The length is given because the text holds zero bytes, at which a C string would end.
    isBigEndian ? void(mOut.RawWrite(":\2\2\0\0", 5)) : WriteStreamHeader(mOut);
    // Comes after the header and before the first record, whose numbers depend on it.
    mOut.SetByteOrder(isBigEndian);
    // A module stored alone has no ensemble record; its file goes on directly with the module's
    // own.
    if (top->IsEnsembleRoot()) WriteEnsembleRecord(*top->mpEnsemble);
    WriteTree(*top);
    TRealArray::ClearWrittenFlags(*top->mpEnsemble);
    TAudioFileBuf::ClearWrittenMarks(*top->mpEnsemble);
    return BytesOf(mOut);
}

// ---- The ensemble

void OldFile::WriteEnsembleRecord(TEnsemble& ensemble) {
    WriteRecordStart(mOut, "KEnsemble");
    // The version sits above the low byte, which is 1 before version 100 and 0 after: 98 gives 98
    // * 256 + 1 = 25089, 312 gives 79872.
    Ints({mVersion << 8 | (mVersion < 100)});
    if (mVersion > 100) mOut.WriteStr("Ensemble");
    // 1008 for versions 98 to 142, 1106 up to 150, 44100 from 151.
    if (mVersion >= 98) Ints({mVersion <= 142 ? 1106 - 98 : mVersion <= 150 ? 1106 : 44100});
    if (mVersion >= 196) mOut.WriteInt32(400).WriteInt32(0).WriteFloat(120);
    if (mVersion >= 340) Ints({4, 0, 0, 0, 0, 0, 0, 0, 0});
    // The sum grows with the version: 128 words from 232, 129 from 335, 130 from 339.
    Zeros((mVersion >= 335) + (mVersion >= 339) + (mVersion >= 232 ? 128 : 0));
    if (mVersion >= 310) WriteWindowLayouts();
    if (mVersion < 100) {
        Ints({1, 0, 127, 64, 66, 0});
        // 259 words for versions 97 to 99, 129 for older ones.
        Zeros(mVersion > 96 ? 2 + 1 + 2 * 128 : 1 + 128);
    }
    Zeros(mVersion >= 348);
    if (mVersion >= 358) Ints({!ensemble.mLegacyModeOff});
    if (mVersion >= 414) ensemble.mPanelsetStore->Write(mOut);
    WriteRecordEnd(mOut);
}

void OldFile::WriteWindowLayouts() {
    // Nine equal sets of zero words. Version 312 has 9 * (13 + 6 * 7) = 495 words, 313 has 9 * (2
    // + 6 * 7) = 396, and 346 has 9 * (2 + 20 + 6 + 6 * 2) = 360.
    if (mVersion <= 346) {
        Zeros(9 * ((mVersion <= 312 ? kPlacement : kAbsentWindow) + (mVersion >= 336) * kAbsentBrowser +
                   (mVersion >= 341) * kAbsentSnapshots + 6 * (mVersion >= 340 ? kAbsentWindow : kSkippedWindow)));
        return;
    }
    if (mVersion < 409) {
        // The extended windows add 5 words to each of the 36 sets: 18 + 36 * 30 = 1098 words for
        // version 349, 18 + 36 * 35 = 1278 for 350.
        const int32_t extended = mVersion >= 350 ? 2 * kAbsentWindow + 1 : 0;
        Zeros(9 * kAbsentWindow + 36 * (kAbsentBrowser + kAbsentSnapshots + 2 * kAbsentWindow + extended));
        return;
    }
    // Works on the storage of mOut itself, so that its records and the words from Zeros follow one
    // another in the order of the letters. Its flag is the reverse of isBigEndian.
    ZA::GP::BinaryStream binary(mOut.GetStorage(), !isBigEndian);
    // Each letter stands for one record in its default state, and "0" for a zero word. A letter
    // without a line here would be passed over silently.
    const auto write = [&](std::string_view parts) {
        for (const char part : parts) {
            if (part == '0') Zeros(1);
            if (part == 'w') WindowStateRecord().WriteFields(binary);
            if (part == 'e') ExtendedWindowStateRecord().Write(binary);
            if (part == 'b') PanedWindowStateRecord().Write(binary);
            if (part == 'n') PanedWindowStateRecord().WriteSnapshotWindow(binary);
            if (part == 'p') ToolWindowLayout().Write(binary);
            if (part == 's') StructureWindowStateRecord().Write(binary);
        }
    };
    // The order differs between versions 409 to 410, 411 to 412, and 413 onwards. The first of
    // these has four plain windows and no "p"; the later two have two plain windows and one "p".
    write(mVersion > 412 ? "0wweebnp0s" : mVersion > 410 ? "p0sbnwwee" : "w0sbnwwwee");
}

// ---- Modules

void OldFile::WriteTree(TSModul& module) {
    const bool isInstrument = module.mType == ModuleType::kInstrument, isOldForm = oldForms.contains(&module);
    // Stays set while the children are written too: WriteRecord looks at the mode of a module's
    // mpInstr to decide whether the snapshot words belong in its record. With a top inside an
    // instrument the mode isn't set here, and those words are left out.
    if (isInstrument) module.mpInstr->mStreamMode = TInstr::kWriting;
    WriteRecord(module);
    // Up to version 312 an Audio Out has two more inputs in front of its own, the second fed by
    // masterLevel. They borrow the labels of the first real input, and WriteCounts adds 2 for
    // them.
    if (module.mType == ModuleType::kAudioOut && mVersion <= 312) {
        WriteInput(*module.mppInPort[0], {});
        WriteInput(*module.mppInPort[0], masterLevel);
    }
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        // WriteCounts takes one off for this missing input.
        if (isOldForm && module.mType == ModuleType::kQuantize && i == 1) continue;
        const TInPort& port = *module.mppInPort[i];
        // A copy, so that adding the module's own source below leaves the map as the test filled
        // it.
        std::vector<TOutPort*> sources = furtherSources[&port];
        // The direct source goes in front of the further ones. The top's own wires are left out,
        // since they lead to modules that aren't in the file.
        if (port.mpSource && &module != mTop) sources.insert(sources.begin(), port.mpSource);
        WriteInput(port, sources);
    }
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) WriteOutput(*module.mppOutPort[i]);
    // The second output repeats the record of the first; WriteCounts has announced it.
    if (isOldForm && module.mType == ModuleType::kNoise) WriteOutput(*module.mppOutPort[0]);
    for (int32_t i = 0; i < module.mNumChildren; ++i) WriteTree(*module.mppChild[i]);
    if (isInstrument) module.mpInstr->mStreamMode = TInstr::kIdle;
}

void OldFile::WriteRecord(TSModul& module) {
    const int32_t type = module.mType;
    WriteRecordStart(mOut, "KSModul");
    Ints({mVersion << 8});
    // Only the record that starts the tree carries this string, not those of its children.
    if (&module == mTop && mVersion > 100) mOut.WriteStr("Module");
    // Up to version 312 the place in the structure is two words here; later the whole view record
    // follows the counts.
    if (mVersion <= 312) Ints({module.mpStructView->mRect.left, module.mpStructView->mRect.top});
    WriteType(module);
    // Parameters have records of their own from version 317, or later for the two types named
    // here. Below 317 WriteValueBlocks stores the values instead, further down.
    if (module.HasParamX() && mVersion >= (type == ModuleType::kIteration ? 350 : 317)) module.mpParamX->Write(mOut);
    if (module.HasParamY() && mVersion >= (type == ModuleType::kMultiPicture ? 332 : 317)) module.mpParamY->Write(mOut);
    if (mVersion >= 304) Ints({module.mAlwaysActive});
    if (module.mpGrainSettings) Ints({0, 0, 32, 1, 0});
    if (module.mpGrainSettings && mVersion >= 313) Zeros(3);
    Ints({module.mTerminalIndex});
    WriteCounts(module);
    if (mVersion > 312) {
        module.mpStructView->Write(mOut);
        WritePanelRecords(module);
        // State in the low byte, options from bit 8, flags from bit 16. The two default bits are
        // cleared because name and info are written out as text below in any case.
        WriteFlagWord((module.mStateBits & ~(TSModul::kDefaultName | TSModul::kDefaultInfo)) | module.mOptionBits << 8 |
                      module.mFlags << 16);
        Zeros(module.IsStructureHolder() ? 4 : 0);
    } else if (mVersion >= 96) {
        WriteOldFlagsAndWindows(module);
    }
    mOut.WriteStr(module.mName).WriteStr(module.mInfo);
    if (mVersion <= 312) WriteOldDisplay(module);
    if (mVersion > 312 && module.mpDescriptor->mPanelViewKind != kNoPanelView) Ints({module.mMode});
    if (mVersion >= 262 && mVersion <= 360 && module.IsStructureHolder()) WritePicture(0);
    // Relies on the delay types being numbered without a gap between these two.
    const bool isDelay = type >= ModuleType::kSingleDelay && type <= ModuleType::kCloudDelay;
    if (mVersion >= 99 && mVersion < 317 && (isDelay || type == ModuleType::kScope))
        mOut.WriteFloat(module.GetRangeMax());
    if (mVersion < 317 && module.CarriesControlValue()) WriteValueBlocks(module);
    if (type == ModuleType::kSyncPulse && mVersion >= 140) Ints({module.mSyncA, module.mSyncB});
    if (module.mpSampleMap) WriteSamples(module);
    if (module.mpArrayParams) module.mpArrayParams->Write(mOut);
    if (module.mpRecBuffer) {  // of seven seconds
        Zeros(mVersion >= 263);
        // A float up to version 263, a whole number from 264; the two are equally long but have
        // different bits.
        mVersion >= 264 ? mOut.WriteInt32(7) : mOut.WriteFloat(7);
        if (mVersion >= 266) Ints({7});
    }
    // Versions 303 to 318 get both parts, in this order; WriteInstrument then leaves out the
    // settings that the header holds.
    if (type == ModuleType::kInstrument && mVersion >= 99 && mVersion <= 318) WriteInstrumentHeader(*module.mpInstr);
    if (type == ModuleType::kInstrument && mVersion >= 303) WriteInstrument(*module.mpInstr);
    // Reads mpInstr for each module, so none may be without one. The id follows only where the
    // word before it is 1.
    if (module.mpInstr->mStreamMode == TInstr::kWriting && mVersion >= 341) Ints({module.HasSnapshotValue()});
    if (module.mpInstr->mStreamMode == TInstr::kWriting && mVersion >= 342 && module.HasSnapshotValue())
        Ints({module.mSnapId});
    // Ids came into whole ensembles at 341, but into modules stored alone at 407.
    if (mVersion >= (mTop->IsEnsembleRoot() ? 341 : 407)) Ints({module.mId});
    if (mVersion >= 337) Ints({module.mBlockCount});
    if (mVersion >= 349) Ints({module.mNoEventLoops});
    WriteRecordEnd(mOut);
}

// The other processor's compiler filled bit fields from the top.
void OldFile::WriteFlagWord(uint32_t word) {
    if (!isBigEndian) return Ints({static_cast<int32_t>(word)});
    uint32_t turned = 0;
    // Reverses the word, so that bit 0 lands on bit 31, but moves the fields at bits 6 and 8 as
    // pairs that keep their inner order. A 1 in the field at bit 6 (0x40) becomes 0x01000000,
    // where a plain reversal would give 0x02000000. The widths add up to exactly 32.
    for (int32_t bit = 0; bit < 32;) {
        const int32_t width = bit == 6 || bit == 8 ? 2 : 1;
        turned = turned << width | (word >> bit & ((1u << width) - 1));
        bit += width;
    }
    // Up to version 330 the bytes are swapped once more, so 0x80000000 is written as 0x00000080.
    Ints({static_cast<int32_t>(mVersion <= 330 ? __builtin_bswap32(turned) : turned)});
}

// Before there were maps: the first zone's sample in 16 bits, or the path of its file.
void OldFile::WriteSamples(const TSModul& module) {
    const TAudioFileMap& map = *module.mpSampleMap;
    // From version 161 the map writes itself. Below that only entry 0 is used, so the map must
    // have one.
    if (mVersion >= 161) return map.Write(mOut, true);
    const TAudioFileMapEntry& zone = *map.GetEntry(0);
    const TAudioBuf& sound = *zone.sample->buffer;
    Ints({zone.rootKey});
    // Without stored samples a length of 0 stands in front of the path, and neither rate nor data
    // follows.
    if (!(module.mOptionBits & TSModul::kStoreSamples)) {
        mOut.WriteFloat(0).WriteStr(zone.sample->fileName.GetPath());
        return;
    }
    mOut.WriteFloat(static_cast<float>(sound.length)).WriteInt32(sound.sampleRate);
    // Expects values from -1 up to but not including 1: 0.5 becomes 16384.
    for (int32_t i = 0; i < sound.length; ++i) mOut.WriteInt16(static_cast<int16_t>(sound.GetSample(i, 0) * 32768));
}

void OldFile::WriteValueBlocks(const TSModul& module) {
    using namespace ModuleType;
    const int32_t type = module.mType;
    // Up to two blocks, X before Y. The second exists for an XY from version 240; a null parameter
    // is skipped.
    for (TSrcVar* parameter : {module.mpParamX, type == kXY && mVersion >= 240 ? module.mpParamY : nullptr}) {
        if (!parameter) continue;
        // Converts a value to the number stored then. Positions below 0 count as 0. A switch with
        // one input is inverted: 1 at position 0, otherwise 0. Other switches count one lower, so
        // 3 becomes 2 and both 1 and 0 become 0. An XY, and a fader from version 260, stores
        // thousandths: position 5 becomes 5000.
        const auto old = [&](float value) {
            const int32_t position = std::max(parameter->ValueToPosition(value), 0);
            if (type == kSwitch && module.mNumInPorts == 1) return int32_t{position == 0};
            if (type == kSwitch || type == kSwitch2x2) return std::max(position - 1, 0);
            return type == kXY || (type == ModuleType::kFader && mVersion >= 260) ? position * 1000 : position;
        };
        // Version 316 alone stores the current value of X as the plain position; its default and
        // snapshots are still converted.
        const bool isPosition = mVersion == 316 && parameter == module.mpParamX;
        Ints({-1, 0, isPosition ? parameter->ValueToPosition(parameter->value) : old(parameter->value),
              old(parameter->defaultValue)});
        if (mVersion >= 142) Ints({kNumSnapshots});
        const float* values = parameter->snapStorage ? parameter->snapStorage->GetValues(0) : nullptr;
        // The full number of snapshots is written even without storage for them, as zeros, since
        // the block has a fixed length.
        for (int32_t snap = 0; snap < kNumSnapshots; ++snap) Ints({values ? old(values[snap]) : 0});
        if (mVersion >= 120) mOut.WriteDouble(type == kConstant ? parameter->rangeMin : parameter->rangeMax);
    }
    // At most one of these matches, so a source gets one further run of zeros below version 240.
    for (const int32_t source : {kNotePitch, kGate, kOnVelocity, kOffVelocity, kController})
        Zeros(type == source && mVersion < 240 ? kNumSnapshots : 0);
}

void OldFile::WriteType(const TSModul& module) {
    const bool isOldQuantize = module.mType == ModuleType::kQuantize && oldForms.contains(&module);
    const int32_t type = isOldQuantize ? ModuleType::kOldQuantize : module.mType;
    if (mVersion >= 315) return Ints({type});
    // Before version 315 a type was a pair of numbers. The pair is found by trying each one
    // through ConvertOldType until the result fits, which keeps this in step with the conversion.
    // A type without a pair ends the whole write with an exception.
    for (int32_t category = 0; category <= 12; ++category) {
        for (int32_t code = 251; code >= 0; --code) {  // the latest code is the plain one
            uint32_t flags = 0;
            if (ConvertOldType(category, code, flags) == type) return Ints({category, code});
        }
    }
    throw std::logic_error("that version had no " + std::string(module.mpDescriptor->mName));
}

void OldFile::WriteCounts(const TSModul& module) {
    const bool isOldForm = oldForms.contains(&module);
    const int32_t outputs = module.mNumOutPorts + (isOldForm && module.mType == ModuleType::kNoise);
    // Must equal the number of input records from WriteTree: an Audio Out with 2 inputs announces
    // 4 at version 312.
    Ints({module.mNumInPorts - (isOldForm && module.mType == ModuleType::kQuantize) +
          (module.mType == ModuleType::kAudioOut && mVersion <= 312 ? 2 : 0)});
    // Children come before outputs from here on; in the three older layouts outputs come first.
    if (mVersion >= 251) return Ints({module.mNumChildren, outputs});
    if (mVersion >= 240) return Ints({outputs, module.mNumChildren});
    if (mVersion >= 120) return Ints({outputs, 0, 0, 0, module.mNumChildren, module.IsForcedMono()});
    Ints({0, 0, 0, outputs, 0, 0, 0, 0, 0, module.mNumChildren, 0, 0, module.IsForcedMono()});
}

// ---- Panels

// Those that take a picture today, in their form without one.
void OldFile::WritePanelRecords(TSModul& module) {
    if (!module.mpCtrlData || (module.mType == ModuleType::kReceive && mVersion < 336)) return;
    // The older form has the plain record of panel 1, the shared view parameters, and then the
    // plain record of panel 2. Naming CtrlViewData makes its own Write run, without what the
    // derived records add.
    if ((module.mpBitmapParams && mVersion < 400) || (module.mType == ModuleType::kXY && mVersion <= 360)) {
        Ints({1, 2});
        module.mpCtrlData->GetViewData(1)->CtrlViewData::Write(mOut);
        WriteOldViewParams(module);
        return module.mpCtrlData->GetViewData(2)->CtrlViewData::Write(mOut);
    }
    // Data whose records take no skin, and everything from version 414, is written by today's
    // code.
    if (mVersion >= 414 || !dynamic_cast<SkinableViewData*>(module.mpCtrlData->GetViewData(1)))
        return module.mpCtrlData->Write(mOut);
    const auto* instrument = dynamic_cast<InstrData*>(module.mpCtrlData);
    Ints({instrument ? 6 : GetPanelFormat(), 2});
    for (int32_t panel = 1; panel <= 2; ++panel) {
        // An instrument's first record serves for both panels; other controls have one for each.
        const CtrlViewData& record = *module.mpCtrlData->GetViewData(instrument ? 1 : panel);
        mOut.WriteInt32(3).WriteInt32(record.mFlags).WriteRect(record.mRect);
        Ints({record.mCtrlWidth, record.mCtrlHeight});
        if (instrument) Ints({record.mPanel});
        if (const auto* meter = dynamic_cast<const MeterViewData*>(&record)) Ints({meter->mLampCount});
        if (const auto* display = dynamic_cast<const MultiDisplayViewData*>(&record))
            Ints({static_cast<int32_t>(display->mBackColour)});
    }
    if (!instrument) return WriteEntries(*module.mpCtrlData);
    const auto& groups = panelsets[&module];
    // One size is announced for all groups, that of the first, so the groups must be equally long.
    // An instrument that isn't in the map gets 0 and 0.
    Ints({static_cast<int32_t>(groups.size()), groups.empty() ? 0 : static_cast<int32_t>(groups[0].size())});
    for (const auto& group : groups) {
        for (const PanelsetPlace& at : group)
            Ints({3, at.free.x, at.free.y, at.inGrid.x, at.inGrid.y, 0, 0, at.isAutomatic, at.panel, 0, 0});
    }
    Ints({instrument->mColumn, instrument->mRow});
}

void OldFile::WriteOldFlagsAndWindows(const TSModul& module) {
    // Another layout than the flag word after version 312: the six option bits begin at bit 13, so
    // option 1 is 8192, and forced mono is bit 30 from version 240. The bits from looks are added
    // as they are.
    Ints({static_cast<int32_t>((module.mStateBits & TSModul::kMuted) | (module.mOptionBits & 0x3F) << 13 |
                               (mVersion >= 240 && module.IsForcedMono()) << 30 | looks[&module].bits)});
    if (!module.IsStructureHolder()) return;
    if (mVersion <= 156) Zeros((mVersion < 120) + 8);
    // 12 words from version 157, 14 from 192, 16 from 200.
    if (mVersion >= 157 && mVersion <= 309) Zeros(12 + 2 * (mVersion >= 192) + 2 * (mVersion >= 200));
    Zeros(mVersion >= 195);
    if (mVersion >= 310) Zeros(9 * kPlacement * (module.mType == ModuleType::kInstrument ? 2 : 1));
    Zeros(mVersion >= 200 ? 4 : 0);
}

void OldFile::WriteOldDisplay(const TSModul& module) {
    const Looks& look = looks[&module];
    const bool isGraph = module.mpDescriptor->mPanelViewKind == kGraphView;
    const bool hasWave = module.mpRecBuffer || module.mpSampleMap;
    // The first version in which this kind of module has a display word. The order of the tests
    // matters: a graph with a recording buffer or sample map counts as 140, not 193.
    const int32_t first = module.IsStructureHolder()                      ? 122
                          : hasWave                                       ? 140
                          : isGraph && module.mType != ModuleType::kScope ? 193
                                                                          : 120;
    const bool hasWord = module.mpDescriptor->mPanelViewKind != kNoPanelView && mVersion >= first;
    // The variant fills the upper half and the code the lower: variant 1 with code 301 gives 65536
    // + 301 = 65837. The code must stay below 65536.
    if (hasWord) Ints({look.variant << 16 | look.code});
    if (mVersion >= 250) Ints({look.size.x, look.size.y});
    if (isGraph && hasWord && look.code) {
        // From version 250 the size has already been written above for every module; before that
        // only a graph that is shown has one.
        if (mVersion < 250) Ints({look.size.x, look.size.y});
        if (mVersion >= 194) Ints({100, 60, 0, 0});
    }
    if (hasWave) Zeros(2 * (mVersion >= 141) + 2 * (mVersion >= 190));
    if (module.mType == ModuleType::kText) Zeros(mVersion >= 308 ? 14 : 7);
    // A code of 0 means that nothing is shown, and then no view parameters follow.
    if (look.code && (module.mpBitmapParams || module.mpArrayViewParams || module.mType == ModuleType::kXY))
        WriteOldViewParams(module);
}

// What a control offers or shows, behind its records.
void OldFile::WriteEntries(const ICtrlData& data) {
    const int32_t format = GetPanelFormat();
    if (const auto* list = dynamic_cast<const ListCtrlData*>(&data)) {
        Ints({list->GetEntryCount()});
        for (const auto& entry : list->GetEntries()) mOut.WriteStr(entry.mLabel).WriteFloat(entry.mValue);
    } else if (const auto* receive = dynamic_cast<const ReceiveTerminalCtrlData*>(&data)) {
        Ints({receive->CountSends()});
        for (int32_t i = 0; i < receive->CountSends(); ++i)
            mOut.WriteInt32(receive->GetEntryUse(i)).WriteStr(receive->GetSendName(i)).WriteInt32(1);
    } else if (const auto* display = dynamic_cast<const MultiDisplayData*>(&data)) {
        Ints({display->GetObjectCount()});
        WritePictureRef(mOut, display->GetDisplayPictureId());
        mOut.WriteInt8(display->mCentreAligned);
        // Format 6 ends after these four words, format 7 has them and the three flags, and format
        // 8 has the flags and one more byte instead.
        Zeros(format <= 7 ? 4 : 0);
        if (format < 7) return;
        for (const bool flag : {display->mIgnoreObjectIndex, display->mIgnoreColourIndex, display->mIgnoreAlphaIndex})
            mOut.WriteInt8(flag);
        if (format == 8) mOut.WriteInt8(0);
    }
}

void OldFile::WriteOldXYParams(const TXYViewParams& xy) {
    const auto colours = [&] {
        // Swaps the first and third colour bytes and drops the top one: 0xFF112233 becomes
        // 0x00332211.
        for (const uint32_t c : xy.mColours)
            Ints({static_cast<int32_t>((c & 0xFF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF))});
    };
    if (mVersion >= 308) colours();
    if (mVersion >= 308) Ints({xy.mStyle});
    // Before version 308 object types above 7 were numbered one lower, so 8 is written as 7.
    Ints({xy.mObjectType - (mVersion < 308 && xy.mObjectType > 7), xy.mCursorType, xy.mCursorWidth, xy.mCursorHeight});
    if (mVersion < 308) Zeros(1);
    // The same colours as above, which came behind the cursor fields before version 308.
    if (mVersion < 308) colours();
    Zeros(7);
    if (mVersion >= 265) mOut.WriteStr(xy.mXLabel).WriteStr(xy.mYLabel);
    if (mVersion >= 265) WritePicture(0);
    if (mVersion >= 308) Ints({xy.mFade, 0, 0});
    if (mVersion >= 309) WritePicture(0);
    if (mVersion >= 309) Ints({xy.mIncremental});
}

// Of a picture, a table or an XY.
void OldFile::WriteOldViewParams(const TSModul& module) {
    const Looks& look = looks[&module];
    if (mVersion <= 312) Ints({look.size.x, look.size.y, 0, 0, 0, 0});
    if (module.mType == ModuleType::kXY)
        return WriteOldXYParams(*static_cast<const XYViewData*>(module.mpCtrlData->GetViewData(1))->mpParams);
    Zeros(mVersion >= 308 ? 4 : 0);
    if (module.mpBitmapParams) {
        Zeros(3);
        WritePicture(module.mpBitmapParams->GetPictureId());
        if (mVersion >= 304 && mVersion <= 331) WritePicture(0);
        return;
    }
    // A table's parameters are written by today's code into a scratch file in the same byte order,
    // so that the part which hasn't changed can be copied as raw bytes.
    MemoryFile present;
    present.Create(MemoryFile::kReadWrite, 1024, 1);
    present.SetByteOrder(isBigEndian);
    module.mpArrayViewParams->Write(present);
    // 3 words before version 265, 5 up to 308, 10 from 309. They take the place of the front part
    // cut off below.
    Zeros((mVersion >= 265 ? 5 : 3) + (mVersion >= 309 ? 5 : 0));  // switches
    // Skips the first 14 words, 56 bytes. The number follows the layout that Write of
    // mpArrayViewParams has today and must change with it.
    const std::string rest = BytesOf(present).substr((4 + 10) * sizeof(int32_t));
    mOut.RawWrite(rest.data(), static_cast<int64_t>(rest.size()));
}

// Its pixels come once; after that its path stands for it.
void OldFile::WritePicture(int32_t id) {
    const UserPictures::Entry* entry = GetUserPictures().Find(id);
    if (!entry) return Zeros(mVersion > 331 ? 1 : 3);
    if (mVersion > 331) Ints({1});
    mOut.WriteStr("D:\\skins\\" + entry->name + ".bmp");
    // insert reports false for an id that was written before. Up to version 331 two zeros then
    // stand in place of width and height.
    if (!mWrittenPictures.insert(id).second) return Zeros(mVersion > 331 ? 1 : 2);
    const ZA::UIA::Picture& picture = *entry->picture;
    if (mVersion <= 331) {
        Ints({picture.width, picture.height});
        mOut.WriteInt32Array(reinterpret_cast<const int32_t*>(picture.pixels), picture.width * picture.height);
        return;
    }
    mOut.WriteInt32(1).WriteInt32(0).WriteStr(entry->name);
    ZA::GP::BinaryStream binary(mOut.GetStorage(), !isBigEndian);
    picture.Write(binary);
    picture.WriteTga(binary);
    // Counted in 64 bits, so that a large picture can't overflow the product.
    const int64_t count = int64_t{picture.width} * picture.height;
    // Works backwards from the current position over the last 4 * count bytes, so nothing may be
    // written between the pixels and this call.
    SwapInt32Array(const_cast<uint8_t*>(mOut.GetBuffer()) + mOut.Tell() - 4 * count, count,
                   isBigEndian);  // pixels were numbers there
}

// ---- Instruments

void OldFile::WriteInstrumentHeader(TInstr& instrument) {
    Ints({instrument.GetVoices(), instrument.mLowerNoteLimit, instrument.mUpperNoteLimit, 64, 66});
    if (mVersion < 197) Ints({1});
    Ints({instrument.mTranspose, 0});
    if (mVersion >= 144) mOut.WriteFloat(instrument.mOwnTuning);
    if (mVersion >= 145) mOut.WriteFloat(instrument.mUnisonSpread);
    Ints({1});
    const InstrSnapBank& bank = *instrument.mCurrentBank;
    // Whether a slot is used is a plain 0 or 1 before version 197, and bit 30 of the word from
    // then on.
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
        mOut.WriteStr(bank.mNames[slot]).WriteInt32(bank.mUsed[slot] << (mVersion >= 197 ? 30 : 0));
    Zeros(mVersion >= 197);
}

// Today's record, without what came later.
void OldFile::WriteInstrument(TInstr& instrument) {
    MemoryFile present;
    present.Create(MemoryFile::kReadWrite, 1 << 14, 1);
    present.SetByteOrder(isBigEndian);
    instrument.Write(present);
    const std::string bytes = BytesOf(present);
    // The offsets below count words of the record that TInstr::Write makes today. A field added
    // there in front of the settings, or at the end, shifts them.
    const int32_t words = 14, end = static_cast<int32_t>(bytes.size());  // in front of the settings
    const auto copy = [&](int32_t from, int32_t to) { mOut.RawWrite(bytes.data() + from, to - from); };
    copy(0, 4 * 4);
    if (mVersion >= 304 && mVersion <= 360) WritePicture(0);
    // Words 4 to 8.
    if (mVersion >= 309) copy(4 * 4, 9 * 4);
    if (mVersion == 318) Ints({3, -1, 100, 0});
    // The remaining settings are already in the file, from WriteInstrumentHeader.
    if (mVersion <= 318) return;
    // Words 9 to 13, without word 13 before version 344.
    copy(9 * 4, (mVersion >= 344 ? words : words - 1) * 4);
    // Leaves out today's last four words; the line below puts back as many as the version had:
    // none before 346, 1 from 346, 3 at 407, 4 from 408.
    copy(words * 4, end - 4 * 4);
    Zeros((mVersion >= 346) + 2 * (mVersion >= 407) + (mVersion > 407));
}

// ---- Ports

void OldFile::WriteInput(const TInPort& port, std::vector<TOutPort*> sources) {
    WriteRecordStart(mOut, "KInPort");
    Ints({port.mKind, port.mHandlerId});
    // Before version 309 a count allows several sources or none. Afterwards there is no count, so
    // an input should have at most one, and -1, -1 stands for none.
    if (mVersion < 309) Ints({static_cast<int32_t>(sources.size())});
    // From version 405 the outputs list the wires. The list is emptied before the next test, so
    // that every input then says -1, -1.
    if (mVersion >= 405) sources.clear();
    if (mVersion >= 309 && sources.empty()) Ints({-1, -1});
    // A source is named by its module's place among the children of its parent and by the output's
    // index, so both depend on the order in which WriteTree writes them.
    for (const TOutPort* source : sources)
        Ints({source->mpModule->mpParent->IndexOfChild(source->mpModule), source->GetIndex()});
    Zeros(mVersion < 120 ? 3 : 0);
    mOut.WriteInt32(port.mFlags & (TInPort::kMuted | TInPort::kUnselected)).WriteStr(port.mLabel).WriteStr(port.mInfo);
    WriteRecordEnd(mOut);
}

void OldFile::WriteOutput(const TOutPort& port) {
    WriteRecordStart(mOut, "KOutPort");
    Ints({port.mKind, port.mSlot});
    Zeros(mVersion < 120 ? 3 : 0);
    mOut.WriteInt32(0).WriteStr(port.mLabel).WriteStr(port.mInfo);
    // The counterpart of the emptied inputs: each wire is stored here as the receiving module's
    // place and its input's index. The place is looked up in this module's own parent, as wires
    // join modules of one structure.
    if (mVersion >= 405) Ints({port.mNumWires});
    for (int32_t i = 0; mVersion >= 405 && i < port.mNumWires; ++i)
        Ints({port.mpModule->mpParent->IndexOfChild(port.mppDest[i]->mpModule), port.mppDest[i]->GetIndex()});
    WriteRecordEnd(mOut);
}
