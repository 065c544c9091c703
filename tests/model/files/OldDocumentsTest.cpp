/*
 * Builds small documents from today's modules, writes them in earlier versions of the file format
 * and checks that reading gives back the same structure, settings and sound. The fixture holds the
 * source document; OldFile turns it into the bytes of a chosen version, Open reads those into a
 * second document, and CheckTwice runs a test's expectations on that one and on a copy saved in
 * the present format. Some tests cut or change the bytes instead and look for a refusal or a
 * document that still plays. Several tests reach modules by child index, so the order in which
 * modules are added matters.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <utility>

#include "engine/AudioEngine.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/files/EnsembleFile.h"
#include "model/files/OldModuleRecord.h"
#include "model/files/StructureEdit.h"
#include "model/instruments/PanelsetStore.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/LampViewData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/records/ViewParams.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/OldFile.h"
#include "support/sound/TestDocument.h"

namespace {

// Both sides of every step in the format.
const std::vector<int32_t> kVersions = [] {
    std::vector<int32_t> versions;
    for (const int32_t first :
         {96,  97,  98,  99,  100, 101, 120, 122, 140, 141, 142, 143, 144, 145, 150, 151, 157, 190, 192,
          193, 194, 195, 196, 197, 200, 232, 240, 250, 251, 260, 262, 263, 264, 266, 303, 304, 309, 310,
          313, 315, 316, 317, 318, 319, 331, 332, 334, 335, 336, 337, 339, 340, 341, 342, 344, 346, 347,
          348, 349, 350, 358, 361, 405, 407, 408, 409, 410, 411, 413, 414, 420, 422, 426}) {
        // The version before a step is added only if the step before did not add it already: 96
        // gives 95 and 96, 97 then adds just itself, and 120 gives 119 and 120. The check looks at
        // the last entry alone, so the list has to stay in ascending order.
        if (versions.empty() || versions.back() != first - 1) versions.push_back(first - 1);
        versions.push_back(first);
    }
    return versions;
}();

// The tests build their modules in doc and then compare documents read from files with it. A
// document that has been opened is a separate object with modules of its own, so pointers into doc
// must not be looked up there; Find or child indices lead to the counterpart.
struct OldDocuments : testing::Test {
    OldDocuments() { doc.ensemble.mLegacyModeOff = 0; }  // old files know no other

    // Reads bytes into a document that first had other settings. The sample rate, control rate and
    // tempo are set before Clear, so a value that neither Clear nor the reader resets shows up as
    // a difference in the checks. An exception from the reader passes on to the caller.
    static std::unique_ptr<TestDocument> Open(std::string bytes) {
        auto opened = std::make_unique<TestDocument>();
        // The stream reads from the string's own memory, and bytes is a parameter by value, so it
        // outlives the stream.
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        opened->ensemble.mSampleRate = 96000;  // of the document before
        opened->ensemble.mAudioEngine->SetControlRate(1000);
        opened->ensemble.mAudioEngine->SetTempo(200, kGuiContext);
        opened->ensemble.Clear();
        ReadEnsemble(opened->ensemble, stream);
        opened->ensemble.UpdateModulesFull();
        return opened;
    }
    // Writes doc as it stands at the moment of the call; a change between two calls shows only in
    // the later file.
    std::unique_ptr<TestDocument> OpenAs(int32_t version, bool isBigEndian = false) {
        OldFile file(version);
        file.isBigEndian = isBigEndian;
        return Open(file.Write(doc.Root()));
    }
    // Whatever these bytes are, they open and play or are refused.
    static bool Opens(TestDocument& opened, std::string bytes) {
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        // The caller passes the same document again and again, so this also has to clear away
        // whatever a refused read left half built.
        opened.ensemble.Clear();
        try {
            ReadEnsemble(opened.ensemble, stream);
        } catch (const std::logic_error&) {
            return false;
        }
        // Outside the try block on purpose of the result: an exception from updating or playing is
        // not counted as a refusal but leaves this method and fails the test.
        opened.ensemble.UpdateModulesFull();
        opened.Play(8);
        return true;
    }
    // Changes words, and cuts, behind a place.
    static void Damage(const std::string& bytes, size_t from) {
        const MessageBoxes boxes;
        TestDocument opened;
        // Goes through at most 700 bytes in steps of four, which makes 175 rounds. Each round
        // changes one word in a fresh copy of the bytes, so changes never add up.
        for (size_t at = from, round = 0; at + 4 < bytes.size() && at < from + 700; at += 4) {
            const int32_t values[] = {-1, INT32_MAX, 3, INT32_MIN, 30000};
            // The counter goes up before it picks a value, so the first word gets INT32_MAX, the
            // next 3, and -1 comes fifth. The result is ignored because a changed word may still
            // give a readable file; what counts is that the call returns.
            Opens(opened, std::string(bytes).replace(at, 4, reinterpret_cast<const char*>(&values[++round % 5]), 4));
            if (round % 8 == 0) {
                // A cut file lacks its end, so unlike a changed word it has to be refused each
                // time.
                EXPECT_FALSE(Opens(opened, bytes.substr(0, at))) << at;
            }
        }
    }
    static std::unique_ptr<TestDocument> SaveAndOpen(TestDocument& document) {
        MemoryFile stream;
        stream.Create(MemoryFile::kReadWrite, 1024, 1);
        WriteEnsemble(document.ensemble, stream);
        // Tell gives the number of bytes written. The string copies them before the stream and its
        // buffer go away.
        return Open({reinterpret_cast<const char*>(stream.GetBuffer()), static_cast<size_t>(stream.Tell())});
    }
    // As opened, and once more after a save.
    static void CheckTwice(std::unique_ptr<TestDocument> opened, const std::function<void(TestDocument&)>& check) {
        // The copy is saved before the first check runs, because checks may move controls or play
        // the document. Both runs so start from the state the old file gave.
        const auto again = SaveAndOpen(*opened);
        check(*opened);
        SCOPED_TRACE("saved and opened again");
        check(*again);
    }

    // Wires the sources to the inputs in order; a null source leaves its input open and still
    // counts. The comparison passed to Wire serves as the output index: 1 for a sine-cosine
    // module, 0 for the others. A sine-cosine with nothing wired to it thus acts as a steady 1.
    TSModul* Add(int32_t type, TSModul* structure, std::initializer_list<TSModul*> sources = {}) {
        TSModul* module = doc.Add(type, structure);
        int32_t input = 0;
        for (TSModul* source : sources) {
            if (source) doc.Wire(source, source->mType == ModuleType::kSineCosine, module, input);  // the cosine of 0
            ++input;
        }
        return module;
    }
    // A constant keeps its number in the minimum of its range, which is also where the tests read
    // it back.
    TSModul* Constant(float value, TSModul* structure) {
        TSModul* constant = doc.Add(ModuleType::kConstant, structure);
        constant->SetRangeMin(value);
        return constant;
    }
    // The Out is added first and so becomes child 0 of the instrument. SendOut relies on that, and
    // so do tests that count children from there.
    TSModul* AddInstrument() {
        TSModul* instrument = doc.Add(ModuleType::kInstrument);
        doc.Add(ModuleType::kOut, instrument);
        Add(ModuleType::kAudioOut, nullptr, {instrument});
        return instrument;
    }
    // Works only for modules that lie directly in a structure whose first child is its Out, as in
    // an instrument from AddInstrument. Inside the macro of BuildSound the In comes first.
    void SendOut(TSModul* module) { doc.Wire(module, 0, module->mpParent->mppChild[0], 0); }
    // A sawtooth through a macro with a filter.
    void BuildSound(bool withControls) {
        TSModul* instrument = AddInstrument();
        TSModul* one = Add(ModuleType::kSineCosine, instrument);
        // Without controls the pitch stays null and Add leaves that input of the oscillator open.
        // This is the form that can also be compared in versions below 120.
        TSModul* pitch = withControls ? Add(ModuleType::kFader, instrument) : nullptr;
        if (withControls) {
            pitch->SetRangeMax(127);
            pitch->SetStepSize(1);
            pitch->SetControlPosition(69, true, true);
        }
        TSModul* macro = Add(ModuleType::kMacro, instrument);
        // The In is created while the arguments are evaluated, so it comes before the filter among
        // the macro's children. The filter's first input stays open and the signal goes to its
        // second.
        TSModul* filter = Add(ModuleType::kOnePole, macro, {nullptr, Add(ModuleType::kIn, macro)});
        Add(ModuleType::kOut, macro, {filter});
        doc.Wire(Add(ModuleType::kSawFM, instrument, {pitch, one, one}), 0, macro, 0);
        SendOut(macro);
        // These four are not wired to anything and do not change the sound. They are there for the
        // tests that look up their settings or buffers afterwards.
        for (const int32_t type :
             {ModuleType::kLamp, ModuleType::kMeter, ModuleType::kSingleDelay, ModuleType::kMonoTape})
            Add(type, instrument);
    }

    // Gives null when the document has no module of this type, which tests use to show that a
    // module has been replaced.
    static TSModul* Find(TestDocument& document, int32_t type) { return document.Root()->FindByType(type); }
    // Null stands for an open input.
    static TSModul* SourceOf(const TSModul* module, int32_t input) {
        return module->mppInPort[input]->mpSource ? module->mppInPort[input]->mpSource->mpModule : nullptr;
    }
    // Joins the names at the far ends of the links without a separator: one link gives just its
    // name, and no links give an empty string. With outgoing set these are the receivers,
    // otherwise the senders.
    static std::string Links(const TSModul* module, bool outgoing) {
        ConnectionEntryList list;
        module->mpParamX->ListConnections(list, outgoing);
        std::string names;
        for (const auto& link : list.entries) names += (outgoing ? link.receiver : link.sender)->module->mName.Text();
        return names;
    }
    // Modules could once send or receive that can't today.
    static void Link(TSModul* from, TSModul* to) {
        // Builds the connection objects directly on the parameters. An end that exists is kept, so
        // a fader can be linked again in a later round of a test.
        if (!from->mpParamX->sender) from->mpParamX->sender = new SenderSrcVarConnection(from->mpParamX);
        if (!to->mpParamX->receiver) to->mpParamX->receiver = new ReceiverSrcVarConnection(to->mpParamX);
        ConnectParams(from->mpParamX, to->mpParamX, false);
    }

    TestDocument doc;
    TestFolder folder;
};

// The parameter tells whether the sound contains controls. It also decides which versions a run
// can use.
struct OldVersions : OldDocuments, testing::WithParamInterface<bool> {};

TEST_P(OldVersions, SoundLikeTheirTwinOfToday) {
    const bool withControls = GetParam();
    BuildSound(withControls);
    // The expected sound has itself been through a save and a read in the present format, so both
    // sides of the comparison come from a reader and not from the freshly built modules.
    const std::vector<float> expected = SaveAndOpen(doc)->Play(500);
    // Two silent documents would be equal as well, so the sound must have reached a level that can
    // be heard in the numbers.
    ASSERT_GT(std::fabs(expected.back()), 0.001f);
    for (const int32_t version : kVersions) {
        SCOPED_TRACE(version);
        if (withControls && version < 120) continue;  // controls had no range yet
        std::unique_ptr<TestDocument> opened;
        ASSERT_NO_THROW(opened = OpenAs(version));
        // Taken before the document is moved into CheckTwice. In the first check it is compared
        // with itself; it is the saved copy for which this has to hold.
        const std::string structure = opened->Describe();
        CheckTwice(std::move(opened), [&](TestDocument& document) {
            EXPECT_EQ(document.Describe(), structure);
            // Samples must agree exactly, without a tolerance. EXPECT_TRUE keeps a failure from
            // printing both lists of samples.
            EXPECT_TRUE(document.Play(500) == expected);
            // The length must be 308700. Worked out with the sample rate of 96000 that Open sets
            // beforehand it would be 672000.
            EXPECT_EQ(Find(document, ModuleType::kMonoTape)->mpRecBuffer->buffer.length, 7 * 44100);
        });
    }
}

TEST_P(OldVersions, SurviveCutsAndChangedCounts) {
    const MessageBoxes boxes;
    BuildSound(GetParam());
    doc.Delete(Find(doc, ModuleType::kMonoTape));  // it would take an hour of memory
    // The old switch is replaced by several modules on reading, so the changed bytes also reach
    // that conversion.
    if (GetParam()) Add(ModuleType::kSwitch2x2, doc.Root()->mppChild[0]);
    TestDocument opened;
    const auto opens = [&](const std::string& bytes) { return Opens(opened, bytes); };
    for (const int32_t version : GetParam() ? std::vector{259, 318, 409} : std::vector{119, 262, 312}) {
        const std::string bytes = OldFile(version).Write(doc.Root());
        // The unchanged bytes must open first; otherwise the refusals below would prove nothing
        // about the cuts.
        ASSERT_TRUE(opens(bytes));
        // Starts with an empty file. The step is odd, so the cuts fall on different places within
        // the four-byte words.
        for (size_t size = 0; size < bytes.size(); size += 97) EXPECT_FALSE(opens(bytes.substr(0, size))) << size;
        for (size_t tag = 0, round = 0; (tag = bytes.find("KSModul", tag + 1)) != std::string::npos;) {
            // Changes 25 words behind each mark, from 11 to 107 bytes after its start. The counter
            // runs on from mark to mark, and 25 is no multiple of the 7 values, so the same place
            // gets another value at the next mark.
            for (size_t at = tag + 11; at < tag + 111; at += 4) {
                const int32_t values[] = {-1, INT32_MAX, 3, INT32_MIN, 41, 0, 300 << 8};
                // The answer does not matter here, since some changes leave a valid file; reading
                // and playing just have to come to an end without an unexpected exception.
                opens(std::string(bytes).replace(at, 4, reinterpret_cast<const char*>(&values[++round % 7]), 4));
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(WithAndWithoutControls, OldVersions, testing::Bool());

TEST_F(OldDocuments, HoldEveryTypeThatHadACode) {
    TSModul* instrument = AddInstrument();
    for (int32_t code = 0; code <= 251; ++code) {
        uint32_t flags = 0;
        // A result of 0 means that the code has no module type. Comments are passed over because
        // reading turns them into texts, so their own type would not be found.
        const int32_t type = ConvertOldType(0, code, flags);
        if (!type || type >= ModuleType::kAudioIn || type == ModuleType::kOldQuantize || type == ModuleType::kComment)
            continue;
        TSModul* module = Add(type, instrument);
        for (const int32_t version : {189, 262, 312, 314, 419}) {
            // Modules with array or bitmap parameters are tried in version 419 only. The old
            // switch is left out of every version, because it becomes a macro and Find would not
            // meet its type.
            const bool isWritable = version == 419 || !(module->mpArrayParams || module->mpBitmapParams);
            if (!isWritable || type == ModuleType::kSwitch2x2) continue;
            SCOPED_TRACE(module->mName.Text() + " " + std::to_string(version));
            // Goes through both the old reader and a save in the present format before it looks
            // for the module.
            EXPECT_NO_THROW(EXPECT_NE(Find(*SaveAndOpen(*OpenAs(version)), type), nullptr));
        }
        // Removed again so that each type is written without the others and the instrument does
        // not fill up.
        doc.Delete(module);
    }
}

TEST_F(OldDocuments, ValueBlocksKeepPositionsSnapshotsAndConstants) {
    TSModul* instrument = AddInstrument();
    Constant(-2.5f, instrument);
    TSrcVar& fader = *Add(ModuleType::kFader, instrument)->mpParamX;
    fader.SetRangeMax(127);
    // Puts the value straight into bank 0 of the snapshots; the next line marks that snapshot as
    // used in the instrument's bank.
    fader.snapStorage->GetValues(0)[3] = fader.PositionToValue(69);
    instrument->mpInstr->mCurrentBank->mUsed[3] = 1;
    TSrcVar& choice = *Add(ModuleType::kSwitch, instrument)->mpParamX;
    choice.value = 1;
    fader.value = fader.PositionToValue(100);
    for (const int32_t version : {100, 119, 141, 259, 260, 316}) {
        SCOPED_TRACE(version);
        CheckTwice(OpenAs(version), [&](TestDocument& document) {
            // Files below 120 do not carry the constant's number, so it comes back as 0.
            EXPECT_EQ(Find(document, ModuleType::kConstant)->mpParamX->rangeMin, version < 120 ? 0 : -2.5f);
            const TSrcVar& read = *Find(document, ModuleType::kFader)->mpParamX;
            // Compared as positions, so the test asks whether the control stands where it stood,
            // whatever value the read range gives to that position.
            EXPECT_EQ(read.ValueToPosition(read.value), 100);
            EXPECT_EQ(read.ValueToPosition(read.snapStorage->GetValues(0)[3]), 69);
            EXPECT_EQ(Find(document, ModuleType::kSwitch)->mpParamX->value, 1);
        });
    }
}

// No writer here makes parameter records of versions 5 and 6, so the test assembles them word by
// word and puts them in place of the record in a written file.
TEST_F(OldDocuments, ControlsKeepTheSnapshotsOfTheEarliestParameterRecords) {
    const struct {
        int32_t type;
        // The stored numbers mean something different for each type. A switch counts in thousands
        // from 0, so 1000 is position 2. A list stores the position itself. A fader stores 127
        // times the position here, so 63627 is position 501.
        std::vector<int32_t> stored, positions;
    } cases[] = {{ModuleType::kSwitch, {0, 1000, 2000}, {1, 2, 3}},
                 {ModuleType::kList, {3, 1, 2}, {3, 1, 2}},
                 {ModuleType::kFader, {127, 63627, 127000}, {1, 501, 1000}}};
    constexpr int32_t kResolution = 1000;
    TSModul* instrument = AddInstrument();
    for (int32_t snap = 0; snap < 3; ++snap) instrument->mpInstr->mCurrentBank->mUsed[snap] = 1;
    const auto bytesOf = [](const std::vector<int32_t>& words) {
        return std::string(reinterpret_cast<const char*>(words.data()), words.size() * sizeof(int32_t));
    };
    for (const auto& c : cases) {
        TSModul* control = Add(c.type, instrument);
        // Positions up to 3 need three entries in a list and, below, three wired inputs on a
        // switch.
        if (c.type == ModuleType::kList) static_cast<ListCtrlData*>(control->mpCtrlData)->SetEntryCount(3);
        for (int32_t i = 0; i < 3 && c.type == ModuleType::kSwitch; ++i) {
            // Inputs are appended only when the switch has no input of this index yet.
            if (i == control->mNumInPorts) AppendInput(control);
            doc.Wire(Constant(1, instrument), 0, control, i);
        }
        // Only the length of this record is used: it tells how many bytes of the file the handmade
        // record has to replace. It must therefore be as long as the one OldFile writes for the
        // same parameter.
        MemoryFile present;
        present.Create(MemoryFile::kReadWrite, 1024, 1);
        // The instrument is in writing mode just for this one record and is set back to idle
        // before the whole file is written.
        instrument->mpInstr->mStreamMode = TInstr::kWriting;
        control->mpParamX->Write(present);
        instrument->mpInstr->mStreamMode = TInstr::kIdle;
        for (const int32_t version : {5, 6}) {
            SCOPED_TRACE(control->mName.Text() + std::to_string(version));
            std::string record = bytesOf({version, -1, 0, 0, 0, 0, 0});  // no links
            // Version 5 has a single row of snapshots, a count of 3 and the values. Version 6 puts
            // 1 and 0 in front of that row and another 0 behind it.
            record +=
                version == 6 ? bytesOf({1, 0, 3}) + bytesOf(c.stored) + bytesOf({0}) : bytesOf({3}) + bytesOf(c.stored);
            record += bytesOf({0, 0, 0, 0, 0, kResolution, 0, 0, -1, 0, 0});  // value, range and automation
            std::string file = OldFile(c.type == ModuleType::kList ? 414 : 320).Write(doc.Root());
            // The type word is followed by the parameter record, whose first word is 21 before the
            // exchange and 5 or 6 after it. Searching for both words together avoids a chance hit
            // on the type alone.
            const size_t type = file.find(bytesOf({c.type, 21}));
            ASSERT_NE(type, std::string::npos);
            // Begins one word later so that the type stays in place. The new record may have
            // another length, and the rest of the file moves along.
            file.replace(type + sizeof(int32_t), present.Tell(), record);
            CheckTwice(Open(file), [&](TestDocument& document) {
                const TSrcVar& read = *Find(document, c.type)->mpParamX;
                for (int32_t snap = 0; snap < 3; ++snap)
                    EXPECT_EQ(read.ValueToPosition(read.snapStorage->GetValues(0)[snap]), c.positions[snap]);
            });
        }
        // The next control is then the only one, and Find and the search in the file cannot meet
        // this one.
        doc.Delete(control);
    }
}

TEST_F(OldDocuments, OfTheOtherByteOrderAreTheSame) {
    BuildSound(true);
    // These settings are moved away from what a new module has, so that a flag or index read in
    // the wrong byte order makes a difference.
    Find(doc, ModuleType::kFader)->SetRemoteType(1);
    Find(doc, ModuleType::kSingleDelay)->SetXFadeCurve(2, false);
    Find(doc, ModuleType::kLamp)->SetMute(true);
    doc.Root()->mppChild[0]->mTerminalIndex = 5;
    const auto flagsOf = [](TestDocument& document) {
        return std::tuple(Find(document, ModuleType::kFader)->GetRemoteType(),
                          Find(document, ModuleType::kSingleDelay)->mOptionBits,
                          Find(document, ModuleType::kLamp)->mStateBits & TSModul::kMuted);
    };
    for (const int32_t version : {99, 200, 312, 313, 330, 331, 346, 408, 409, 414, 426}) {
        SCOPED_TRACE(version);
        // The twin is written in the same version and the usual byte order. What a version cannot
        // hold is then missing on both sides, and only the byte order is compared.
        const auto twin = OpenAs(version);
        const std::vector<float> expected = twin->Play(500);
        CheckTwice(OpenAs(version, true), [&](TestDocument& document) {
            EXPECT_EQ(document.Describe(), twin->Describe());
            EXPECT_EQ(flagsOf(document), flagsOf(*twin));
            EXPECT_EQ(document.Root()->mppChild[0]->mTerminalIndex, 5);
            EXPECT_TRUE(document.Play(500) == expected);
        });
    }
}

TEST_F(OldDocuments, KeepTheirPicturesAndTables) {
    constexpr uint32_t kColour = 0xFF123456;
    TSModul* instrument = AddInstrument();
    auto pixels = std::make_unique<ZA::UIA::Picture>();
    pixels->Resize(3, 2);
    std::fill_n(pixels->pixels, 6, kColour);
    UserPictureRef logo;
    logo.Take(GetUserPictures().Add(std::move(pixels), "logo"));
    TSModul* pictures[] = {Add(ModuleType::kPicture, instrument), Add(ModuleType::kPicture, instrument),
                           Add(ModuleType::kPicture, instrument)};  // the last one is blank
    // Two pictures share one image and the third has none, which gives the reader a repeated and
    // an empty reference.
    for (int32_t i = 0; i < 2; ++i) pictures[i]->mpBitmapParams->SetPictureId(logo.GetId());
    TSModul* table = Add(ModuleType::kEventTable, instrument);
    (new TRealArray(&doc.ensemble))->AttachTo(table);
    table->mpTable->Resize(5, 1);
    table->mpTable->Cell(3, 0) = 0.75f;
    for (const int32_t version : {264, 265, 303, 304, 307, 308, 309, 312, 313, 331, 332, 399, 400}) {
        SCOPED_TRACE(version);
        OldFile file(version);
        // Odd versions are written in the other byte order, so neighbours such as 264 and 265
        // cover both.
        file.isBigEndian = version % 2;
        // Gives the modules the display code and size that these versions store for them.
        for (const TSModul* picture : pictures) file.looks[picture] = {.code = 901, .size = {3, 2}};
        file.looks[table] = {.code = 900, .size = {120, 60}};
        const std::string bytes = file.Write(doc.Root());
        CheckTwice(Open(bytes), [&](TestDocument& document) {
            // Skips the Out at child 0: entries 0 to 2 are the pictures and entry 3 is the table,
            // in the order they were added.
            TSModul** read = document.Root()->mppChild[0]->mppChild + 1;
            const int32_t id = read[0]->mpBitmapParams->GetPictureId();
            ASSERT_NE(id, 0);
            EXPECT_EQ(GetUserPictures().Find(id)->name, "logo");
            EXPECT_EQ(GetUserPictures().Find(id)->picture->GetPixel(2, 1), kColour);
            // The same image used twice must come back under one id and not as two pictures.
            EXPECT_EQ(read[1]->mpBitmapParams->GetPictureId(), id);
            EXPECT_EQ(read[2]->mpBitmapParams->GetPictureId(), 0);
            // The instrument's own panel has no picture, so none of those of its children may end
            // up there.
            const auto* panel = static_cast<SkinableViewData*>(read[0]->mpParent->mpCtrlData->GetViewData(1));
            EXPECT_EQ(panel->GetPictureId(), 0);
            EXPECT_EQ(read[3]->mpTable->data, table->mpTable->data);
        });
        if (version == 264) Damage(bytes, bytes.find("Event Table"));
        if (version == 264 || version == 332) Damage(bytes, bytes.find("skins") - 7);
    }
}

TEST_F(OldDocuments, SamplersFromBeforeMapsKeepEachItsOwnSound) {
    RegisterStandardFileKinds();
    const MessageBoxes boxes;
    MediaPatch patch(ModuleType::kSampler);
    // This document does not come from the fixture, so it needs the same setting as doc has there.
    patch.doc.ensemble.mLegacyModeOff = 0;
    TSModul* sum = patch.doc.Add(ModuleType::kAdd);
    patch.doc.Wire(sum, 0, patch.out, 0);
    TSModul *pitch = patch.Constant(48), *gate = patch.doc.Add(ModuleType::kGate);
    const double hertz[] = {441, 1000, 3000};
    for (int32_t i = 0; i < 3; ++i) {
        // The first round uses the sampler that the patch was made with. Later rounds replace
        // patch.module, because the wiring by input name goes to that module.
        if (i) patch.module = patch.doc.Add(ModuleType::kSampler);
        TAudioFileMapEntry* zone = patch.AddSample(MediaPatch::Tone(hertz[i], 6000));
        // All three are played at pitch 48. The third has its root at 60, an octave higher, so its
        // tone sounds at half the frequency.
        zone->rootKey = i < 2 ? 48 : 60;
        patch.Wire(pitch, "P");
        for (const char* input : {"Trig", "A"}) patch.Wire(gate, input);
        if (i == sum->mNumInPorts) AppendInput(sum);
        patch.doc.Wire(patch.module, 0, sum, i);
        // The first two samplers have their sound stored in the document, while the third refers
        // to a file. This covers both ways to get a sample back.
        if (i < 2) patch.module->mOptionBits |= TSModul::kStoreSamples;
        if (i < 2) continue;
        ZA::GP::FileName own(folder.Path("own.wav"));
        own.SetKindFromExtension();
        zone->sample->SetFileName(own);
        // The file carries the same base note as the zone, so the pitch is the same whichever of
        // the two the reader takes.
        TAudioFile::Save(zone->sample->fileName, *zone->sample->buffer, {.baseNote = 60});
    }
    for (const int32_t version : {139, 160}) {
        SCOPED_TRACE(version);
        OldFile file(version);
        file.isBigEndian = version % 2;
        const std::string bytes = file.Write(patch.doc.Root());
        CheckTwice(Open(bytes), [&](TestDocument& document) {
            constexpr int32_t kNoteOn = 1;
            document.Play(64);
            // The note only opens the gate. The pitch comes from the constant 48, so the 60 here
            // does not transpose anything.
            document.ensemble.DispatchMidiIn(0, kNoteOn, 0, 60, 127, kGuiContext);
            const std::vector<float> sound = document.Play(4000);
            // 441 and 1000 are heard as recorded, and 3000 has become 1500. Each tone has to be
            // there with its full strength, so no sampler may have taken over the sound of
            // another.
            for (const double heard : {441, 1000, 1500})
                EXPECT_NEAR(MediaPatch::Strength(sound, heard), 0.5, 0.05) << heard;
        });
        // An empty text shows that no message came up while reading, for instance about a sample
        // that was not found.
        EXPECT_EQ(boxes.LastText(), "");
        if (version == 160) Damage(bytes, bytes.find("Sampler"));
    }
}

TEST_F(OldDocuments, FieldsAndDisplaysKeepTheirSettings) {
    constexpr uint32_t kColour = 0xFF123456;
    TSModul* instrument = AddInstrument();
    TSModul* field = Add(ModuleType::kXY, instrument);
    const auto settingsOf = [](TSModul* xy) {
        return static_cast<XYViewData*>(xy->mpCtrlData->GetViewData(1))->mpParams;
    };
    // Changes the settings in place through the view data, and the same lambda later finds them in
    // the documents that were read.
    TXYViewParams& xy = *settingsOf(field);
    xy.SetObjectType(TXYViewParams::kScope);
    xy.SetColour(TCtrlViewParams::kLine, kColour);
    xy.SetXLabel("Cutoff");
    xy.SetFade(40);
    xy.mIncremental = 1;
    for (const int32_t version : {264, 265, 307, 308, 309, 312, 313, 316, 331, 332, 360, 361}) {
        SCOPED_TRACE(version);
        OldFile file(version);
        file.isBigEndian = version % 2;
        file.looks[field] = {.code = 800, .size = {120, 60}};
        const std::string bytes = file.Write(doc.Root());
        CheckTwice(Open(bytes), [&](TestDocument& document) {
            const TXYViewParams& read = *settingsOf(Find(document, ModuleType::kXY));
            EXPECT_EQ(read.mObjectType, TXYViewParams::kScope);
            EXPECT_EQ(read.GetLineColour(), kColour);
            // The label is kept from version 265 on; a file of 264 gives the usual "X".
            EXPECT_EQ(read.mXLabel.Text(), version < 265 ? "X" : "Cutoff");
            // The two settings arrive one version apart: 307 gives 0 and 0, 308 gives 40 and 0,
            // and 309 gives 40 and 1.
            EXPECT_EQ(std::pair(read.mFade, read.mIncremental),
                      std::pair(version < 308 ? 0 : 40, int32_t{version > 308}));
        });
        if (version == 307 || version == 360) Damage(bytes, bytes.find("XY"));
    }

    // Added only now, so the files of the first half do not contain it.
    TSModul* display = Add(ModuleType::kMultiDisplay, instrument);
    auto& objects = *static_cast<MultiDisplayData*>(display->mpCtrlData);
    objects.SetObjectCount(5);
    objects.mCentreAligned = true;
    objects.mIgnoreAlphaIndex = false;
    static_cast<MultiDisplayViewData*>(objects.GetViewData(2))->mBackColour = kColour;
    for (const int32_t version : {315, 400, 413, 414}) {
        SCOPED_TRACE(version);
        const std::string bytes = OldFile(version).Write(doc.Root());
        CheckTwice(Open(bytes), [&](TestDocument& document) {
            auto& read = *static_cast<MultiDisplayData*>(Find(document, ModuleType::kMultiDisplay)->mpCtrlData);
            EXPECT_EQ(std::tuple(read.GetObjectCount(), read.mCentreAligned, read.mIgnoreAlphaIndex),
                      std::tuple(5, true, false));
            // The test does not set this flag. It comes back true from version 400 on, while older
            // files read as false.
            EXPECT_EQ(read.mIgnoreColourIndex, version >= 400);
            EXPECT_EQ(static_cast<MultiDisplayViewData*>(read.GetViewData(2))->mBackColour, kColour);
        });
        if (version == 400) Damage(bytes, bytes.find("Multi Display"));
    }
}

TEST_F(OldDocuments, ModulesFromBeforeTheirSettingsWereStoredCanBeSetAgain) {
    TSModul* instrument = AddInstrument();
    // The name is given to the send, and the receive further down is not wired to it: it has to
    // find the send by itself.
    Add(ModuleType::kSend, instrument, {Constant(0.5f, instrument)})->SetName("Half");
    SendOut(Add(ModuleType::kAdd, instrument, {Add(ModuleType::kReceive, instrument)}));
    for (const int32_t type : {ModuleType::kIteration, ModuleType::kMultiPicture}) Add(type, instrument);
    for (const int32_t version : {317, 331, 332, 335, 336, 349, 350}) {
        SCOPED_TRACE(version);
        CheckTwice(OpenAs(version), [&](TestDocument& document) {
            EXPECT_TRUE(Find(document, ModuleType::kIteration) && Find(document, ModuleType::kMultiPicture));
            TSModul* receive = Find(document, ModuleType::kReceive);
            auto& sends = *static_cast<ReceiveTerminalCtrlData*>(receive->mpCtrlData);
            ASSERT_EQ(sends.CountSends(), 1);
            // Reading fills the list of sends but the test still has to mark the entry as used,
            // choose it and update the modules. Only then does the 0.5 of the constant come
            // through.
            sends.SetEntryUse(0, 1);
            receive->SetControlPosition(1, true, true);
            document.ensemble.UpdateModulesFull();
            EXPECT_NEAR(document.Play(64).back(), 0.5f, 0.001f);
        });
    }
}

TEST_F(OldDocuments, KeepOpenInputsAndEventLoops) {
    TSModul *instrument = AddInstrument(), *selector = Add(ModuleType::kSelector, instrument);
    selector->SetGrowMin(3);
    selector->ApplyGrowMin();
    // Input 2 is skipped. The selector must come back with four inputs, the highest wired index
    // plus one, and not with one for each wire.
    for (const int32_t input : {0, 1, 3}) doc.Wire(Constant(2, instrument), 0, selector, input);
    SendOut(selector);
    for (const int32_t version : {336, 337, 348}) {
        SCOPED_TRACE(version);
        CheckTwice(OpenAs(version), [](TestDocument& document) {
            EXPECT_EQ(Find(document, ModuleType::kSelector)->mNumInPorts, 4);
            // Old documents may contain event loops and keep them, also after they are saved in
            // the present format.
            EXPECT_FALSE(Find(document, ModuleType::kSelector)->mNoEventLoops);
        });
    }
    const auto opened = OpenAs(348);
    // The document is used again after an old file was open in it, so the permission for loops
    // must not carry over to a new one.
    opened->ensemble.Clear();
    BuildDefaultEnsemble(opened->ensemble);
    EXPECT_TRUE(opened->Root()->mNoEventLoops) << "A new document cuts loops.";
}

TEST_F(OldDocuments, SyncPulsesHaveSettingsFromVersion140) {
    TSModul* pulse = Add(ModuleType::kSyncPulse, AddInstrument());
    // Keeps the value a new module has and sets 7 instead. A file of 139 must give the first and a
    // file of 140 the second.
    const int32_t usual = std::exchange(pulse->mSyncA, 7);
    // The opened document is a temporary that lasts to the end of this statement, so the module
    // can be read here but a pointer to it must not be kept.
    EXPECT_EQ(Find(*OpenAs(139), ModuleType::kSyncPulse)->mSyncA, usual);
    EXPECT_EQ(Find(*OpenAs(140), ModuleType::kSyncPulse)->mSyncA, 7);
}

TEST_F(OldDocuments, AreRefusedBeforeTheOpenOneIsTouched) {
    BuildSound(true);
    const std::string sound = OldFile(400).Write(doc.Root());
    folder.Write("sound.ens", sound);
    // One missing byte at the very end is enough for a refusal, so the check has to go through the
    // whole file.
    folder.Write("cut.ens", sound.substr(0, sound.size() - 1));
    // The check gets a path and no document, so it can be made before anything that is open is
    // cleared.
    EXPECT_NO_THROW(CheckEnsembleFile(folder.Path("sound.ens")));
    EXPECT_THROW(CheckEnsembleFile(folder.Path("cut.ens")), std::logic_error);
    EXPECT_EQ(folder.Read("sound.ens"), sound);

    Add(ModuleType::kAudioCoreCell, doc.Root()->mppChild[0]);
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1024, 1);
    WriteEnsemble(doc.ensemble, stream);
    std::string withCell(reinterpret_cast<const char*>(stream.GetBuffer()), stream.Tell());
    --withCell[withCell.find("KEnsemble") + 14];  // the version before today's differs in nothing else
    folder.Write("cell.ens", withCell);
    EXPECT_NO_THROW(CheckEnsembleFile(folder.Path("cell.ens")));
}

TEST_F(OldDocuments, PortsThatAreGoneGetTheirModules) {
    TSModul* instrument = AddInstrument();
    TSModul* signal = Add(ModuleType::kSineCosine, instrument);
    TSModul* quantize = Add(ModuleType::kQuantize, instrument, {signal});
    const int32_t last = quantize->mNumInPorts - 1;
    // The signal goes to the first and the last input. The reader has to keep the count of inputs
    // and may not move a wire to the open one between them.
    doc.Wire(signal, 0, quantize, last);
    TSModul *level = Add(ModuleType::kCounter, nullptr), *other = Add(ModuleType::kCounter, nullptr);
    for (const size_t sources : {0, 1, 2}) {
        OldFile file(300);
        file.oldForms = {quantize, Add(ModuleType::kNoise, instrument)};
        file.masterLevel = {level->mppOutPort[0], other->mppOutPort[0]};
        // Leaves none, one or two sources for the master level. The three cases lead to different
        // modules below.
        file.masterLevel.resize(sources);
        CheckTwice(Open(file.Write(doc.Root())), [&](TestDocument& document) {
            const TSModul* audioOut = Find(document, ModuleType::kAudioOut);
            EXPECT_EQ(SourceOf(audioOut, 0)->mType, ModuleType::kInstrument);
            // The old form of this module had other ports than today's; after reading there must
            // be a single output.
            EXPECT_EQ(Find(document, ModuleType::kNoise)->mNumOutPorts, 1);
            const TSModul* read = Find(document, ModuleType::kQuantize);
            EXPECT_TRUE(SourceOf(read, 0) && read->mNumInPorts == last + 1);
            EXPECT_EQ(SourceOf(read, 1), nullptr);
            const TSModul* master = Find(document, ModuleType::kMaster);
            // Without a level source no master module is made.
            ASSERT_EQ(master != nullptr, sources > 0);
            if (!master) return;
            EXPECT_TRUE(master->mAlwaysActive && !SourceOf(master, 0));
            // One source goes straight to input 1 of the master. Two cannot share an input, so a
            // merge has to stand between them.
            EXPECT_EQ(SourceOf(master, 1)->mType, sources == 1 ? ModuleType::kCounter : ModuleType::kMerge);
        });
    }
}

TEST_F(OldDocuments, VoiceSpreadersAndDecosGoAndTheSoundStays) {
    TSModul* instrument = AddInstrument();
    Add(ModuleType::kDeco, instrument);
    TSModul* spreader = Add(ModuleType::kVoiceSpreader, instrument, {Constant(1, instrument)});
    SendOut(Add(ModuleType::kAdd, instrument, {spreader}));
    const auto check = [](TestDocument& document) {
        EXPECT_FALSE(Find(document, ModuleType::kDeco) || Find(document, ModuleType::kVoiceSpreader));
        // The constant 1 reached the sum through the spreader. It can only be heard if the wire
        // was joined up again when the spreader went.
        EXPECT_GT(document.Play(64).back(), 0.5f);
    };
    CheckTwice(OpenAs(320), check);

    folder.Write("old.ism", OldFile(320).Write(instrument));
    TestDocument other;
    // The file holds just the instrument, so the other document needs an audio output of its own
    // before anything can be heard.
    other.Wire(other.Root()->InsertFromFile(folder.Path("old.ism"), 1), 0, other.Add(ModuleType::kAudioOut), 0);
    check(other);
}

TEST_F(OldDocuments, DisplayCodesBecomePanelRecords) {
    constexpr uint32_t kOnA = OldPanelSettings::kOnA, kOnB = OldPanelSettings::kOnB;
    const struct {
        int32_t type, version;
        OldFile::Looks looks;
        int32_t flagsOfA;
        // A size in the file may be kept, as 61 by 20 is for the fader, or give way to another, as
        // the lamp's 20 by 20 becomes 9 by 9. Where none is given it follows from the code and
        // flags: 91 by 91 for a fader, 43 by 43 for a small one.
        TPoint size;
        bool isOnB = false;
    } cases[] = {
        {ModuleType::kFader, 200, {2}, 0, {91, 91}},
        {ModuleType::kFader, 200, {1, 0, {}, kOnA | OldPanelSettings::kSmall}, 0x10004, {43, 43}},
        {ModuleType::kFader, 312, {31, 0, {61, 20}, kOnA | OldPanelSettings::kNoValue}, 0x10142, {61, 20}},
        {ModuleType::kFader, 189, {20, 0, {}, 0}, 0x10000, {91, 0}},
        {ModuleType::kButton, 260, {4, 0, {32, 16}, kOnA | OldPanelSettings::kSmall}, 0x4, {32, 16}},
        {ModuleType::kSwitch, 260, {200, 0, {}, kOnA | OldPanelSettings::kSmall}, 0x108, {48, 16}},
        {ModuleType::kSwitch, 312, {51, 11}, 0x112, {38, 12}},
        {ModuleType::kLamp, 200, {303, 0, {}, kOnA | OldPanelSettings::kNoLabel}, 0x30188, {9, 9}},
        {ModuleType::kLamp, 312, {350, 10, {20, 20}, kOnB}, 0x40109, {9, 9}, true},
        {ModuleType::kMeter, 249, {400}, 0x20108, {5, 10}},
        {ModuleType::kLevelMeter, 312, {453, 6, {43, 43}}, 0x0004C, {2, 10}},
        {ModuleType::kEnvelopeADSR, 249, {600, 0, {80, 40}}, 0, {80, 40}},
        {ModuleType::kEnvelopeADSR, 192, {}, CtrlViewData::kHidden, {100, 52}},
    };
    TSModul* instrument = AddInstrument();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.looks.code);
        TSModul* module = Add(c.type, instrument);
        OldFile file(c.version);
        if (c.isOnB) file.looks[Add(ModuleType::kMeter, instrument)] = {400};  // panel A is not empty
        file.looks[module] = c.looks;
        CheckTwice(Open(file.Write(doc.Root())), [&](TestDocument& document) {
            TSModul* read = Find(document, c.type);
            const CtrlViewData& record = *read->mpCtrlData->GetViewData(1);
            EXPECT_EQ(record.mFlags, c.flagsOfA);
            EXPECT_EQ((TPoint{record.mCtrlWidth, record.mCtrlHeight}), c.size);
            EXPECT_EQ(read->IsShownOnPanel(2), c.isOnB || read->IsShownOnPanel(1));  // an empty panel mirrors the other
            EXPECT_TRUE(read->mpParent->IsShownOnPanel(1));
        });
        while (instrument->mNumChildren) doc.Delete(instrument->mppChild[0]);
    }
}

TEST_F(OldDocuments, ControlsWithoutPlacesDontLieOnEachOther) {
    TSModul* instrument = AddInstrument();
    TSModul* macro = Add(ModuleType::kMacro, instrument);
    OldFile file(300);
    file.looks[macro] = {.code = 100};
    for (TSModul* structure : {macro, macro, instrument}) Add(ModuleType::kFader, structure);
    CheckTwice(Open(file.Write(doc.Root())), [&](TestDocument& document) {
        const auto leftOf = [](const TSModul* module) { return module->mpCtrlData->GetViewData(1)->mRect.left; };
        const TSModul* frame = Find(document, ModuleType::kMacro);
        // The second fader must begin more than 48 to the right of the first.
        EXPECT_GT(leftOf(frame->mppChild[1]), leftOf(frame->mppChild[0]) + 48);
        // The children of the instrument are the Out, the macro and the fader. Places inside the
        // macro count from its frame, so the frame's own left edge has to be added to that of its
        // second fader.
        EXPECT_GT(leftOf(frame->mpParent->mppChild[2]), leftOf(frame) + leftOf(frame->mppChild[1]) + 48);
    });
}

TEST_F(OldDocuments, CommentsBecomeHiddenTexts) {
    Add(ModuleType::kComment, AddInstrument())->SetInfo("Tuned by ear");
    CheckTwice(OpenAs(300), [&](TestDocument& document) {
        const TSModul* text = Find(document, ModuleType::kText);
        EXPECT_EQ(text->mInfo.Text(), "Tuned by ear");
        // The text must stay off both panels, because a comment could not be seen there.
        EXPECT_FALSE(text->IsShownOnPanel(1) || text->IsShownOnPanel(2));
    });
}

TEST_F(OldDocuments, DisplaysHandTheirLinksToAnICSend) {
    const struct {
        int32_t type, version;
        // The name Meter gives a plain "IC Send", and other names get "IC" added. An empty sender
        // means that the link is gone, as for a display without a wire. In version 410 the meter
        // keeps the link itself.
        const char *name, *sender;
        bool isWired = true;
    } cases[] = {{ModuleType::kMeter, 409, "Meter", "IC Send"},        {ModuleType::kLamp, 409, "Busy", "BusyIC"},
                 {ModuleType::kMeter, 409, "Meter", "", false},        {ModuleType::kMeter, 410, "Meter", "Meter"},
                 {ModuleType::kMultiPicture, 419, "Pic", "PicIC"},     {ModuleType::kMultiText, 419, "Words", ""},
                 {ModuleType::kControllerOut, 409, "Wheel", "WheelIC"}};
    TSModul* instrument = AddInstrument();
    TSModul* fader = Add(ModuleType::kFader, instrument);
    TSModul* value = Constant(0.75f, instrument);
    SendOut(Add(ModuleType::kAdd, instrument, {fader}));
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name + std::to_string(c.version));
        TSModul* display = Add(c.type, instrument, {c.isWired ? value : nullptr});
        display->SetName(c.name);
        display->mAlwaysActive = true;
        Link(display, fader);
        CheckTwice(OpenAs(c.version), [&](TestDocument& document) {
            EXPECT_EQ(Links(Find(document, ModuleType::kFader), false), c.sender);
            const TSModul* send = Find(document, ModuleType::kICSend);
            // The cases in which the display keeps or loses its link have no send and end here.
            if (!send) return;
            EXPECT_FALSE(send->IsShownOnPanel(1));
            if (c.type == ModuleType::kMultiPicture) return;  // it has no picture, and so no range
            // The output is driven by the fader alone, so the 0.75 can only have come over the
            // link from the send.
            EXPECT_NEAR(document.Play(2000).back(), 0.75f, 0.01f);
        });
        // Leaves the fader without this link, so the next case starts with a single sender again.
        doc.Delete(display);
    }
}

TEST_F(OldDocuments, ControllersHandTheirLinksToAnICReceive) {
    TSModul* instrument = AddInstrument();
    TSModul* controller = Add(ModuleType::kController, instrument);
    TSModul* fader = Add(ModuleType::kFader, instrument);
    SendOut(Add(ModuleType::kAdd, instrument, {controller}));
    EXPECT_EQ(Find(*OpenAs(409), ModuleType::kICReceive), nullptr) << "without links it needs none";
    Link(fader, controller);
    // The range runs backwards from 1 to 0, and the receive has to take it over that way round.
    controller->SetRangeMin(1);  // where an IC Receive's range ends
    controller->SetRangeMax(0);
    controller->mpParamX->value = fader->mpParamX->value = 0.5f;
    for (const bool listensToMidi : {true, false}) {
        instrument->mpInstr->mMidiInActive = listensToMidi;
        CheckTwice(OpenAs(409), [&](TestDocument& document) {
            // An instrument that listens to MIDI still needs the controller beside the new
            // receive. Otherwise the receive takes its place entirely.
            EXPECT_EQ(Find(document, ModuleType::kController) != nullptr, listensToMidi);
            EXPECT_EQ(Links(Find(document, ModuleType::kFader), true), "IC Receive");
            EXPECT_NEAR(document.Play(64).back(), 0.5f, 0.01f);
            Find(document, ModuleType::kFader)->SetControlPosition(0, true, true);
            EXPECT_EQ(Find(document, ModuleType::kICReceive)->GetRangeMin(), 1);
            // The fader at 0 gives the start of the receive's range, which is 1 because the range
            // is reversed.
            EXPECT_NEAR(document.Play(64).back(), 1, 0.01f);
        });
    }
    while (instrument->mNumChildren < kMaxChildren) Constant(0, instrument);
    EXPECT_EQ(Links(Find(*OpenAs(409), ModuleType::kFader), true), "Controller") << "a full structure stays as it is";
}

struct OldSwitch : OldDocuments {
    // Hears inputs 0 and 2, or 1 and 3.
    OldSwitch() {
        TSModul* instrument = AddInstrument();
        TSModul* old = Add(ModuleType::kSwitch2x2, instrument,
                           {Constant(0.01f, instrument), Constant(0.02f, instrument), Constant(0.1f, instrument),
                            Constant(0.2f, instrument)});
        old->SetName("Pair");
        // Chooses the second pair of inputs, 1 and 3, so the sum to hear is 0.02 + 0.2 = 0.22.
        old->mpParamX->value = 0.5f;
        TSModul* sum = Add(ModuleType::kAdd, instrument, {old});
        doc.Wire(old, 1, sum, 1);
        SendOut(sum);
    }
    static void Check(TestDocument& document) {
        // The old module is replaced by a macro of the same name, and the switch that the user
        // sees lies directly in it.
        ASSERT_EQ(Find(document, ModuleType::kSwitch2x2), nullptr);
        TSModul* shown = Find(document, ModuleType::kSwitch);
        EXPECT_EQ(shown->mpParent->mName.Text(), "Pair");
        EXPECT_NEAR(document.Play(64).back(), 0.22f, 1e-5);
        // The new switch counts the other way: position 1 is the second pair with 0.22, and
        // position 2 the first with 0.01 + 0.1 = 0.11. Position 1 comes last and leaves the
        // document as it was found.
        for (const auto& [position, sum] : {std::pair{2, 0.11f}, {1, 0.22f}}) {
            shown->SetControlPosition(position, true, true);
            document.ensemble.UpdateModulesFull();
            EXPECT_NEAR(document.Play(64).back(), sum, 1e-5);
        }
    }
};

TEST_F(OldSwitch, BecomesAMacroWithTwoSwitches) {
    for (const int32_t version : {259, 316, 317, 426}) CheckTwice(OpenAs(version), Check);

    ISnapArray& snapshots = *Find(doc, ModuleType::kSwitch2x2)->mpParamX->snapStorage;
    TInstr& instrument = *doc.Root()->mppChild[0]->mpInstr;
    const int32_t bank = instrument.CreateSnapBank();
    instrument.mBanks[bank]->mUsed[7] = 1;
    // The control needs an array for the new bank before a value can be put into it.
    snapshots.CreateArray(bank);
    snapshots.GetValues(bank)[7] = 1;
    const auto opened = OpenAs(400);
    // The opened document is held in a variable because this pointer leads into it.
    const float* kept = Find(*opened, ModuleType::kSwitch)->mpParamX->snapStorage->GetValues(bank);
    EXPECT_TRUE(kept && kept[7] == 1) << "the snapshots of a bank that is not selected";
}

TEST_F(OldSwitch, InsertedFromAFileIsOneStepOfTheHistory) {
    TSModul* instrument = doc.Root()->mppChild[0];
    // Adds a link that has to be handed to a send, so the insertion brings a second conversion
    // besides that of the switch.
    Link(Add(ModuleType::kLamp, instrument, {Constant(1, instrument)}), Add(ModuleType::kFader, instrument));
    folder.Write("old.ism", OldFile(400).Write(instrument));
    TestDocument other;
    TSModul* audioOut = other.Add(ModuleType::kAudioOut);
    const std::string before = other.Describe();
    TSModul* inserted = other.Root()->InsertFromFile(folder.Path("old.ism"), 1);
    ASSERT_NE(inserted, nullptr);
    const std::string after = other.Describe();
    // A single undo must take back the insertion together with everything the conversions added,
    // and a single redo must restore it all.
    other.Undo();
    EXPECT_EQ(other.Describe(), before);
    other.Redo();
    EXPECT_EQ(other.Describe(), after);
    EXPECT_EQ(Links(Find(other, ModuleType::kFader), false), "IC Send");
    // The pointer from before the undo is used again, so the history has to bring back the same
    // module and not a copy.
    other.Wire(inserted, 0, audioOut, 0);
    other.ensemble.UpdateModulesFull();
    Check(other);
}

TEST_F(OldDocuments, PlacesOfInstrumentsBecomePanelSets) {
    TSModul *shown = AddInstrument(), *hidden = Add(ModuleType::kInstrument, nullptr);
    hidden->SetPanelVisible(1, false);
    const auto write = [&](int32_t version) {
        OldFile file(version);
        // The first place of each list is the instrument's own and becomes no panel set. The other
        // two are a free position and a cell in a grid.
        const OldFile::PanelsetPlace own = {}, free = {{40, 80}, {}, false, 2}, inGrid = {{}, {1, 3}, true, 1};
        file.panelsets[shown] = file.panelsets[hidden] = {{own, free, inGrid}, {own, free, free}};
        return file.Write(doc.Root());
    };
    CheckTwice(Open(write(346)), [&](TestDocument& document) {
        std::string sets;
        for (const Panelset* set : document.ensemble.mPanelsetStore->CollectPanelsets()) {
            const PanelsetEntry* entry = set->FindEntry(document.Root()->mppChild[0]);
            ASSERT_NE(entry, nullptr);
            sets += set->name + " " + std::to_string(entry->x) + "," + std::to_string(entry->y) + " " +
                    std::to_string(entry->panelWord) + (set->automaticLayout ? " grid|" : "|");
            // The root's children are the shown instrument, its audio output and the hidden
            // instrument. The last is in no set, because it was not visible when the file was
            // written.
            EXPECT_TRUE(set->FindEntry(document.Root()) && !set->FindEntry(document.Root()->mppChild[2]));
        }
        // The first list of places gives the K4 sets and the second the K4Plug sets, numbered from
        // 1. A place in the grid keeps its cell 1,3 as the position and turns automatic layout on.
        EXPECT_EQ(sets, "K4-1 40,80 2|K4-2 1,3 1 grid|K4Plug-1 40,80 2|K4Plug-2 40,80 2|");
    });
    EXPECT_TRUE(Open(write(345))->ensemble.mPanelsetStore->CollectPanelsets().empty());
}

}  // namespace
