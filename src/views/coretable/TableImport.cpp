/*
 * Picks an importer by the kind of the file and fills a core table from a sound, a text or a
 * binary table file. The sound and table importers read into a local ArrayValue and assign it to
 * the caller's table last; the text importer lets the reader check its count before the table is
 * resized. Refusals go through RefuseImport, which shows the reason and gives the false to return.
 * Sounds and texts ask for the element type in a small form, after the first checks of the file.
 */
#include "views/coretable/TableImport.h"

#include <algorithm>
#include <array>
#include <span>
#include <stdexcept>

#include "gp/Messages.h"
#include "media/files/AudioFileStream.h"
#include "pvx/controls/SwitchControl.h"
#include "resources/FormIds.h"
#include "tools/TFile.h"
#include "views/FileKinds.h"
#include "views/base/DialogForm.h"
#include "views/coretable/TextTableReader.h"

using ZA::SD::ArrayValue;

namespace {

// It has no Cancel: however it is closed, the choice holds.
class KXTableImportFormatForm : public DialogForm {
public:
    enum ControlId : int32_t { kFloat32 = 1, kFloat64 = 4, kInteger = 5, kIntegerLabel = 10, kOk = 34 };

    KXTableImportFormatForm(ControlId choice, bool integerAllowed)
        : DialogForm(FormId::kCoreTableImport, "Choose Import Format", kOk) {
        // A type that isn't allowed is hidden together with its label as well as disabled, so it
        // can't be picked.
        for (const int32_t id : {kInteger, kIntegerLabel}) {
            GetControl(id)->SetEnabled(integerAllowed);
            GetControl(id)->SetVisible(integerAllowed);
        }
        Choose(choice);
    }

    // Reads mChoice only when Run is back. Whatever is neither kInteger nor kFloat64 means float.
    ZA::SD::SignalType Ask(ZA::UIA::WindowBase* owner) {
        Run(owner);
        if (mChoice == kInteger) return ZA::SD::kIntegerSignal;
        return mChoice == kFloat64 ? ZA::SD::kDoubleSignal : ZA::SD::kFloatSignal;
    }

    bool OnControlEvent(int32_t id, int32_t event, void* /*data*/) override {
        if (event != ZA::PVX::kChanged) return false;
        id == kOk ? Close() : Choose(id);
        return true;
    }

private:
    // Makes the three switches work as radio buttons: choosing kFloat64 turns it on and the other
    // two off. A click on the one already chosen turns it on again.
    void Choose(int32_t choice) {
        mChoice = choice;
        for (const int32_t id : {kFloat32, kFloat64, kInteger})
            GetControlAs<ZA::PVX::SwitchControl>(id)->SetValue(id == choice);
    }

    int32_t mChoice = kFloat32;
};

bool RefuseImport(const char* reason) {
    ShowMessageBox(reason);
    return false;
}

bool ImportTableFromText(const ZA::GP::FileName& name, ArrayValue& table, ZA::UIA::WindowBase* owner) {
    using Form = KXTableImportFormatForm;
    TextTableReader reader;
    try {
        TFile file;
        file.OpenRead(name);
        std::string text(file.GetSize(), '\0');
        // Cuts the text to what was really read, so that no zero bytes remain at its end to be
        // parsed.
        text.resize(file.RawRead(text.data(), std::ssize(text)));
        // Thrown only to reach the catch below: an unreadable file and an unreadable text get the
        // same message.
        if (!reader.Analyse(text)) throw std::invalid_argument("no numbers");
    } catch (const std::exception&) {
        return RefuseImport("Cannot parse data from text file!");
    }
    // Integer is offered, and preselected, only for whole numbers written without a decimal sign:
    // "1 2 3" offers it, "1.0 2 3" doesn't.
    const bool whole = reader.HasWholeNumbers();
    return reader.Import(table, Form(whole ? Form::kInteger : Form::kFloat32, whole).Ask(owner)) ||
           RefuseImport("Error importing data from text file!");
}

// The second channel follows the first.
template <class T>
void ReadChannels(AudioFileStream& sound, void (AudioFileStream::*read)(T*, T*, int32_t), ArrayValue& table) {
    // The second channel ends where the table ends: 1000 stereo frames make 2000 elements, and it
    // starts at 1000. For mono both pointers are the same.
    T* const first = static_cast<T*>(table.GetWritableData());
    (sound.*read)(first, first + table.GetCount() - sound.GetFrameCount(), sound.GetFrameCount());
}

bool ImportTableData(const ZA::GP::FileName& name, ArrayValue& table, ZA::UIA::WindowBase* owner) {
    using Form = KXTableImportFormatForm;
    // Opened only to tell a missing file from one that can't be decoded. The temporary is gone
    // before AudioFileStream takes the name.
    if (!TFile().Open(name, TFile::kRead)) return RefuseImport("File not found!");
    // The message for the catch below. It changes once the stream is open and has frames, so that
    // an exception is reported by its stage.
    const char* failure = "Audio file is corrupted or unsupported format!";
    try {
        AudioFileStream sound(name);
        if (sound.GetFrameCount() < 1) return RefuseImport(failure);
        failure = "Error reading audio file!";
        // Multiplied in 64 bits, as the product may not fit in 32 and has to be compared with the
        // limit first.
        const int64_t count = int64_t{sound.GetFrameCount()} * sound.GetChannelCount();
        if (count > ArrayValue::kMaxCount) return RefuseImport(failure);
        ArrayValue read(static_cast<int32_t>(count), Form(Form::kFloat32, sound.GetBitsPerSample() < 32).Ask(owner));
        if (read.GetElementType() == ZA::SD::kIntegerSignal)
            ReadChannels(sound, &AudioFileStream::ReadInt, read);
        else if (read.GetElementType() == ZA::SD::kDoubleSignal)
            ReadChannels(sound, &AudioFileStream::ReadDouble, read);
        else
            ReadChannels(sound, &AudioFileStream::ReadFloat, read);
        table = read;
        return true;
    } catch (const std::exception&) {
        return RefuseImport(failure);
    }
}

// Only the cells: ranges and units mean nothing to a core table.
bool ImportTableFile(const ZA::GP::FileName& name, ArrayValue& table) {
    enum HeaderWord { kByteOrder, kVersion = 2, kColumns, kRows, kNumWords = 31 };
    constexpr const char* kUnreadable = "Error reading table file!";
    TFile file;
    if (!file.Open(name, TFile::kRead)) return RefuseImport("File not found!");
    // Zeroed, so that a file too short to reach the version word fails the version test.
    std::array<int32_t, kNumWords> header{};
    // Reads words and reverses the bytes of each if header word 0 isn't zero. For the header, that
    // word has only just been read; reversed it still isn't zero, so the cells are treated alike.
    // Reading no words counts as success.
    const auto readWords = [&](std::span<int32_t> words) {
        const auto bytes = static_cast<int64_t>(words.size_bytes());
        const bool isWhole = bytes == 0 || file.RawRead(words.data(), bytes) == bytes;
        if (header[kByteOrder])
            for (int32_t& word : words) word = static_cast<int32_t>(__builtin_bswap32(word));
        return isWhole;
    };
    const bool hasHeader = readWords(header);
    if (header[kVersion] != 1) return RefuseImport("Unknown table file format!");
    const int64_t count = int64_t{header[kColumns]} * header[kRows];
    // Each size is tested by itself, because two negative ones have a positive product: -2 by -3
    // would pass as 6 cells.
    if (!hasHeader || std::min(header[kColumns], header[kRows]) < 0 || count > ArrayValue::kMaxCount)
        return RefuseImport(kUnreadable);
    ArrayValue read(static_cast<int32_t>(count), ZA::SD::kFloatSignal);
    // The float cells are read as 32-bit words, so that their bytes can be reversed before
    // anything uses them as floats.
    if (!readWords({static_cast<int32_t*>(read.GetWritableData()), size_t(count)})) return RefuseImport(kUnreadable);
    table = read;
    return true;
}

}  // namespace

bool ImportTable(const ZA::GP::FileName& name, ArrayValue& table, ZA::UIA::WindowBase* owner) {
    const ZA::GP::FileKind* const kind = name.GetKind();
    if (kind == GetStandardFileKind(ZA::GP::kWavKind) || kind == GetStandardFileKind(ZA::GP::kAiffKind))
        return ImportTableData(name, table, owner);
    if (kind == GetProgramFileKind(kTableKind)) return ImportTableFile(name, table);
    if (kind == GetProgramFileKind(kTextKind)) return ImportTableFromText(name, table, owner);
    return RefuseImport("File format not supported!");
}
