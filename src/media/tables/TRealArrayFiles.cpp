/*
 * Moves tables between memory and files: the binary ztf form, plain text numbers and sounds.
 * LoadFile picks the reader by file kind. ReadFile, Reload, LoadIntoRegion and AppendRows read
 * into a separate table first, so a failed read leaves the live one as it was. LoadForModule
 * decides whether a module shares a table of the ensemble, renews it or gets a new one, while
 * TakeFreeName and Enter settle clashes over a path. Follow, LoadIntoRegion and AppendRows open a
 * TableStep before their first change, so that the edit becomes a step of the history.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "media/files/MediaErrors.h"
#include "media/files/SharedFiles.h"
#include "media/files/TAudioFile.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"

namespace {

constexpr int32_t kFormatVersion = 1;
constexpr std::string_view kUnknownTableFormat = "Unknown table file format!";

bool IsSound(const ZA::GP::FileKind* kind) {
    return kind == GetStandardFileKind(ZA::GP::kWavKind) || kind == GetStandardFileKind(ZA::GP::kAiffKind);
}

}  // namespace

// ---- The stored form: byte order, 0, version, sizes, range, step, default, display, three zeros, units, cells

void TRealArray::WriteStream(TInOut& out) {
    // The order flag comes first because the reader needs it before it can interpret the other
    // numbers.
    out.WriteInt32(out.GetByteOrder() == 1)
        .WriteInt32(0)
        .WriteInt32(kFormatVersion)
        .WriteInt32(sizeX)
        .WriteInt32(sizeY);
    out.WriteFloat(minValue).WriteFloat(maxValue).WriteFloat(stepSize).WriteFloat(defaultValue);
    out.WriteInt32(displayFormat).WriteInt32(0).WriteInt32(0).WriteInt32(0);
    unitsX.Write(out);
    unitsY.Write(out);
    out.WriteFloatArray(data.data(), static_cast<int64_t>(data.size()));
}

void TRealArray::ReadStream(TInOut& in) {
    const int32_t orderBefore = in.GetByteOrder();
    int32_t order, reserved, version, x, y;
    in.ReadInt32(order);
    // A flag written in the other byte order arrives swapped: 1 reads as 16777216, and swapping
    // gives 1 again. Zero looks the same in both orders.
    if (order != 0 && order != 1) order = static_cast<int32_t>(__builtin_bswap32(order));
    in.SetByteOrder(order);
    in.ReadInt32(reserved).ReadInt32(version);
    if (version != kFormatVersion) ThrowError(kUnknownTableFormat.data());
    in.ReadInt32(x).ReadInt32(y).ReadFloat(minValue).ReadFloat(maxValue).ReadFloat(stepSize).ReadFloat(defaultValue);
    in.ReadInt32(displayFormat).ReadInt32(reserved).ReadInt32(reserved).ReadInt32(reserved);
    displayFormat = std::clamp<int32_t>(displayFormat, kNumeric, kPercent);
    unitsX.Read(in);
    unitsY.Read(in);
    // The product is taken in 64 bits, so large sizes can't wrap before they are checked. The
    // cells must also fit in the rest of the stream at 4 bytes each: 1000 by 2 needs 8000 bytes.
    const int64_t cells = int64_t{x} * y;
    if (x < 1 || y < 1 || cells > kMaxCells || cells * 4 > in.GetStorage()->GetRemaining()) ThrowCorruptFile(in);
    if (Resize(x, y)) {
        in.ReadFloatArray(data.data(), cells);
    } else {
        ShowTextMessageOk("Unable to allocate the requested amount of memory for the table!");
        // Skips the cells, so that whatever follows the table in the stream is still read from its
        // right place.
        in.GetStorage()->Seek(cells * 4, ZA::GP::IStorage::kFromHere);
    }
    in.SetByteOrder(orderBefore);
}

void TRealArray::SaveToFile(const ZA::GP::FileName& name) {
    TSaveFile file(name);
    WriteStream(file);
    file.Commit();
    // Looked up before fileName changes, since afterwards this table itself could answer to the
    // path.
    TRealArray* const former = FindByPath(name.GetPath(), *ensemble);
    changed = unsaved = false;
    if (!(fileName == name)) ensemble->MarkChanged();
    fileName = name;
    if (former && former != this) former->TakeFreeName();
    // Those of the history have lost their file.
    for (TRealArray* other : ensemble->tables) other->unsaved |= other != this && other->fileName == name;
    // Noted after the commit, so that it describes the file just written; LoadForModule compares
    // against it.
    mFile = platform::GetFileInfo(name.GetPath());
    RefreshClientViews();
}

bool TRealArray::HasItsFile() const {
    const platform::FileInfo file = platform::GetFileInfo(fileName.GetPath());
    return file.exists && (file == mFile || fileName.AsOnDisk() == fileName);
}

// ---- Files of each kind

bool TRealArray::LoadFile(const ZA::GP::FileName& name, TSModul* module) {
    const ZA::GP::FileKind* kind = name.GetKind();
    try {
        if (IsSound(kind)) return LoadAudio(name, module);
        if (kind == FindFileKindByExtension("ztf")) return LoadTable(name);
        if (kind == FindFileKindByExtension("txt")) return LoadText(name);
    } catch (const std::exception& error) {
        DebugTrace("%s\n", error.what());
        // This compares the text, not the address. Other errors only go to the trace here;
        // ReadFile and Reload then say that the file can't be opened.
        if (error.what() == kUnknownTableFormat) ShowTextMessageOk(error.what());
        return false;
    }
    ShowResourceString(MessageId::kUnknownFormat);
    return false;
}

bool TRealArray::LoadTable(const ZA::GP::FileName& name) {
    TFile file;
    file.OpenRead(name);
    ReadStream(file);
    return true;
}

// Numbers separated by blanks, up to the first text that is none.
bool TRealArray::LoadText(const ZA::GP::FileName& name) {
    TFile file;
    file.OpenRead(name);
    std::string text(file.GetSize(), '\0');
    text.resize(file.RawRead(text.data(), static_cast<int64_t>(text.size())));

    std::vector<float> numbers;
    const char *at = text.data(), *end = at + text.size();
    if (text.starts_with(kByteOrderMark)) at += kByteOrderMark.size();
    for (;;) {
        at = std::find_if(at, end, [](char c) { return !std::isspace(static_cast<unsigned char>(c)); });
        // from_chars takes a minus but no plus, so a plus is stepped over here.
        if (at != end && *at == '+') ++at;
        float number;
        const auto [rest, error] = std::from_chars(at, end, number);
        // Other text, a value too large for a float, and the inf or nan that from_chars accepts
        // all end the list: 1 2.5 x 3 gives 1 and 2.5.
        if (error != std::errc() || !std::isfinite(number)) break;
        numbers.push_back(number);
        at = rest;
    }
    // A text without numbers counts as loaded and leaves the cells as they were.
    if (numbers.empty()) return true;
    if (static_cast<int64_t>(numbers.size()) > kMaxCells) return false;
    const auto [least, greatest] = std::minmax_element(numbers.begin(), numbers.end());
    // Range and default come from the cells and must be read before the move below: 3 -1 2 gives a
    // range of -1 to 3 and a default of -1, in a table 3 wide and 1 high.
    minValue = defaultValue = *least;
    maxValue = *greatest;
    const auto count = static_cast<int32_t>(numbers.size());
    Replace(std::move(numbers), count, 1);
    return true;
}

bool TRealArray::LoadAudio(const ZA::GP::FileName& name, const TSModul* module) {
    const auto file = TAudioFile::OpenForRead(name);
    if (file->frameCount > kMaxCells) return false;
    TAudioBuf samples(true, false, 32, 1, file->sampleRate, file->frameCount, 0);
    file->LoadInto(samples);
    const auto* first = reinterpret_cast<const float*>(samples.SampleAddress(0, 0));
    Replace(std::vector<float>(first, first + samples.length), samples.length, 1);

    unitsX.SetUnitLength(static_cast<float>(samples.sampleRate));
    minValue = -1;
    maxValue = 1;
    defaultValue = stepSize = 0;
    displayFormat = kNumeric;
    // A module that already has a table keeps that table's units for the sound; otherwise they
    // become milliseconds at tempo 120.
    if (module && module->mpTable) {
        const TParamUnitsParams before = module->mpTable->unitsX;
        unitsX.SetTicksPerBeat(before.GetTicksPerBeat());
        unitsX.SetUnitKind(before.GetUnitKind());
        unitsX.SetTempo(before.GetTempo());
    } else {
        unitsX.SetUnitKind(TParamUnitsParams::kMilliseconds);
        unitsX.SetTempo(120);
    }
    return true;
}

// ---- Loading for modules and regions

static bool AskForFile(DocumentHost& app, ZA::GP::FileName& name) {
    if (!app.RunOpenFileDialog("Open Table File", name, app.GetTableFileFilter())) return false;
    app.RememberLastFolder(name, DocumentHost::kTableFolder);
    return true;
}

TRealArray* TRealArray::OpenForModule(TSModul* module) {
    DocumentHost& app = *module->mpEnsemble->mApp;
    ZA::GP::FileName name(app.GetLastFolder(DocumentHost::kTableFolder));
    return AskForFile(app, name) ? LoadForModule(name, module) : nullptr;
}

bool TRealArray::OpenIntoRegion(int32_t x0, int32_t w, int32_t y0, int32_t h) {
    ZA::GP::FileName name = fileName;
    return AskForFile(*ensemble->mApp, name) && LoadIntoRegion(name, x0, w, y0, h);
}

std::unique_ptr<TRealArray> TRealArray::ReadFile(const ZA::GP::FileName& name, TEnsemble* ensemble, TSModul* module) {
    auto loaded = std::make_unique<TRealArray>(ensemble);
    // Noted before reading: if the file is rewritten meanwhile, the next comparison in
    // LoadForModule can find it different and read it again.
    loaded->mFile = platform::GetFileInfo(name.GetPath());
    if (!loaded->LoadFile(name, module)) {
        ensemble->Tell(TMessageText(MessageId::kCannotOpen).SetArg(1, name.GetShownPath()).Resolve());
        return nullptr;
    }
    loaded->fileName = name;
    loaded->changed = loaded->unsaved = false;
    return loaded;
}

// A table of that path is reused while its file is unchanged or gone. If the file has changed,
// equal cells only renew the file info; a table without edits takes over the new content for all
// its clients; one with edits moves to a free name and leaves the path to the new table. Asking
// for the module's own edited table goes back to the file.
TRealArray* TRealArray::LoadForModule(const ZA::GP::FileName& name, TSModul* module) {
    const platform::FileInfo file = platform::GetFileInfo(name.GetPath());
    TRealArray* table = FindByPath(name.GetPath(), *module->mpEnsemble);
    const bool isDrawn = table && (table->unsaved || table->changed);
    if (isDrawn && table == module->mpTable) return table->Reload(module) ? table : nullptr;
    if (!table || (file.exists && file != table->mFile)) {
        std::unique_ptr<TRealArray> loaded = ReadFile(name, module->mpEnsemble, module);
        if (!loaded) return nullptr;
        if (table && table->data == loaded->data) {
            table->mFile = file;
            table->changed = table->unsaved = false;
        } else if (table && !isDrawn) {
            const bool isDone = RunGroup(*table->ensemble->mCommandManager, "Load Table", [&] {
                table->Follow(*loaded);
                table->AttachTo(module);
            });
            return isDone ? table : nullptr;
        } else {
            if (table) table->TakeFreeName();
            table = loaded.release();
        }
    }
    table->AttachTo(module);
    return table;
}

// Another table has the name now. The old one's file is gone or holds other cells.
void TRealArray::TakeFreeName() {
    fileName = FindFreeName(fileName, [this](const ZA::GP::FileName& free) {
        // A table can have a name without a file, so both the ensemble and the disk are asked.
        return !FindByPath(free.GetPath(), *ensemble) && !free.Exists();
    });
    unsaved = true;
    for (TSModul* client : clients) client->mpArrayParams->backupData = true;
    RefreshClientViews();
}

// If the ensemble has the path with the same width and cells, that table is returned and the given
// one is destroyed; with other cells the next name is tried. The table's own name is accepted even
// if a file exists there, another name only if none does. Each try sets shared anew, so it ends as
// null when the accepted name is free.
TRealArray* TRealArray::Enter(std::unique_ptr<TRealArray> table) {
    if (table->fileName.GetPath().empty()) return table.release();
    const ZA::GP::FileName own = table->fileName;
    TRealArray* shared = nullptr;
    table->fileName = FindFreeName(own, [&](const ZA::GP::FileName& free) {
        shared = FindByPath(free.GetPath(), *table->ensemble);
        return shared ? shared->sizeX == table->sizeX && shared->data == table->data : free == own || !free.Exists();
    });
    return shared ? shared : table.release();
}

void TRealArray::TakeOver(TRealArray& read) {
    // Settings and cells change under one lock, so whoever takes the same lock never sees new
    // settings with old cells. The other table gives up its cells.
    const EnsembleLock lock(*ensemble, kGuiContext);
    CopySettings(read);
    Replace(std::move(read.data), read.sizeX, read.sizeY);
    mFile = read.mFile;
    changed = false;
    unsaved = read.unsaved;
}

bool TRealArray::Reload(TSModul* module) {
    if (fileName.GetPath().empty()) {
        ShowTextMessageOk("Can't reload an unnamed file!");
        return false;
    }
    TRealArray loaded(ensemble);  // this one plays on, and stays as it is when the file can't be read
    // Copied first, so that settings the file doesn't give survive: a text file sets only range
    // and default.
    loaded.CopySettings(*this);
    if (!loaded.LoadFile(fileName, module)) {
        TMessageText(MessageId::kCannotOpen).SetArg(1, fileName.GetShownPath()).ShowOk();
        return false;
    }
    loaded.mFile = platform::GetFileInfo(fileName.GetPath());
    Follow(loaded);
    return true;
}

void TRealArray::Follow(TRealArray& read) {
    // Must come first: it keeps the old state and registers the difference when this method ends.
    const TableStep step(*this, "Load Table");
    TakeOver(read);
    NotifyClients();
    for (TSModul* client : clients) client->RefreshPanelViews(kRefreshContent);
}

bool TRealArray::LoadIntoRegion(const ZA::GP::FileName& name, int32_t x0, int32_t w, int32_t y0, int32_t h) {
    const std::unique_ptr<TRealArray> loaded = ReadFile(name, ensemble);
    if (!loaded) return false;
    const TableStep step(*this, "Load Table");
    if (!IsSound(name.GetKind())) {
        Paste(*loaded, x0, w, y0, h);
        return true;
    }
    // Sounds run on from row to row.
    const std::vector<float>& samples = loaded->data;
    size_t next = 0;
    // Samples that fall outside the table are used up but not stored: with x0 = -1 and w = 4,
    // sample 0 is dropped, sample 1 lands in column 0, and sample 4 is dropped at the start of the
    // next row. When the samples run out, the remaining cells keep their values.
    for (int32_t y = y0; y < y0 + h; ++y) {
        for (int32_t x = x0; x < x0 + w && next < samples.size(); ++x, ++next) {
            if (x >= 0 && x < sizeX && y >= 0 && y < sizeY) Cell(x, y) = samples[next];
        }
    }
    return changed = true;
}

bool TRealArray::AppendRows(const ZA::GP::FileName& name) {
    const std::unique_ptr<TRealArray> loaded = ReadFile(name, ensemble);
    if (!loaded) return false;
    const TableStep step(*this, "Load Table");
    // The new rows start below the old ones: 8 by 2 with 10 by 3 appended becomes 10 by 5, pasted
    // at row 2. If the resize fails, nothing is pasted.
    const int32_t oldRows = sizeY;
    return ResizeKeep(std::max(sizeX, loaded->sizeX), oldRows + loaded->sizeY) && Paste(*loaded, 0, 0, oldRows, 0);
}
