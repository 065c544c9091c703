#include <gtest/gtest.h>

#include <atomic>
#include <random>
#include <thread>

#include "engine/AudioEngine.h"
#include "support/sound/TestDocument.h"

// Runs the engine on a thread of its own, block after block, as a sound card would.
class AudioThread {
public:
    explicit AudioThread(TestDocument& doc) : mDoc(doc) {
        doc.host.hasAudioThread = true;
        mThread = std::thread([this] { Run(); });
    }
    ~AudioThread() {
        mStop = true;
        mThread.join();
        mDoc.host.hasAudioThread = false;
    }
    int64_t Blocks() const { return mBlocks; }

private:
    void Run() {
        float left[64], right[64];
        float* outputs[] = {left, right};
        while (!mStop) {
            std::unique_lock block(mDoc.host.blockLock);
            if (mDoc.host.suspended == 0) mDoc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, 64);
            block.unlock();
            ++mBlocks;
            std::this_thread::yield();
        }
    }

    TestDocument& mDoc;
    std::atomic<bool> mStop{false};
    std::atomic<int64_t> mBlocks{0};
    std::thread mThread;
};

TEST(EngineThreads, ModulesAndWiresComeAndGoWhileItPlays) {
    TestDocument doc;
    TSModul* out = doc.Add("Audio Out");
    std::vector<TSModul*> sounds;
    std::mt19937 random(7);
    const auto pick = [&](size_t n) { return std::uniform_int_distribution<size_t>(0, n - 1)(random); };
    doc.ensemble.UpdateModulesFull();
    AudioThread audio(doc);

    for (int edit = 0; edit < 300; ++edit) {
        switch (sounds.size() < 3 ? 0 : pick(4)) {
            case 0: {
                const char* const names[] = {"Sawtooth", "+", "T", "X", "Mixer"};
                sounds.push_back(doc.Add(names[pick(5)]));
                break;
            }
            case 1: {
                TSModul* to = pick(3) ? sounds[pick(sounds.size())] : out;
                doc.Wire(sounds[pick(sounds.size())], 0, to, static_cast<int32_t>(pick(std::min(to->mNumInPorts, 2))));
                break;
            }
            case 2: doc.Undo(); break;
            case 3: doc.Redo(); break;
        }
        // Undo may have taken modules away.
        std::erase_if(sounds, [&](TSModul* module) { return doc.Root()->IndexOfChild(module) < 0; });
    }
    EXPECT_GT(audio.Blocks(), 100);
}
