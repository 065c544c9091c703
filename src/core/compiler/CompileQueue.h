#pragma once
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "core/compiler/CompiledCodeBlock.h"

namespace ZA::SEC {

struct CompileResult {
    int32_t cell = 0;
    std::shared_ptr<const FlatList> list;  // as it was submitted
    CodeHolder code;                       // null: it failed
    std::string error;                     // for the user
    bool updateEngine = false;             // the last success of a delivery
};

// Compiles cells one after the other on a thread of its own, which starts with the first job. All members belong to the
// GUI thread. A cell is any number that its owner chooses; it has one job at most.
class CompileQueue {
public:
    CompileQueue();
    ~CompileQueue();

    void Submit(int32_t cell, std::shared_ptr<const FlatList> list, std::string name, const CodeTargetConfig& target);
    void Cancel(int32_t cell);  // waiting, running or finished: no result will come. Waits for nobody.
    std::vector<CompileResult> TakeResults();

    // Whether there are jobs whose results have not been taken, and how many of all since the last rest are finished.
    bool GetProgress(float& progress) const;
    void WaitUntilIdle();  // until every job has its result
    void WaitUntilIdle(std::chrono::milliseconds atMost);

private:
    class Worker;
    std::unique_ptr<Worker> mpWorker;
};

}  // namespace ZA::SEC
