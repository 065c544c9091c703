#pragma once

#include <functional>

#include "model/records/CtrlViewData.h"
#include "tools/TStr.h"

// A module's presence on panels A and B, with what its control shows and edits.
class ICtrlData {
public:
    explicit ICtrlData(TSModul* module) : mpModule(module) {}
    virtual ~ICtrlData() = default;
    ICtrlData(const ICtrlData&) = delete;
    ICtrlData& operator=(const ICtrlData&) = delete;

    virtual CtrlViewData* GetViewData(int32_t panel) = 0;  // 2: panel B, else A
    void ShowInParentPanels();
    void ForEachView(const std::function<void(CtrlView*)>& operation);  // an instrument has one
    virtual void Read(TInOut& stream, int32_t fileVersion) = 0;
    virtual void Write(TInOut& stream) = 0;
    virtual int32_t GetFormatVersion() const { return 7; }
    virtual void OnInputWired(int32_t /*handlerId*/, bool /*wired*/) {}
    virtual void OnVoiceCountChanged(int32_t /*voices*/) {}
    void DestroyViews();

    // What the module's value chooses from: the entries of a List or Multi Text, the active ones of a Receive.
    virtual int32_t GetEntryCount() const { return 0; }
    virtual float GetEntryValue(int32_t /*index*/) const { return 0; }
    virtual TStr GetEntryName(int32_t /*index*/) const { return {}; }

    TSModul* mpModule;
    int32_t mFormatVersion = 0;   // as read
    TPoint mInsertPoint{-1, -1};  // of a panel: where the user clicked last, and the next control lands

protected:
    void ReadRecords(TInOut& stream, int32_t fileVersion);
    void WriteRecords(TInOut& stream);
};

ICtrlData* CreateCtrlData(TSModul* module);  // null for types without a panel presence
