/*
 * Reads what earlier versions stored differently and turns it into today's settings. The calls
 * follow the stream and build on each other: ReadType keeps the box and what the old type said
 * about the module, ReadCounts keeps the mono word, ReadFlagsAndWindows applies both,
 * ReadBehindTexts reads panels and values, and AdaptSettings changes meanings once all is read.
 * The version decides at each step how many words there are, so one wrong condition shifts
 * everything behind it. Old controller numbers wait as values of -2 and below until they can be
 * converted.
 */
#include "model/files/OldModuleRecord.h"

#include <algorithm>
#include <cmath>

#include "model/files/ModuleStream.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/DisplayViewData.h"
#include "model/records/ICtrlData.h"
#include "model/records/LampViewData.h"
#include "model/records/ModViewData.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "tools/Scopes.h"
#include "tools/TInOut.h"

namespace {

constexpr int32_t kInputsThatMovedToMaster = 2;  // tuning and level, in front of an Audio Out's channels

bool HadMasterInputs(const TSModul& module) {
    return module.mType == ModuleType::kAudioOut && module.mFileVersion < kFirstWithViewRecords;
}

bool IsOneOf(int32_t type, std::initializer_list<int32_t> types) { return std::ranges::count(types, type) > 0; }

// The delays are a range of type numbers, so a new type numbered between these two would count as
// one of them.
bool HasLongestTime(int32_t type) {
    return type == ModuleType::kScope || (type >= ModuleType::kSingleDelay && type <= ModuleType::kCloudDelay);
}

float ReadFloatWithin(TInOut& stream, float least, float most) {
    float value = 0;
    stream.ReadFloat(value);
    // Written as a negation so that a NaN, which fails both comparisons, is refused too.
    if (!(value >= least && value <= most)) ThrowNotValid();
    return value;
}

constexpr float kOldNumberZero = -2;  // the others lie below it
constexpr int32_t kHighestOldNumber = 127000;

// Turns numbers that PutOldNumberAside left in the snapshots into values: -502 gives -2 + 502 =
// 500, which then goes through the parameter's own scale. Values above -2 stay. A real setting of
// -2 or less would be mistaken for a number, so this may run just for the types in
// HoldsOldNumbers.
void ConvertOldNumbers(TSrcVar& parameter) {
    for (int32_t bank = 0; parameter.snapStorage && bank < kNumSnapBanks; ++bank) {
        float* values = parameter.snapStorage->GetValues(bank);
        for (int32_t snap = 0; values && snap < kNumSnapSlots; ++snap) {
            if (!(values[snap] <= kOldNumberZero)) continue;
            // Bounded before the cast, so that even a huge value from a damaged file gives an
            // integer that exists.
            const float number = std::min<float>(kOldNumberZero - values[snap], kHighestOldNumber);
            values[snap] = parameter.LegacyValueToValue(static_cast<int32_t>(number));
        }
    }
}

}  // namespace

// Version 426 gives "4.2.6" and version 96 gives "0.9.6".
std::string FormatVersionText(int32_t version) {
    return std::to_string(version / 100) + "." + std::to_string(version / 10 % 10) + "." + std::to_string(version % 10);
}

bool HoldsOldNumbers(const TSModul& module) {
    using namespace ModuleType;
    return IsOneOf(module.mType, {kSwitch, kList, kReceive, ModuleType::kFader, kXY});
}

// The reverse of what ConvertOldNumbers does: 0 becomes -2 and 64000 becomes -64002. Floats hold
// whole numbers of this size exactly, so nothing is lost on the way.
float PutOldNumberAside(int32_t number) {
    return kOldNumberZero - static_cast<float>(std::min(number, kHighestOldNumber));
}

// ---- The flag word

void TSModul::DefaultRecordViewFlags(uint32_t& word) const {
    // Makes up the word that records before version 96 don't have. Just the bits in kKept survive;
    // the rest is that of a new module, shown on panel B at the ensemble's level and on panel A
    // elsewhere.
    constexpr uint32_t kKept = 0x98100120, kOfNewModule = 0xA018;
    word = (word & kKept) | kOfNewModule | (IsAtEnsembleLevel() ? OldPanelSettings::kOnB : OldPanelSettings::kOnA);
}

void TSModul::UnpackOldRecordFlags(uint32_t word) {
    // Takes `count` bits from `first` upwards and moves them down to bit 0.
    const auto bits = [word](int32_t first, int32_t count = 1) { return word >> first & ((1u << count) - 1); };
    // Two bits can say 3, which is read as mode 1.
    const uint32_t mode = bits(13, 2) == 3 ? 1 : bits(13, 2);
    // The old word has gaps that today's bytes don't. Bits 0 to 4 stay and bits 10 to 12 follow
    // them; in the next line bits 15 to 19 come behind the mode. The bits 0xA018 of a new module
    // thus give 0x18 here and 5 there: mode 1, and bit 15 moved to bit 2.
    mStateBits = static_cast<uint8_t>(bits(0, 5) | bits(10, 3) << 5);
    mOptionBits = static_cast<uint8_t>(mode | bits(15, 5) << 2 | bits(21) << 7);
    // The upper three flags aren't in the old word, so they keep what they had.
    mFlags = static_cast<uint8_t>((mFlags & 0xE0) | bits(22) | bits(26) << 1 | bits(28, 3) << 2);
}

// ---- The record

OldModuleRecord::OldModuleRecord(TInOut& stream, TSModul& module)
    : mStream(stream), mModule(module), mVersion(module.mFileVersion), mPanel(stream, module) {
    // The defaults go in before anything is read, and a stored word replaces them later. The
    // module must know its file version by now, because it is copied above.
    module.DefaultRecordViewFlags(mPanel.mWord);
}

int32_t OldModuleRecord::ReadType() {
    constexpr int32_t kFixedDelay = 53, kSteppedDelay = 79, kSteppedDiffuser = 166;
    // Without view records, the place of the box stands in front of the type.
    if (!HasViewRecords()) mBox = ReadOldPoint(mStream);
    const int32_t type = ReadInt(mStream);
    if (mVersion >= 315) return type;
    const int32_t code = ReadInt(mStream);
    // Converting the type loses these differences, so they are noted here. ReadBehindTexts sets
    // the longest time to 1 for the fixed length, and AdaptModes sets mode 0 for the
    // uninterpolated ones.
    mHasFixedLength = type == 0 && code == kFixedDelay;
    mIsUninterpolated = type == 0 && (code == kSteppedDelay || code == kSteppedDiffuser);
    return ConvertOldType(type, code, mPanel.mWord);
}

bool OldModuleRecord::StoresParameterX() const {
    // A single type can have got its parameter later than the rest: an Iteration record of version
    // 349 holds none, and asking for it would eat the words that follow.
    return mVersion >= (mModule.mType == ModuleType::kIteration ? 350 : kFirstWithParameters);
}

bool OldModuleRecord::StoresParameterY() const {
    return mVersion >= (mModule.mType == ModuleType::kMultiPicture ? 332 : kFirstWithParameters);
}

void OldModuleRecord::ReadCounts() {
    // Today's capacities, corrected by what has changed since. An Audio Out had two inputs more,
    // the old Quantize one fewer, and a Noise had one output more. The comparisons count as 1 or
    // 0.
    const int32_t inputs = mModule.mInCapacity + (HadMasterInputs(mModule) ? kInputsThatMovedToMaster : 0) -
                           (mModule.mType == ModuleType::kOldQuantize);
    const int32_t outputs = mModule.mOutCapacity + (mModule.mType == ModuleType::kNoise);
    const int32_t children = mModule.IsStructureHolder() ? kMaxChildren : 0;
    mModule.mNumInPortsRead = ReadCount(mStream, 0, inputs);
    // After version 250 the children come before the outputs. Up to then they come last, with
    // unused words in between: version 100 skips 3, reads the outputs, skips 5, reads the children
    // and skips 2, while version 200 skips just 3 between outputs and children.
    if (mVersion > 250) {
        mModule.mNumChildrenRead = ReadCount(mStream, 0, children);
        mModule.mNumOutPortsRead = ReadCount(mStream, 0, outputs);
        return;
    }
    const bool isOldest = mVersion < 120;
    SkipInts(mStream, isOldest ? 3 : 0);
    mModule.mNumOutPortsRead = ReadCount(mStream, 0, outputs);
    SkipInts(mStream, (isOldest ? 2 : 0) + (mVersion < 240 ? 3 : 0));
    mModule.mNumChildrenRead = ReadCount(mStream, 0, children);
    SkipInts(mStream, isOldest ? 2 : 0);
    // Kept aside, because unpacking the flag word in ReadFlagsAndWindows would overwrite it.
    if (mVersion < 240) mIsMono = ReadInt(mStream) & 1;
}

uint32_t OldModuleRecord::PutFlagsInOrder(uint32_t word) const {
    // Up to version 330 the four bytes stand in reverse: 0x00000120 becomes 0x20010000.
    return mVersion <= 330 ? __builtin_bswap32(word) : word;
}

void OldModuleRecord::ReadFlagsAndWindows() {
    const bool isStored = mVersion >= 96;
    // The old record has a place but no size for the box, so the rectangle starts out empty.
    mModule.mpStructView->SetRect({mBox.x, mBox.y, mBox.x, mBox.y}, false);
    if (isStored) mPanel.mWord = static_cast<uint32_t>(ReadInt(mStream));
    mModule.UnpackOldRecordFlags(mPanel.mWord);
    // Solo and the reached mark belong to a running session, so they aren't taken over, while the
    // run state is set for every module.
    mModule.mFlags &= ~(TSModul::kSolo | TSModul::kHoldsReached);
    mModule.mStateBits |= TSModul::kRunState;
    if (!isStored) return;
    // Before version 240 the mono word from ReadCounts counts, whatever the flag word says.
    if (mVersion < 240)
        mModule.mFlags = (mModule.mFlags & ~TSModul::kForcedMono) | (mIsMono ? TSModul::kForcedMono : 0);
    if (mVersion < 120) mModule.SetXFadeCurve(1, false);
    if (mModule.IsStructureHolder()) ReadWindows();
}

// Of all that was kept about a structure's windows, only the place of an instrument's panel still counts.
void OldModuleRecord::ReadWindows() {
    constexpr int32_t kPoint = 2, kRect = 4, kNumLayouts = 9;  // in words
    const bool isInstrument = mModule.mType == ModuleType::kInstrument;
    // A version 250 record, for example, has the place at once, then 10 + 4 + 1 words to skip and
    // four texts. From version 310 on, window placements replace the fixed words: 9 of them, or 18
    // for an instrument.
    if (mVersion <= 309) {
        SkipInts(mStream, (mVersion < 120) + (mVersion <= 156 ? kPoint : 0));
        const TPoint place = ReadOldPoint(mStream);
        if (isInstrument) mModule.mpCtrlData->GetViewData(2)->SetRect({place.x, place.y, 0, 0}, false);
        SkipInts(mStream, kRect + (mVersion > 156 ? kPoint + kRect : 0));
        SkipInts(mStream, (mVersion >= 192 ? kPoint : 0) + (mVersion >= 200 ? kPoint : 0));
    }
    SkipInts(mStream, mVersion >= 195);
    WindowStateRecord window;
    for (int32_t i = 0; mVersion >= 310 && i < kNumLayouts * (isInstrument ? 2 : 1); ++i)
        ReadLegacyWindowPlacement(mStream, window);
    TStr text;
    // Read just to get past them: texts have no fixed length that could be skipped.
    for (int32_t i = 0; mVersion >= 200 && i < 4; ++i) mStream.ReadStr(text);
}

void OldModuleRecord::ReadBehindTexts() {
    const int32_t type = mModule.mType;
    if (mVersion < 150 && !(mModule.mStateBits & TSModul::kDefaultInfo)) mModule.mInfo.Clear();
    if (!HasViewRecords()) {
        mPanel.Read();
    } else {
        // The word is there for types with a panel view alone. This must agree with the
        // catalogue's rows.
        if (mModule.mpDescriptor->mPanelViewKind != kNoPanelView) mStream.ReadInt32(mModule.mMode);
        if (mVersion < 361 && mModule.IsStructureHolder()) mPanel.ReadStructurePicture();
    }
    if (mVersion < kFirstWithParameters && HasLongestTime(type) && mModule.mpParamX)
        mModule.mpParamX->rangeMax = mHasFixedLength ? 1 : mVersion < 99 ? 1000 : ReadFloatWithin(mStream, 0, 1e7f);
    if (mVersion < kFirstWithParameters && mModule.CarriesControlValue()) ReadValueBlocks();
    if (mVersion >= 99 && mVersion <= 318 && type == ModuleType::kInstrument) ReadInstrumentHeader();
}

// Before there were records of parameters, controls, constants and MIDI sources kept their values here.
void OldModuleRecord::ReadValueBlocks() {
    using namespace ModuleType;
    if (!mModule.mpParamX) return;
    const ChangeScope inputs(mModule.mNumInPorts, mModule.mNumInPortsRead);  // a Switch's positions, not yet made
    ReadValueBlock(*mModule.mpParamX);
    if (mVersion >= 240 && mModule.mType == kXY) ReadValueBlock(*mModule.mpParamY);
    // These MIDI sources had one more word for each snapshot. It has no use now but must be passed
    // over.
    if (mVersion < 240 && IsOneOf(mModule.mType, {kNotePitch, kGate, kOnVelocity, kOffVelocity, kController}))
        SkipInts(mStream, kNumSnapshots);
}

// A value that no setting can have means that this is another layout.
void OldModuleRecord::ReadValueBlock(TSrcVar& parameter) {
    // A coarse fader stored 0 to 127, so its 64 becomes 64000 before the conversion. All others
    // are in thousandths already.
    const bool isCoarse = mVersion < 260 && mModule.mType == ModuleType::kFader;  // not yet in thousandths
    const auto readValue = [&] {
        const int32_t old = ReadCount(mStream, 0, isCoarse ? 127 : kHighestOldNumber);
        return parameter.LegacyValueToValue(isCoarse ? old * 1000 : old);
    };
    parameter.automationId = std::max(ReadInt(mStream), -1);
    parameter.automationDisabled = ReadInt(mStream) != 0;
    // In version 316 alone the current value of the first parameter is a position. Its default and
    // its snapshots are still numbers.
    const bool isPosition = mVersion == 316 && &parameter == mModule.mpParamX;
    parameter.value = isPosition ? parameter.PositionToValue(ReadInt(mStream)) : readValue();
    parameter.defaultValue = readValue();
    ISnapArray* snapshots = parameter.snapStorage;
    float* values = snapshots ? snapshots->GetValues(snapshots->GetCurrentArray()) : nullptr;
    // From version 142 on the record says how many snapshots follow; before that the number is
    // fixed.
    const int32_t count = mVersion >= 142 ? ReadCount(mStream, 0, kNumSnapSlots) : kNumSnapshots;
    for (int32_t snap = 0; snap < count; ++snap) {
        // Read even when it isn't kept, so that the stream moves on. It is stored just for slots
        // that the instrument's current bank marks as used.
        const float value = readValue();
        if (values && snap < kNumSnapshots && mModule.mpInstr->mCurrentBank->mUsed[snap]) values[snap] = value;
    }
    if (mVersion < 120) return;
    double range = 0;
    mStream.ReadDouble(range);
    // Refuses infinities and NaN as well as absurd ranges.
    if (!(std::fabs(range) <= 1e30)) ThrowNotValid();
    if (mModule.mType == ModuleType::kConstant)
        parameter.rangeMin = static_cast<float>(range);
    else
        parameter.SetRangeMax(static_cast<float>(range));
}

// Before an instrument's record held its settings they stood in front of it, much as they did in the records of the
// first ensembles. A value that no setting can have means that this is another layout.
void OldModuleRecord::ReadInstrumentHeader() {
    constexpr int32_t kFirstPacked = 197, kLastMidiValue = 127;
    TInstr& instrument = *mModule.mpInstr;
    instrument.mLoadedPackedVoices = ReadInt(mStream);
    for (int32_t* setting :
         {&instrument.mLowerNoteLimit, &instrument.mUpperNoteLimit, &instrument.mSustainCtrl, &instrument.mHoldCtrl})
        *setting = ReadCount(mStream, 0, kLastMidiValue);
    // Before version 197 there could be several receive channels. All are read, but the first one
    // alone is kept.
    const int32_t channels = mVersion < kFirstPacked ? ReadCount(mStream, 0, 64) : 1;
    instrument.mTranspose = std::clamp(ReadInt(mStream), -kLastMidiValue, kLastMidiValue);
    const int32_t switches = ReadInt(mStream);
    // Bit 0 alone counts from version 231 on; earlier, any value but 0 meant yes. A 2 is therefore
    // no in version 231 and yes in version 230.
    instrument.mRecallByMidi = mVersion >= 231 ? switches & 1 : switches != 0;
    if (mVersion >= 144) instrument.mOwnTuning = ReadFloatWithin(mStream, -128, 128);
    if (mVersion >= 145) instrument.mUnisonSpread = ReadFloatWithin(mStream, -128, 128);
    for (int32_t i = 0; i < channels; ++i) {
        const int32_t channel = ReadCount(mStream, 0, 16);
        if (i == 0) instrument.SetReceiveChannel(channel, kGuiContext);
    }
    InstrSnapBank& bank = *instrument.mCurrentBank;
    // From version 197 on a slot is one packed snapshot. Before that it was a name and a used
    // mark.
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
        if (mVersion >= kFirstPacked)
            bank.ReadPackedSnapshot(mStream, slot);
        else
            mStream.ReadStr(bank.mNames[slot]).ReadInt32(bank.mUsed[slot]);
    }
    // What follows exists from version 197 on, and then only behind a word that isn't 0.
    if (mVersion < kFirstPacked || !ReadInt(mStream)) return;
    instrument.mRecallByParent = 1;
    // One recall for each slot: -1 or the number of a slot. Numbers outside are pulled to the
    // nearest of these.
    int32_t* recalls = instrument.mParentRecalls[0] = new int32_t[kNumSnapshots]();
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
        recalls[slot] = std::clamp(ReadInt(mStream), -1, kNumSnapshots - 1);
}

// ---- What has changed its meaning

void OldModuleRecord::AdaptSettings() {
    using namespace ModuleType;
    if (!HasViewRecords()) mPanel.Apply();
    AdaptModes();
    for (TSrcVar* parameter : {mModule.mpParamX, mModule.mpParamY}) {
        if (!parameter) continue;
        // Converting a Switch's numbers depends on how many inputs it has, and its ports aren't
        // made yet. The count from the record stands in until the end of the loop's turn.
        const ChangeScope inputs(mModule.mNumInPorts, mModule.mNumInPortsRead);
        if (HoldsOldNumbers(mModule)) ConvertOldNumbers(*parameter);
        if (parameter->stepCursor == -1) continue;  // the earliest parameter records hold a position
        // Negative positions become 0, and the highest integer is kept out so that there is room
        // for one step up.
        parameter->stepCursor = std::clamp(parameter->stepCursor, 0, INT32_MAX - 1);
        parameter->AdvancePosition();
    }
    if (mVersion < 334) AdaptLampsAndMeters();
    const int32_t type = mModule.mType;
    // In old versions these types ran without anything audible depending on them. The flag keeps
    // them running now; XY and Multi Picture need it for versions up to 336.
    const bool ranUnheard =
        IsOneOf(type, {kScope, kPicture, kPanelIndex, kNoteOut, kPitchBendOut, kControllerOut, kChannelAftertouchOut,
                       kSelectedPolyAftertouchOut, kProgramChangeOut, kMonoTape, kStereoTape, kVoiceInfo, kTuning,
                       kNoteRange, kMidiChannel, kSnapshot});
    if ((mVersion < 310 && ranUnheard) || (mVersion < 337 && IsOneOf(type, {kXY, kMultiPicture})))
        mModule.mAlwaysActive = true;
    if (mVersion >= 346 || !IsOneOf(type, {ModuleType::kFader, kXY})) return;
    // After the conversion above, since it has to work on real values and not on numbers that were
    // put aside.
    for (TSrcVar* parameter : {mModule.mpParamX, mModule.mpParamY})
        if (parameter) parameter->AlignStoredValues();
}

void OldModuleRecord::AdaptModes() {
    using namespace ModuleType;
    const int32_t type = mModule.mType;
    int32_t mode = mModule.mOptionBits & TSModul::kModeMask;
    const bool hasCurve = IsOneOf(type, {kSelector, kDistributor, kCrossfade, kStereoPan});
    // The order of these corrections counts. A Stereo Pan with mode 2 in a record with view
    // records before version 340 becomes 1 here and keeps that, while from version 340 on the
    // later line turns the same mode into 0.
    if (HasViewRecords() && mVersion < 340 && hasCurve && mode == 2) mode = 1;
    if (mVersion < 308 && type == kRampOsc) mode = 1;
    if (mIsUninterpolated || (mVersion < 310 && IsOneOf(type, {kCrossfade, kSelector}))) mode = 0;
    if (type == kStereoPan && mode >= 2) mode = 0;  // it has two curves only
    mModule.SetXFadeCurve(mode, false);
    if (mVersion < 310 && IsOneOf(type, {kRouter1M, kSelector})) mModule.SetOptionFlag(false, false);
}

// Lamps had one size. A meter had a length, which is now the size of one of its lamps and their number.
void OldModuleRecord::AdaptLampsAndMeters() {
    constexpr int32_t kFirstWithLampSizes = 331, kLampSize = 9, kWide = 5, kNarrow = 2, kThickness = 10;
    for (int32_t panel = 1; panel <= 2 && mModule.mpCtrlData; ++panel) {
        CtrlViewData* record = mModule.mpCtrlData->GetViewData(panel);
        auto* meter = dynamic_cast<MeterViewData*>(record);
        if (meter && mVersion < kFirstWithLampSizes) {
            const int32_t width = meter->GetLabelValueSize() == 0 ? kWide : kNarrow;
            // The number of lamps is worked out before the size is overwritten, since the longer
            // side is the old length. A meter of 100 by 10 gets 20 lamps of width 5, or 50 of
            // width 2 when its label value size isn't 0.
            meter->SetLampCount(std::max(meter->mCtrlWidth, meter->mCtrlHeight) / width);
            meter->SetCtrlSize(width, kThickness);
        } else if (meter && meter->mVersion <= 2) {  // it holds no number
            const int32_t length = meter->GetHorizontal() ? meter->mRect.GetWidth() : meter->mRect.GetHeight();
            // The lower bound of 1 keeps a lamp width of 0 from dividing by zero.
            meter->SetLampCount(length / std::max(meter->mCtrlWidth, 1));
        } else if (mVersion < kFirstWithLampSizes && dynamic_cast<LampViewBaseData*>(record)) {
            record->SetCtrlSize(kLampSize, kLampSize);
        }
    }
}

// ---- Inputs

static void ReadMasterInputs(TInOut& stream, TSModul& audioOut) {
    // Reads the two moved inputs into ports that live just for one turn of the loop. A Master is
    // asked for only if at least one of them had a source.
    auto& merges = audioOut.mpEnsemble->mMergeFixups;
    TEnsemble::MasterFixup fixup = {&audioOut, {}};
    for (auto& sources : fixup.mSources) {
        TInPort port(&audioOut);
        port.ReadAnyVersion(stream);
        // An input with several sources has just put itself into the merge list with a pointer to
        // this temporary port. The entry must come out again before the port is gone; its sources
        // go to the Master instead.
        if (!merges.empty() && merges.back().mPort == &port) {
            sources = std::move(merges.back().mSources);
            merges.pop_back();
        } else if (port.mSourceChild >= 0) {
            sources = {{port.mSourceChild, port.mSourceOutput}};
        }
    }
    if (!fixup.mSources[0].empty() || !fixup.mSources[1].empty()) audioOut.mpEnsemble->mMasterFixups.push_back(fixup);
}

// Today's Quantize has one more input, behind the first.
static int32_t ReadQuantizeInputs(TInOut& stream, TSModul& module, int32_t count) {
    // The runtime record belongs to the type, so the old one goes before the type changes and a
    // new one is made after.
    module.ReleaseRuntime();
    module.SetType(ModuleType::kQuantize);
    module.CreateRuntimeRecord();
    if (count < 2) return count;
    // The first of the two is read from the stream and the second starts from its descriptor,
    // without taking any bytes. With a count of 4 this uses up one record and leaves 3 for the
    // caller.
    for (int32_t i = 0; i < 2; ++i) module.mppInPort[module.mNumInPorts++] = new TInPort(&module);
    module.mppInPort[0]->ReadAnyVersion(stream);
    module.mppInPort[1]->InitFromDescriptor(module.mpDescriptor->mInPorts[1]);
    return count - 1;
}

// Reads the inputs that need special care and returns how many input records are left in the
// stream for the caller. An Audio Out with 4 stored inputs gives 2, an old Merge gives 0, and
// modules without such a past get their count back unchanged.
int32_t ReadOldInputs(TInOut& stream, TSModul& module, int32_t count) {
    if (module.mType == ModuleType::kOldQuantize) return ReadQuantizeInputs(stream, module, count);
    if (HadMasterInputs(module)) {
        // Tuning and level were part of every old Audio Out, so a smaller count means a damaged
        // record.
        if (count < kInputsThatMovedToMaster) ThrowNotValid();
        ReadMasterInputs(stream, module);
        return count - kInputsThatMovedToMaster;
    }
    if (module.mType != ModuleType::kMerge || module.mFileVersion >= kOldestInputRecord || count != 1) return count;
    TInPort::ReadMergeInput(&module, stream);
    // ApplyLoadFixups will put a Step Filter behind this Merge when the whole tree stands.
    module.mpEnsemble->mStepFilterFixups.push_back(&module);  // old Merges dropped repeated values themselves
    return 0;
}
