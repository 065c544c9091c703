#pragma once

#include "model/records/ICtrlData.h"

// The two records of one kind of control, for panels A and B.
template <class T>
class CtrlData : public ICtrlData {
public:
    explicit CtrlData(TSModul* module) : ICtrlData(module) {
        mRecords[0].SetOwner(module, 1);
        mRecords[1].SetOwner(module, 2);
    }
    T* GetViewData(int32_t panel) override { return &mRecords[panel == 2]; }
    const T* GetViewData(int32_t panel) const { return &mRecords[panel == 2]; }
    void Read(TInOut& stream, int32_t fileVersion) override { ReadRecords(stream, fileVersion); }
    void Write(TInOut& stream) override { WriteRecords(stream); }

    T mRecords[2];
};
