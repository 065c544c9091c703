/*
 * Counts what a thread allocates, frees and locks while it computes sound. The global new and
 * delete and pthread_mutex_lock are replaced for the whole program, but they count only on a
 * thread that has set tCounting. The tests set it around ProcessBlock or, with an AudioThread, in
 * the callback given to it. Whatever may allocate by right, such as wiring, sending packets or
 * taking over edits, has to happen before the counting begins.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pthread.h>

#include <cstdlib>
#include <new>

#include "engine/AudioEngine.h"
#include "model/instruments/MidiKind.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/OscPeer.h"

// The sanitizers bring their own allocation and locks.
#ifndef SANITIZED

// What a thread does that may make it wait, counted while the test wants to know.
static thread_local bool tCounting = false;
// Thread-local like the flag, so the work of other threads doesn't show up here, and a new thread
// starts from zero.
static thread_local int tAllocations = 0, tLocks = 0;

// The array form of new ends up here by default. Asking for at least one byte matters because
// malloc(0) may return null, which would be taken for a lack of memory.
void* operator new(size_t size) {
    tAllocations += tCounting;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
// Giving memory back counts like taking it, since the allocator may wait in both cases.
void operator delete(void* memory) noexcept {
    tAllocations += tCounting;
    std::free(memory);
}
// Passes on to the one above, which does the counting, so a sized delete counts once.
void operator delete(void* memory, size_t) noexcept { operator delete(memory); }

// Takes the place of the library's function for callers that find it by name. RTLD_NEXT looks up
// the next definition after this one, which does the real locking; without it the call would come
// back here for ever.
extern "C" int pthread_mutex_lock(pthread_mutex_t* mutex) noexcept {
    static const auto original = reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_lock"));
    tLocks += tCounting;
    return original(mutex);
}

// An instrument plays notes, its controls move and its clock runs; no block allocates, and the only lock is the
// document's.
TEST(AudioThread, NeitherAllocatesNorWaits) {
    TestDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    instrument->mpInstr->SetVoices(8);
    const auto add = [&](const char* name) { return doc.Add(name, instrument); };
    TSModul *pitch = add("NotePitch"), *gate = add("Gate"), *lfo = add("LFO"),
            *fader = doc.Add(ModuleType::kFader, instrument);
    // The envelope is a second LFO, which hears the gate and feeds the second input of the
    // sawtooth.
    TSModul *envelope = doc.Add(ModuleType::kLFO, instrument), *saw = doc.Add(ModuleType::kSawtooth, instrument),
            *filter = doc.Add(ModuleType::kTwoPole, instrument);
    TSModul *sum = add("}"), *out = doc.Add(ModuleType::kOut, instrument);
    doc.Wire(pitch, 0, saw, 0);
    doc.Wire(gate, 0, envelope, 0);
    doc.Wire(envelope, 0, saw, 1);
    doc.Wire(lfo, 0, filter, 0);
    doc.Wire(fader, 0, filter, 1);
    doc.Wire(saw, 0, filter, 2);
    doc.Wire(filter, 2, sum, 0);
    doc.Wire(sum, 0, out, 0);
    doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
    // Taking over an edit may allocate, so it must be done before the blocks that are counted.
    doc.Play(64);  // takes the edits over

    float left[64], right[64];
    float* outputs[] = {left, right};
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    engine.ClockStart(true, kGuiContext);
    constexpr int kBlocks = 500;
    tAllocations = tLocks = 0;
    for (int block = 0; block < kBlocks; ++block) {
        // Keys go down in blocks 0, 10, 20 and so on, and come up five blocks later, from key 40
        // to key 89. The calls come from this thread too, but before tCounting is set.
        if (block % 10 == 0) instrument->mpInstr->NoteOn(40 + block / 10, 1, false, kGuiContext);
        if (block % 10 == 5) instrument->mpInstr->NoteOff(40 + block / 10, 1, false, kGuiContext);
        fader->SetNormalizedX(static_cast<float>(block) / kBlocks);
        tCounting = true;
        engine.ProcessBlock(nullptr, outputs, 0, 2, 64);
        tCounting = false;
    }
    EXPECT_EQ(tAllocations, 0);
    // Compares the total with the number of blocks, which allows one lock for each of the 500.
    EXPECT_LE(tLocks, kBlocks);
}

// What a peer hears when its IC Send goes under a held key was found out before the block takes the edit over.
TEST(AudioThread, NeedsNoMemoryToEndAGate) {
    // Returns what the sounding thread allocates while it takes over the same edit, with the key
    // held or not. Both runs may have costs in common; equal numbers mean that ending the gate
    // adds nothing to them.
    const auto allocations = [](bool isHeld) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(1), *const gate = doc.Add("Gate", instrument),
                       *const merge = doc.Add("M", instrument), *const send = doc.Add("IC Send", instrument),
                       *const receive = doc.Add("IC Receive");
        doc.Hear(gate);
        doc.Wire(gate, 0, merge, 0);
        doc.Wire(merge, 0, send, 0);
        ConnectParams(send->mpParamX, receive->mpParamX, false);
        doc.Play(64);
        // In MIDI a note-on with velocity 0 is a note-off, so the second run sends a message as
        // well but leaves the gate down.
        doc.ensemble.DispatchMidiIn(1, kMidiNoteOn, 0, 60, isHeld ? 127 : 0, kGuiContext);
        EXPECT_EQ(receive->mpParamX->value, isHeld);
        std::atomic<int> count = 0;
        {
            // This has to run on the thread that plays, because the flag and the counter are
            // thread-local. The total gets out through the atomic, which this thread can read.
            const AudioThread sound(doc, [&] {
                tCounting = true;
                count = tAllocations;
            });
            // Takes away the only way the gate is heard, so the send behind it is switched off and
            // the receiver has to fall back to 0.
            doc.Unwire(doc.Root()->FindByType(ModuleType::kAudioOut), 0);
            sound.AwaitBlocks(2);
        }
        EXPECT_TRUE(send->mStateBits & TSModul::kOff);
        EXPECT_EQ(receive->mpParamX->value, 0);
        return count.load();
    };
    EXPECT_EQ(allocations(true), allocations(false));
}

// Messages of every kind come in and go out, in every role. The two locks are entered again by the thread that has
// them: the listeners' and the document's.
TEST(AudioThread, NeitherAllocatesNorWaitsForTheNetwork) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    TSModul* receive = doc.Add(ModuleType::kOscReceive, fader->mpParent);
    TSModul* send = doc.Add(ModuleType::kOscSend, fader->mpParent);
    send->mAlwaysActive = 1;
    doc.Wire(receive, 0, send, 0);
    // Three modules follow one address, so a single packet has several listeners to reach.
    for (TSModul* module : {fader, fader->mpParent, receive}) doc.Follow(module, "/a/rather/long/address");
    for (TSModul* module : {fader, send}) doc.SendToDesk(module);
    doc.osc.SetTimeMaster(doc.desk);
    doc.Play(64);  // takes the edits over

    // Made beforehand, since building strings allocates. The two written by hand need their
    // lengths because they contain zero bytes: 8 for the address, 4 for the type and 24 for the
    // padded name make 36.
    const std::string packets[] = {
        OscBytes("/a/rather/long/address", {1}),
        OscBytes("/a/rather/long/address", {1, 60, 1}),
        OscBytes("/a/rather/long/address", {0}, kOscAtOnce),
        OscBytes("/an/address/that/nobody/follows", {1}),
        OscBytes("/__PING", {}),
        std::string("/__PONG\0,s\0\0A peer with a long name\0", 36),
        std::string("/__BPM\0\0,s\0\0up\0\0", 16),
        OscBytes("/__BPM", {140}),
        OscBytes("/__REALTIME", {AudioEngine::kClockStop}),
        OscBytes("/__REALTIME", {AudioEngine::kClockStart}),
        OscBytes("/__REALTIME", {AudioEngine::kClockTick}),
    };
    float left[512], right[512];
    float* outputs[] = {left, right};
    for (NetSyncState state :
         {NetSyncOff, NetSyncTimeMaster, NetSyncTimeSlave, NetSyncClockMaster, NetSyncClockSlave}) {
        doc.osc.SetNetSyncState(state);
        for (const std::string& bytes : packets) {
            // Sent before the counting starts, so only receiving and answering are measured,
            // packet by packet and in each role.
            doc.peer.Send(doc.osc, bytes);
            tAllocations = tLocks = 0;
            tCounting = true;
            doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, 512);
            tCounting = false;
            EXPECT_EQ(tAllocations, 0) << DescribeOsc(bytes) << " in role " << state;
            EXPECT_LE(tLocks, 2) << DescribeOsc(bytes) << " in role " << state;
        }
        // Shows that something did go out in this role. Otherwise the counts above would say
        // nothing about sending.
        EXPECT_NE(doc.peer.Heard(), "");
    }
}

#endif
