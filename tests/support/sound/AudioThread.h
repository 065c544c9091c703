#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>

#include "engine/AudioEngine.h"
#include "support/sound/TestDocument.h"

// Runs the engine on a thread of its own, block after block, as a sound card would. What MIDI would bring can be sent
// before each block, as the audio thread and under the document's lock.
class AudioThread {
public:
    explicit AudioThread(TestDocument& doc, std::function<void()> beforeBlock = {})
        : mDoc(doc), mBeforeBlock(std::move(beforeBlock)) {
        doc.host.hasAudioThread = true;
        mThread = std::thread([this] { Run(); });
    }
    ~AudioThread() {
        mStop = true;
        mThread.join();
        mDoc.host.hasAudioThread = false;
    }
    int64_t Blocks() const { return mBlocks; }
    int64_t SilentBlocks() const { return mSilentBlocks; }  // on the first channel, also those of a pause
    void AwaitBlocks(int64_t count) const {
        for (const int64_t until = mBlocks + count; mBlocks < until;) std::this_thread::yield();
    }

private:
    void Run() {
        while (!mStop) {
            float left[64] = {}, right[64] = {};
            float* outputs[] = {left, right};
            std::unique_lock block(mDoc.host.blockLock);
            if (mDoc.host.suspended == 0) {
                if (mBeforeBlock) {
                    const std::lock_guard guard(mDoc.ensemble.mLock);
                    mBeforeBlock();
                }
                mDoc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, 64);
            }
            block.unlock();
            mSilentBlocks += std::all_of(left, left + 64, [](float x) { return x == 0; });
            ++mBlocks;
            std::this_thread::yield();
        }
    }

    TestDocument& mDoc;
    std::function<void()> mBeforeBlock;
    std::atomic<bool> mStop{false};
    std::atomic<int64_t> mBlocks{0}, mSilentBlocks{0};
    std::thread mThread;
};
