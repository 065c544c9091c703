/*
 * Undoable insertion and removal of one pointer in a PointerArray. The two are each other's
 * reverse, so both commands share the same two steps and only swap them between Do and Undo. The
 * index alone names the place, so the array must be as the command left it when an undo or redo
 * runs. The pointer itself passes back and forth between mItem and the array.
 */
#pragma once

#include <string>

#include "model/graph/PointerArray.h"
#include "model/instruments/BaseCommand.h"
#include "model/instruments/CommandManager.h"

namespace DETAIL {

template <class T>
class OrderedArrayBaseCommand : public BaseCommand {
public:
    OrderedArrayBaseCommand(PointerArray<T>* array, T* item, int32_t index, std::string name)
        : BaseCommand(std::move(name)), mArray(array), mItem(item), mIndex(index) {}

protected:
    // mItem is null from here on: the pointer is in the array, and RemoveAt brings it back.
    void InsertAt() {
        mArray->InsertAt(mItem, mIndex);
        mItem = nullptr;
    }
    void RemoveAt() { mItem = mArray->RemoveAt(mIndex); }

    PointerArray<T>* mArray;
    T* mItem;  // held while it is not in the array
    int32_t mIndex;
};

template <class T>
class InsertCommand : public OrderedArrayBaseCommand<T> {
public:
    using OrderedArrayBaseCommand<T>::OrderedArrayBaseCommand;
    void Do() override { this->InsertAt(); }
    void Undo() override { this->RemoveAt(); }
};

template <class T>
class RemoveCommand : public InsertCommand<T> {
public:
    using InsertCommand<T>::InsertCommand;
    void Do() override { this->RemoveAt(); }
    void Undo() override { this->InsertAt(); }
};

}  // namespace DETAIL

template <class T>
void ExecuteInsertCommand(PointerArray<T>* array, T* item, int32_t index, std::string name, CommandManager* manager) {
    RunCommand(std::make_unique<DETAIL::InsertCommand<T>>(array, item, index, std::move(name)), manager);
}

template <class T>
void ExecuteRemoveCommand(PointerArray<T>* array, int32_t index, std::string name, CommandManager* manager) {
    // The command starts without an item: its Do takes out what stands at the index and keeps it
    // for Undo.
    RunCommand(std::make_unique<DETAIL::RemoveCommand<T>>(array, nullptr, index, std::move(name)), manager);
}

inline void ExecuteInsertModuleCommand(PointerArray<TSModul>* array, TSModul* item, int32_t index, std::string name,
                                       CommandManager* manager) {
    ExecuteInsertCommand(array, item, index, std::move(name), manager);
}
inline void ExecuteRemoveModuleCommand(PointerArray<TSModul>* array, int32_t index, std::string name,
                                       CommandManager* manager) {
    ExecuteRemoveCommand(array, index, std::move(name), manager);
}
