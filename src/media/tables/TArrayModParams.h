#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "media/files/SharedFiles.h"
#include "model/Forward.h"

// How an Audio Table or Event Table module reads its table, and whether the document holds the table's cells.
class TArrayModParams {
public:
    explicit TArrayModParams(TSModul* owner);
    ~TArrayModParams();

    enum InterpolType : int32_t { kNoInterpolation, kAlongX, kAlongY, kAlongBoth };

    bool backupData = true;  // the cells are saved with the module, not only the file's name
    int32_t interpolType = kNoInterpolation;
    bool clip = false;             // positions outside the table read its edge; else they count round it
    float scaleX = 1, scaleY = 1;  // cells per unit of the positions that the module hears
    std::string missingFile;       // in place of a table that couldn't be read: documents go on naming it

    bool InterpolatesX() const { return interpolType & kAlongX; }
    bool InterpolatesY() const { return interpolType & kAlongY; }

    void CopyFrom(const TArrayModParams& other);

    // While a module's table is exchanged its kernel is switched off. It also is without a table.
    void SetSuspended(bool on);
    bool IsSuspended() const;

    // Null: none. The one that the module had comes back.
    std::shared_ptr<TRealArray> SetTable(std::shared_ptr<TRealArray> table);
    void ReleaseTable();

    // "Table Undo" takes back the document's last step if that was an edit of this table, or gives it back.
    bool HasUndo() const { return IsLastStep(false) || IsLastStep(true); }
    void Undo();

    // The part of the module's record that belongs to its table.
    void Write(TInOut& out) const;
    void Read(TInOut& in);

private:
    bool IsLastStep(bool undone) const;
    TRealArray* ReadImage(TInOut& in, const TStr& path, const StreamedFile& known);

    TSModul* mOwner;
    int32_t mReserved = 0;  // stored and read back
    bool mSuspended = false;
    std::shared_ptr<TRealArray> mTable;  // the module's; steps of the history may have it too
};
