#pragma once

#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "model/Forward.h"

class MovedModules;

// One edit of the document that can be undone. The command manager owns it.
class BaseCommand {
public:
    enum UpdateFlags : uint32_t {
        kUpdateProperties = 1,
        kUpdateModules = 2,
        kUpdateSnapshotWindow = 4,
        kUpdateInstrumentLists = 8,
        kUpdateSnapshotModules = 16,
        kUpdateSnapValueModules = 32,
        kUpdateMapEditor = 64,
        kUpdateWires = 128,  // the ensemble knows which, and compiles no more than it must
    };
    enum GroupMark : int32_t { kAlone, kInside, kGroupBegin, kGroupEnd };

    explicit BaseCommand(std::string name = "undefined Command", uint32_t updateFlags = kUpdateProperties)
        : mUpdateFlags(updateFlags), mName(std::move(name)) {}
    virtual ~BaseCommand() = default;
    BaseCommand(const BaseCommand&) = delete;
    BaseCommand& operator=(const BaseCommand&) = delete;

    virtual void Do() = 0;  // also redoes
    virtual void Undo() = 0;
    virtual void Prepare() {}  // once, before the first Do
    virtual void Discard() {}  // once, when it leaves the history: deletes what only the command still holds
    virtual int64_t GetSize() const { return 0; }  // of cells and samples that it keeps, in bytes
    std::string GetDoErrorText() const { return "Could not do : " + mName; }
    const std::string& GetName() const { return mName; }
    void SetName(const std::string& name) { mName = name; }

    int32_t mNumber = 0;  // of all that were ever recorded
    int32_t mRecordLevel = 0;
    int32_t mGroupMark = kAlone;
    uint32_t mUpdateFlags;
    std::shared_ptr<const MovedModules> mMoved;        // by the whole step, in its first command
    std::vector<std::unique_ptr<BaseCommand>> mParts;  // what running it has set off
    bool mSavedMark = false;                           // the ensemble was saved right after this command
    bool mIsStored = true;                             // else files don't hold what it sets, so saved stays saved

protected:
    std::string mName;
};

class BaseException : public std::exception {};
class BadDoCmdException : public BaseException {};
class BadInitCmdException : public BaseException {};
