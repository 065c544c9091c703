/*
 * Compiles cells one at a time, on a thread of its own where possible. Submit adds a job to the
 * waiting list, CompileNext takes the oldest, compiles it and adds the outcome to the finished
 * list, and TakeResults hands that list over. One lock guards the lists and flags. The worker and
 * those who wait for it to be idle share one condition variable, so everyone is notified. A cell
 * has at most one job that counts, since Submit cancels the earlier ones.
 */
#include "core/compiler/CompileQueue.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <utility>

#include "core/compiler/Compiler.h"
#include "gp/Thread.h"

namespace ZA::SEC {

class CompileQueue::Worker : public GP::Thread {
public:
    struct Job {
        int32_t cell;
        std::shared_ptr<const FlatList> list;
        std::string name;
        CodeTargetConfig target;
    };

    void Run() override {
        std::unique_lock lock(mLock);
        for (;;) {
            mChanged.wait(lock, [&] { return mQuit || !mWaiting.empty(); });
            if (mQuit) return;
            CompileNext(lock);
        }
    }

    void CompileNext(std::unique_lock<std::mutex>& lock) {
        Job job = std::move(mWaiting.front());
        mWaiting.pop_front();
        mRunning = job.cell;
        mCancel.raised = false;
        // The lock is open during the compile, so that others can submit, cancel and ask for
        // progress meanwhile.
        lock.unlock();
        Compiled compiled = Compile(*job.list, job.name, job.target, {}, mCancel);
        lock.lock();
        // Cancel holds the same lock, so it has either raised the flag by now or will find the
        // result in the finished list.
        if (!mCancel.raised)
            mFinished.push_back({job.cell, std::move(job.list), std::move(compiled.code), std::move(compiled.error)});
        mRunning.reset();
        mChanged.notify_all();
    }

    // A cancelled job no longer counts, even while it is still running.
    size_t Unfinished() const { return mWaiting.size() + (mRunning && !mCancel.raised); }

    std::mutex mLock;
    std::condition_variable mChanged;
    std::deque<Job> mWaiting;
    std::optional<int32_t> mRunning;  // its cell
    CancelFlag mCancel;
    std::vector<CompileResult> mFinished;
    size_t mTaken = 0;  // since the last rest
    bool mQuit = false;
};

CompileQueue::CompileQueue() : mpWorker(std::make_unique<Worker>()) {}

CompileQueue::~CompileQueue() {
    if (mpWorker->IsStarted()) {
        {
            const std::lock_guard lock(mpWorker->mLock);
            // Run looks at mQuit before it takes another job, so waiting jobs are dropped. The
            // lock must be open again before Join, because the worker needs it to finish.
            mpWorker->mQuit = mpWorker->mCancel.raised = true;
        }
        mpWorker->mChanged.notify_all();
        mpWorker->Join();
        mpWorker->CloseHandle();
    }
    // Results that nobody took go with the worker, before the last call of FreeReleasedCode.
    mpWorker.reset();
    FreeReleasedCode();
}

void CompileQueue::Submit(int32_t cell, std::shared_ptr<const FlatList> list, std::string name,
                          const CodeTargetConfig& target) {
    Cancel(cell);
    const bool hasThread = mpWorker->IsStarted() || mpWorker->Start();
    std::unique_lock lock(mpWorker->mLock);
    // Progress starts anew once everything has been compiled and taken.
    if (mpWorker->Unfinished() == 0 && mpWorker->mFinished.empty()) mpWorker->mTaken = 0;
    mpWorker->mWaiting.push_back({cell, std::move(list), std::move(name), target});
    // Without a thread the job is compiled right here, and Submit returns when it is done.
    if (hasThread)
        mpWorker->mChanged.notify_all();
    else
        mpWorker->CompileNext(lock);
}

void CompileQueue::Cancel(int32_t cell) {
    const std::lock_guard lock(mpWorker->mLock);
    const auto isOfCell = [&](const auto& job) { return job.cell == cell; };
    std::erase_if(mpWorker->mWaiting, isOfCell);
    std::erase_if(mpWorker->mFinished, isOfCell);
    if (mpWorker->mRunning == cell) mpWorker->mCancel.raised = true;
}

std::vector<CompileResult> CompileQueue::TakeResults() {
    FreeReleasedCode();
    const std::lock_guard lock(mpWorker->mLock);
    std::vector<CompileResult> results = std::exchange(mpWorker->mFinished, {});
    mpWorker->mTaken += results.size();
    // Only the last result with code gets updateEngine: for code, code and an error, that is the
    // second.
    const auto last =
        std::find_if(results.rbegin(), results.rend(), [](const CompileResult& r) { return r.code != nullptr; });
    if (last != results.rend()) last->updateEngine = true;
    return results;
}

bool CompileQueue::GetProgress(float& progress) const {
    const std::lock_guard lock(mpWorker->mLock);
    // With 1 result taken, 1 finished and 1 job running, progress is 2 / 3. At 1 the answer stays
    // true until the finished results are taken.
    const size_t finished = mpWorker->mTaken + mpWorker->mFinished.size(), unfinished = mpWorker->Unfinished();
    progress = unfinished > 0 ? float(finished) / float(finished + unfinished) : 1;
    return unfinished > 0 || !mpWorker->mFinished.empty();
}

void CompileQueue::WaitUntilIdle() {
    std::unique_lock lock(mpWorker->mLock);
    mpWorker->mChanged.wait(lock, [&] { return mpWorker->Unfinished() == 0; });
}

// Also returns when the time is up, without telling the caller which it was.
void CompileQueue::WaitUntilIdle(std::chrono::milliseconds atMost) {
    std::unique_lock lock(mpWorker->mLock);
    mpWorker->mChanged.wait_for(lock, atMost, [&] { return mpWorker->Unfinished() == 0; });
}

}  // namespace ZA::SEC
