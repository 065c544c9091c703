#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "gp/FileName.h"
#include "model/Forward.h"
#include "model/parameters/TParamUnitsParams.h"
#include "platform/Files.h"

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";  // programs put it before a text's first number

// How a table's cells are shown and edited.
struct TableSettings {
    enum DisplayFormat : int32_t { kNumeric, kMidiNote, kPercent };

    float minValue = 0, maxValue = 1;  // of the display, of quantisation and of colours
    float stepSize = 0;                // 0: no quantisation
    float defaultValue = 0;            // of new cells; shown as empty
    TParamUnitsParams unitsX, unitsY;
    int32_t displayFormat = kNumeric;

    bool operator==(const TableSettings&) const = default;
};

// What an edit has replaced: the settings, and the cells from the first to the last that differ, or all of them where
// the size does.
struct TableState : TableSettings {
    int32_t sizeX, sizeY;
    size_t first = 0;
    std::vector<float> cells;
};

// A table of floats with one or two dimensions, behind Audio Table and Event Table modules. Modules that show the same
// file share one, also with the steps of the history that may have to give it back.
//
// Kernels and event handlers read the cells without a check: they are only replaced while no block is computed.
// All other calls belong to the GUI thread.
class TRealArray : public TableSettings, public std::enable_shared_from_this<TRealArray> {
public:
    // One cell of 0. The ensemble lists all its tables and destroys those left.
    explicit TRealArray(TEnsemble* ensemble);
    ~TRealArray();
    TRealArray(const TRealArray&) = delete;
    TRealArray& operator=(const TRealArray&) = delete;

    static constexpr int64_t kMaxCells = 1 << 28;

    int32_t sizeX = 1, sizeY = 1;
    std::vector<float> data;  // row by row
    ZA::GP::FileName fileName;
    bool changed = false;          // since the views drew it
    bool unsaved = false;          // since it was loaded or saved
    bool writtenToStream = false;  // into the document that is being saved
    bool isStored = false;         // a module wants the cells there
    std::vector<TSModul*> clients;
    TEnsemble* const ensemble;

    float& Cell(int32_t x, int32_t y) { return data[x + size_t(y) * sizeX]; }
    float Cell(int32_t x, int32_t y) const { return data[x + size_t(y) * sizeX]; }

    // ---- Modules that use the table
    std::shared_ptr<TRealArray> Share();                              // a new table belongs to who does that first
    void AttachTo(TSModul* module, const char* step = "Load Table");  // in place of the one that it has
    void NotifyClients();                                             // sizes, scales and values are others
    void RefreshClientViews();

    // ---- Reading
    // Interpolation as in TArrayModParams. Positions outside read the edge (clip), or count round the table.
    float ReadValue(float x, float y, int32_t interpolation, bool clip) const;
    // Into the nearest cell before the position.
    void WriteValue(float x, float y, float value, bool clip);
    // Where a position lies in the table, for displays.
    float MapIndexX(float position, const TArrayModParams& params) const;
    float MapIndexY(float position, const TArrayModParams& params) const;
    float Quantize(float value) const;
    // 513 colours from the least to the greatest value, then the one of empty cells.
    int32_t ColourIndex(int32_t x, int32_t y, const int32_t* palette) const;
    float GetRange() const { return maxValue - minValue; }
    float UnitsToCellsX(float value) const { return unitsX.FromDisplay(value, false); }
    float UnitsToCellsY(float value) const { return unitsY.FromDisplay(value, false); }

    // ---- Size. False when there is no memory (the user is told) or no such size: nothing changes then.
    bool Resize(int32_t x, int32_t y);      // every cell gets the default value
    bool ResizeKeep(int32_t x, int32_t y);  // cells stay where they are

    // ---- Editing. A region is w cells from column x0 on in h rows from row y0 on. False when it doesn't lie in the
    // table, and nothing changes then; those marked * cut a region that starts inside.
    TRealArray* CopyRegion(int32_t x0, int32_t w, int32_t y0, int32_t h) const;          // the caller deletes it
    bool Paste(const TRealArray& source, int32_t x0, int32_t w, int32_t y0, int32_t h);  // * 0: up to the end
    bool Rotate(int32_t x0, int32_t w, int32_t dx, int32_t y0, int32_t h, int32_t dy);
    bool AddValue(float value, int32_t x0, int32_t w, int32_t y0, int32_t h);
    bool ScaleRamp(float first, float last, int32_t x0, int32_t w, int32_t y0, int32_t h);
    bool Fill(float value, int32_t x0, int32_t w, int32_t y0, int32_t h);
    bool Crop(int32_t x0, int32_t w, int32_t y0, int32_t h);  // *
    bool DeleteRows(int32_t y0, int32_t n);                   // *
    bool InsertRows(int32_t y0, int32_t n);
    bool ReverseX(int32_t x0, int32_t w, int32_t y0, int32_t h);  // *
    bool ReverseY(int32_t x0, int32_t w, int32_t y0, int32_t h);  // *
    // Columns and the row count round the table.
    void DrawLine(int32_t x0, float startValue, int32_t x1, float endValue, int32_t row, bool quantize);

    // Who edits cells or settings keeps a TableStep meanwhile. Undo and Redo exchange what has changed.
    void Exchange(TableState& state);

    // ---- Files: tables, sound files (a cell per frame), texts with numbers
    // The table of a file becomes the module's, shared when the ensemble has it already. A file that has changed is
    // read again, and all its modules follow, unless they have drawn in it: their table gets another name. A module
    // that has drawn in the table itself loads it anew. Null when it can't be loaded: the user is told.
    static TRealArray* LoadForModule(const ZA::GP::FileName& name, TSModul* module);
    static TRealArray* OpenForModule(TSModul* module);  // asks for the file; null when cancelled
    bool Reload(TSModul* module);
    bool LoadIntoRegion(const ZA::GP::FileName& name, int32_t x0, int32_t w, int32_t y0, int32_t h);
    bool OpenIntoRegion(int32_t x0, int32_t w, int32_t y0, int32_t h);  // asks for the file
    bool AppendRows(const ZA::GP::FileName& name);
    // Throws std::logic_error when it can't be written. The table takes the name.
    void SaveToFile(const ZA::GP::FileName& name);
    void SetFileName(const TStr& path);
    bool HasItsFile() const;  // and no other whose name differs only in its letters' case

    // Cells that come in by a document or by undo: the ensemble's own table of that name if it holds the same, else
    // these, under a name that is free.
    static TRealArray* Enter(std::unique_ptr<TRealArray> table);

    // The table as files and documents hold it. Reading throws std::logic_error for what is no table.
    void WriteStream(TInOut& out);
    void ReadStream(TInOut& in);      // not into a table that plays: read into a new one, and take that over
    void TakeOver(TRealArray& read);  // its settings, name and cells; it is left without

    // Only tables that a module uses; null without a path.
    static TRealArray* FindByPath(const TStr& path, const TEnsemble& ensemble);
    static void ClearWrittenFlags(const TEnsemble& ensemble);
    void TakeFreeName();

private:
    struct Region {
        int32_t x0, w, y0, h;
    };
    bool IsInside(const Region& region) const;
    bool Cut(Region& region) const;
    std::vector<float> Replace(std::vector<float> cells, int32_t x, int32_t y);  // the old ones come back
    std::vector<float> CopyCells(int32_t x0, int32_t w, int32_t y0, int32_t h) const;
    void CopySettings(const TRealArray& other);
    void Follow(TRealArray& read);

    static std::unique_ptr<TRealArray> ReadFile(const ZA::GP::FileName& name, TEnsemble* ensemble,
                                                TSModul* module = nullptr);
    bool LoadFile(const ZA::GP::FileName& name, TSModul* module);
    bool LoadTable(const ZA::GP::FileName& name);
    bool LoadText(const ZA::GP::FileName& name);
    bool LoadAudio(const ZA::GP::FileName& name, const TSModul* module);

    platform::FileInfo mFile;  // as it was when the cells were read or saved
};
