/*
 * Acts as a sound card whose clock, counted in frames, moves on in Play. The program waits in
 * Output::Wait until there is room for a block and writes it, while the test's thread waits in
 * Play until that has happened. Both sides meet in clock, written, played and the state flags
 * under mMutex, and mChanged wakes whoever waits. Opening an output starts the counts anew, and an
 * input offers as many frames as the same clock has passed.
 */
#pragma once
#include <condition_variable>
#include <mutex>
#include <utility>

#include "platform/wave/WaveSystem.h"

// A sound card whose clock the test turns. What is played is kept; the input gives a count: 1, 2, 3 ... on every
// channel.
class TestWaves : public platform::WaveSystem {
public:
    TestWaves() : mpBefore(Set(this)) {}
    ~TestWaves() override { Set(mpBefore); }

    // Plays that many frames and waits until the program has filled the room behind them.
    void Play(int32_t frames) {
        std::unique_lock lock(mMutex);
        clock += frames;
        mChanged.notify_all();
        // With blocks of 256 frames, written starts at 512. Playing 256 leaves 256, so the output
        // becomes ready, and its Write brings written to 768; 768 - 256 is more than 256, which
        // ends this wait. Closing the output ends it too, and after ten seconds it returns without
        // an error.
        mChanged.wait_for(lock, std::chrono::seconds(10), [&] { return !isOpen || written - clock > format.frames; });
    }
    // Plays one block, and hands over what the program has written since the last one was taken.
    std::vector<int16_t> TakeBlock() {
        std::unique_lock lock(mMutex);
        const int32_t frames = format.frames;
        // Play takes the mutex itself, and a std::mutex can't be locked twice by one thread.
        lock.unlock();
        Play(frames);
        lock.lock();
        return std::exchange(played, {});
    }
    void Unplug(bool unplugged = true) {
        const std::lock_guard lock(mMutex);
        isUnplugged = unplugged;
        mChanged.notify_all();
    }

    std::vector<std::string> GetOutputs() override { return {"Card", "Other"}; }
    std::vector<std::string> GetInputs() override { return inputs; }
    // An unplugged card keeps its name in the list but offers no channels.
    platform::WaveAbilities GetOutputAbilities(int32_t) override { return {isUnplugged ? 0 : outputs, rates}; }
    platform::WaveAbilities GetInputAbilities(int32_t) override { return {2, rates}; }

    std::unique_ptr<platform::WaveOutput> OpenOutput(int32_t output, const platform::WaveFormat& wanted,
                                                     std::string& error) override {
        const std::lock_guard lock(mMutex);
        // Set before the check, so the text alone says nothing: failure is the null pointer.
        error = "Unplugged.";
        if (isUnplugged || isTaken || output == takenOutput) return nullptr;
        format = wanted;
        clock = 0;
        // Two blocks count as written though played is empty, so the first Wait lasts until one
        // block has been played.
        written = 2 * format.frames;
        isOpen = true;
        played.clear();
        return std::make_unique<Output>(*this, wanted);
    }
    std::unique_ptr<platform::WaveInput> OpenInput(int32_t, const platform::WaveFormat&, std::string&) override {
        return std::make_unique<Input>(*this);
    }

    int32_t outputs = 2;
    std::vector<std::string> inputs{"Microphone"};
    std::vector<int32_t> rates{44100, 48000};
    platform::WaveFormat format;  // of the output that was opened last
    std::vector<int16_t> played;  // from the first block on
    int64_t clock = 0;
    int64_t written = 0;
    bool isOpen = false;
    bool isUnplugged = false;
    bool isTaken = false;      // by another program: it is there, and can't be opened
    int32_t takenOutput = -1;  // the same for only one of them

private:
    struct Output : platform::WaveOutput {
        Output(TestWaves& card, const platform::WaveFormat& format) : card(card), format(format) {}
        ~Output() override {
            const std::lock_guard lock(card.mMutex);
            // Wakes a Play that waits for a block which won't come any more.
            card.isOpen = false;
            card.mChanged.notify_all();
        }
        State Wait(int32_t milliseconds) override {
            std::unique_lock lock(card.mMutex);
            // Ready when at most one block is still unplayed.
            const auto isReady = [&] { return card.isUnplugged || card.written - card.clock <= card.format.frames; };
            if (!card.mChanged.wait_for(lock, std::chrono::milliseconds(milliseconds), isReady)) return State::kBusy;
            // A lost card comes before a ready one, even when there is room as well.
            return card.isUnplugged ? State::kLost : State::kReady;
        }
        void Write(const int16_t* samples) override {
            const std::lock_guard lock(card.mMutex);
            // Samples are interleaved: 256 frames of two channels are 512 values.
            card.played.insert(card.played.end(), samples, samples + format.frames * format.channels);
            card.written += format.frames;
            card.mChanged.notify_all();
        }
        int64_t GetFramesPlayed() override {
            const std::lock_guard lock(card.mMutex);
            return card.clock;
        }
        TestWaves& card;
        // A copy of its own, since card.format changes when another output is opened.
        const platform::WaveFormat format;
    };
    struct Input : platform::WaveInput {
        explicit Input(TestWaves& card) : card(card) {}
        int32_t GetAvailable() override {
            const std::lock_guard lock(card.mMutex);
            // A new input starts at 0, so frames that the clock passed before it was opened are
            // available too.
            return static_cast<int32_t>(card.clock - read);
        }
        void Read(int16_t* samples, int32_t frames) override {
            for (int32_t i = 0; i < frames; i++) {
                read++;
                // Null skips the frames, but they still count. Frame 3 gives 3 on both channels,
                // and after 32767 the value wraps to -32768.
                if (samples) samples[2 * i] = samples[2 * i + 1] = static_cast<int16_t>(read);
            }
        }
        TestWaves& card;
        int64_t read = 0;
    };

    std::mutex mMutex;
    std::condition_variable mChanged;
    platform::WaveSystem* mpBefore;
};
