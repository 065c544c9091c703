#pragma once

#include <cstdint>
#include <memory>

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
    bool clip = false;  // positions outside the table read its edge; else they count round it

    bool InterpolatesX() const { return interpolType & kAlongX; }
    bool InterpolatesY() const { return interpolType & kAlongY; }

    void CopyFrom(const TArrayModParams& other);

    // While a module's table is exchanged its kernel is switched off. It also is without a table.
    void SetSuspended(bool on);
    bool IsSuspended() const;

    // "Table Undo" takes back the last edit of the cells, or gives back the table that the module had before.
    bool HasUndo() const { return GetUndoCopy(); }
    bool IsNext(bool redo) const;  // in the document's Undo or Redo, since nothing was edited later
    bool Undo();
    void KeepForUndo();        // the present table, before another one takes its place
    void ForgetReplacement();  // the cells have been edited since
    void ReleaseTable();

    // The part of the module's record that belongs to its table.
    void Write(TInOut& out) const;
    void Read(TInOut& in);

private:
    const TRealArray* GetUndoCopy() const;
    TRealArray* ReadImage(TInOut& in, const TStr& path, const StreamedFile& known);
    void Attach(TRealArray* table);

    TSModul* mOwner;
    int32_t mReserved = 0;  // stored and read back
    bool mSuspended = false;
    std::unique_ptr<TRealArray> mReplaced;
};
