#pragma once
#include <atomic>

#include "core/model/Structure.h"
#include "core/model/UndoBuffer.h"

namespace ZA::SEC {
struct CellState;
struct CompileResult;
}  // namespace ZA::SEC

namespace ZA::SDI {
class RuntimeValueRecord;
}

namespace ZA::SD {

class Studio;

// All that is inside one core cell.
class Instrument : public PropertyOwner {
public:
    enum Effect { kLayoutOnly, kMaySound };

    Instrument(Studio& studio, bool isAudio);
    ~Instrument() override;

    Instrument& GetInstrument() override { return *this; }
    bool IsLive() const override { return mIsSetUp; }
    const char* GetDisplayName() const override { return "Core Cell"; }
    PropertyMask GetPropertyMask() const override { return MaskOf(kNameProperty, kInfoProperty); }

    // Until then it is being made or read: nothing is recorded or compiled.
    void CompleteSetup() { mIsSetUp = true; }

    // Every edit goes this way: `swap` makes the change, takes it back when it is called again, and so on.
    template <class Function>
    void Perform(const PropertyOwner& where, Effect effect, Function swap);

    // The lock counts. Its last release asks for a compile, unless the cell would sound as it does.
    void LockCompile();
    void UnlockCompile();
    void NotePortChange() { mIsCompiled = false; }
    void TakeResult(SEC::CompileResult& result);

    // The memory that Debug Mode shows. Null when the cell doesn't run, and before the memory is freed.
    void SetRuntimeState(SEC::CellState* state);
    void ForgetRuntimeState(SEC::CellState* state) { mpRuntimeState.compare_exchange_strong(state, nullptr); }
    void SetValueRecord(const SDI::RuntimeValueRecord* record);
    const SDI::RuntimeValueRecord* GetValueRecord() const { return mpValueRecord; }
    std::string GetValueText(const End& output) const;

    Studio& mStudio;
    const bool mIsAudio;
    const int32_t mSerial;
    Structure mRoot;
    UndoBuffer mUndoBuffer;

protected:
    void PublishChange(PropertyId changed) override;

private:
    void Record(Effect effect, std::unique_ptr<Change> change);

    bool mIsSetUp = false;
    int32_t mCompileLocks = 0;
    std::shared_ptr<const SEC::FlatList> mpList;  // of the last request
    bool mIsCompiled = false;                     // its result has come, and no port has changed since
    std::vector<SEC::LoopMark> mLoopMarks;
    std::atomic<SEC::CellState*> mpRuntimeState = nullptr;
    const SDI::RuntimeValueRecord* mpValueRecord = nullptr;
};

class CompileLock {
public:
    explicit CompileLock(Instrument& instrument) : mInstrument(instrument) { instrument.LockCompile(); }
    ~CompileLock() { mInstrument.UnlockCompile(); }
    CompileLock(const CompileLock&) = delete;
    CompileLock& operator=(const CompileLock&) = delete;

private:
    Instrument& mInstrument;
};

template <class Function>
void Instrument::Perform(const PropertyOwner& where, Effect effect, Function swap) {
    struct Recorded : Change {
        explicit Recorded(Function&& function) : mSwap(std::move(function)) {}
        void Swap() override { mSwap(); }
        Function mSwap;
    };
    if (where.IsLive())
        Record(effect, std::make_unique<Recorded>(std::move(swap)));
    else
        swap();
}

}  // namespace ZA::SD
