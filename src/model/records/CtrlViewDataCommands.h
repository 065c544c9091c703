#pragma once

#include <functional>
#include <memory>

#include "model/instruments/BaseCommand.h"
#include "model/records/CtrlViewData.h"
#include "tools/TPoint.h"

// Commands name their panels by a mask: A is 1, B is 2.
inline constexpr int32_t kBothPanels = 0x7FFFFFFF;

CtrlViewData& GetPanelRecord(const TSModul& module, int32_t panel);

// Changes a value of a control's records. Getter and setter are members of the Record, or take it first.
class CtrlViewDataCmd : public BaseCommand {
public:
    template <class Record = CtrlViewData, class Getter, class Setter, class T>
    static CtrlViewDataCmd* Make(std::string name, TSModul* module, int32_t mask, Getter get, Setter set, T value) {
        return new CtrlViewDataCmd(
            std::move(name), module, mask, value,
            [get](CtrlViewData& record) -> int64_t { return std::invoke(get, static_cast<Record&>(record)); },
            [set](CtrlViewData& record, int64_t x) {
                std::invoke(set, static_cast<Record&>(record), static_cast<T>(x));
            });
    }
    void Do() override;
    void Undo() override;

private:
    CtrlViewDataCmd(std::string name, TSModul* module, int32_t mask, int64_t value,
                    std::function<int64_t(CtrlViewData&)> get, std::function<void(CtrlViewData&, int64_t)> set);

    TSModul* mpModule;
    int32_t mMask;
    int64_t mNew, mOld[2] = {};
    std::function<int64_t(CtrlViewData&)> mGet;
    std::function<void(CtrlViewData&, int64_t)> mSet;
};

// Changes a control's size in any way; Undo brings both sides back.
class CtrlViewDataResizeCmd : public BaseCommand {
public:
    CtrlViewDataResizeCmd(std::string name, TSModul* module, int32_t mask, std::function<void(CtrlViewData&)> resize);
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    int32_t mMask;
    TPoint mOldSizes[2];
    std::function<void(CtrlViewData&)> mResize;
};

class CtrlViewDataCtrlSizeCmd : public CtrlViewDataResizeCmd {
public:
    CtrlViewDataCtrlSizeCmd(TSModul* module, int32_t mask, int32_t size, bool isWidth);
};

class CtrlViewDataDefaultSizeCmd : public CtrlViewDataResizeCmd {
public:
    CtrlViewDataDefaultSizeCmd(TSModul* module, int32_t mask, int32_t sizeStyle);
};

// Shows or hides a module's control. The others keep their places on the screen, while the panel's origin follows the
// corner of what shows.
class CtrlViewDataVisibleCmd : public BaseCommand {
public:
    CtrlViewDataVisibleCmd(TSModul* module, int32_t mask, bool visible, std::string name = "Set Control Visibility");
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    int32_t mMask = 0;  // the panels on which it changes
    bool mVisible;
};

// Gives a control on one panel the looks that it has on the other. Nested in the copy of a whole panel, whose views are
// gone meanwhile, it gets the place too.
class CtrlDataCopyCmd : public BaseCommand {
public:
    CtrlDataCopyCmd(TSModul* module, int32_t sourcePanel, int32_t targetPanel, bool nested);
    ~CtrlDataCopyCmd() override;
    void Prepare() override;
    void Do() override;
    void Undo() override;
    void Discard() override;

private:
    void CopyInto(CtrlViewData& source);

    TSModul* mpModule;
    int32_t mSourcePanel, mTargetPanel;
    bool mNested;
    std::unique_ptr<ICtrlData> mpBefore;  // the target as it was
};

// The same for all controls of an instrument or a macro, as one step.
void CopyPanelLayout(TSModul& holder, int32_t sourcePanel, int32_t targetPanel);

// Whether panel sets show an instrument.
class InstrViewDataVisInPanelsetCmd : public BaseCommand {
public:
    InstrViewDataVisInPanelsetCmd(TSModul* module, bool available);
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    bool mAvailable, mWasAvailable = true;
};
