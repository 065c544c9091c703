/*
 * Sends MIDI messages and computer key presses through the ensemble and compares what an
 * instrument's listeners hear with an expected text. The fixture puts one recording function into
 * the note-on, note-off and controller lists, so the text keeps the order of events across the
 * three. The last two tests fill a listener list to its limit and look at how the refusal shows.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/MidiRecord.h"
#include "model/instruments/MidiKind.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace {

// Writes down what a listener hears.
std::string heard;
// A value of 1 is written as 127, and a release arrives as a negative value, so 60:-64@0 is note
// 60 let go in voice 0. A plain function has no fixture to write to, hence the global text.
void Hear(TSModul*, int32_t number, float value, int32_t voice, int32_t, EventContext) {
    heard +=
        std::to_string(number) + ":" + std::to_string(std::lround(value * 127)) + "@" + std::to_string(voice) + " ";
}

struct Midi : testing::Test {
    TestDocument doc;
    TSModul* module = doc.Add("Instrument");
    TInstr& instrument = *module->mpInstr;
    TSModul* listener = doc.Add("Gate", module);

    void SetUp() override {
        heard.clear();
        doc.ensemble.UpdateModulesFull();
        instrument.SetVoices(4);
        for (TInstr::ListenerList* list :
             {&instrument.mNoteOnList, &instrument.mNoteOffList, &instrument.mControllerList}) {
            list->listeners = {{listener, Hear}};
        }
    }
    std::string Send(int32_t kind, int32_t channel, int32_t d1, int32_t d2) {
        heard.clear();
        doc.ensemble.DispatchMidiIn(0, kind, channel, d1, d2, kGuiContext);
        return heard;
    }
};

}  // namespace

TEST_F(Midi, MessagesReachTheInstrumentsOfTheirChannel) {
    EXPECT_EQ(Send(kMidiNoteOn, 0, 60, 100), "60:100@0 ");
    EXPECT_EQ(Send(kMidiNoteOn, 1, 62, 100), "");
    instrument.SetReceiveChannel(0, kGuiContext);  // all
    EXPECT_EQ(Send(kMidiNoteOn, 9, 62, 100), "62:100@1 ");
    // The argument counts channels from 1 and the field from 0: 17 is limited to 16 and kept as
    // 15.
    instrument.SetReceiveChannel(17, kGuiContext);
    EXPECT_EQ(instrument.mReceiveChannel, 15);
    EXPECT_EQ(Send(kMidiNoteOn, 15, 60, 0), "60:-64@0 ");  // a release
    instrument.SetLowerNoteLimit(50, kGuiContext);
    EXPECT_EQ(Send(kMidiNoteOn, 15, 49, 100), "");
    EXPECT_EQ(Send(kMidiController, 15, 7, 127), "7:127@0 ");
    // Voice 1 still sounds 62 and is released with 0. Voice 0, which last had 60, gives -360, and
    // the two unused voices give -300.
    EXPECT_EQ(Send(kMidiController, 15, 123, 0), "-360:0@0 62:0@1 -300:0@2 -300:0@3 123:0@0 ");
}

TEST_F(Midi, TheComputersKeyboardReleasesWhatItStarted) {
    using namespace ZA::UIA;
    doc.ensemble.SetQwertyMidi(1);
    EXPECT_TRUE(doc.ensemble.HandleQwertyKey({'Z' | kShift, 'Z', 1}, true));
    // The last number is 1 for a fresh press and 0 for a repeat, which is accepted but starts no
    // second note.
    EXPECT_TRUE(doc.ensemble.HandleQwertyKey({'Z' | kShift, 'Z', 0}, true));  // held
    EXPECT_TRUE(doc.ensemble.HandleQwertyKey({'Z', 'Z', 0}, false));          // Shift went up first
    EXPECT_EQ(heard, "72:80@0 72:-64@0 ");
    EXPECT_FALSE(doc.ensemble.HandleQwertyKey({'A', 'A', 1}, true));
    EXPECT_FALSE(doc.ensemble.HandleQwertyKey({'Z' | kCtrl, 'Z', 1}, true));
}

TEST_F(Midi, AFullListenerListSaysSoOnce) {
    MessageBoxes boxes({0, 0});
    TSModul* velocity = doc.Add("Off Vel.", module);
    // At least 12 of the 140 calls find the list full, yet a single box is shown.
    for (int32_t i = 0; i < 140; ++i) instrument.RegisterMidiModule(velocity);
    EXPECT_EQ(instrument.mNoteOffList.listeners.size(), 128u);
    EXPECT_EQ(boxes.shown.size(), 1u);
}

TEST_F(Midi, AControlThatFindsNoRoomIsNoRemote) {
    MessageBoxes boxes({0});
    instrument.mControllerList.listeners.assign(TInstr::ListenerList::kMax, {listener, Hear});
    TSModul* knob = doc.Add("Fader", module);
    knob->SetMidiRemote(true);
    EXPECT_FALSE(knob->mStateBits & TSModul::kRemote);
    EXPECT_EQ(boxes.shown.size(), 1u);
}
