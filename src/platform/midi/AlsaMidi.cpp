/*
 * Carries MIDI between the program and the ports of ALSA's sequencer. All inputs share one
 * sequencer port, read by one thread, which decodes each event and hands its bytes to the receiver
 * of the input it came from; each output sends through a port of its own. News of ports that come
 * and go takes the same way as the notes and leads to resets and new connections. Port numbers
 * index the lists that GetInputs and GetOutputs fill, so these have to be called before anything
 * is opened. Receivers are called with the mutex held, so they must not open or close ports;
 * inputs and outputs have to be gone before the system is.
 */
#include <alsa/asoundlib.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

#include "platform/Clock.h"
#include "platform/Text.h"
#include "platform/Threads.h"
#include "platform/midi/MidiSystem.h"

namespace platform {
namespace {

struct Port {
    static constexpr int kAll = -1;

    snd_seq_addr_t address;
    std::string clientName;
    std::string portName;
    bool isThere = true;  // once it is gone, another device may get its address

    // With kAll every port of the client matches. A port that is gone matches nothing, even if its
    // old address is in use again.
    bool IsAt(int client, int port) const {
        return isThere && address.client == client && (port == kAll || address.port == port);
    }
    bool IsSame(const Port& other) const { return clientName == other.clientName && portName == other.portName; }
    // The client's name goes in front unless the port's name has it already: client "Keys" with
    // port "Input" gives "Keys: Input", with port "Keys MIDI 1" just "Keys MIDI 1".
    std::string GetName() const {
        return portName.find(clientName) == std::string::npos ? clientName + ": " + portName : portName;
    }
};

// The length of a message with its status byte. 0xC0 to 0xDF have one data byte: 0xC5 & 0xE0 is
// 0xC0, so 2. The other channel messages have two: 0x93 & 0xE0 is 0x80, so 3.
int32_t LengthOf(uint8_t status) {
    if (status >= 0xF0) return status == 0xF1 || status == 0xF3 ? 2 : status == 0xF2 ? 3 : 1;
    return (status & 0xE0) == 0xC0 ? 2 : 3;
}

class AlsaMidi : public MidiSystem {
public:
    AlsaMidi() {
        // Nonblocking, so that ReadEvents can empty the queue and then return to its poll. Without
        // a sequencer there is no thread and the lists stay empty, so that every attempt to open a
        // port answers null.
        if (snd_seq_open(&mpSequencer, "default", SND_SEQ_OPEN_DUPLEX, SND_SEQ_NONBLOCK) < 0) {
            mpSequencer = nullptr;
            return;
        }
        snd_seq_set_client_name(mpSequencer, "Kalvoro");
        mClient = snd_seq_client_id(mpSequencer);
        mInputPort =
            snd_seq_create_simple_port(mpSequencer, "Input", SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_SUBS_WRITE,
                                       SND_SEQ_PORT_TYPE_MIDI_GENERIC | SND_SEQ_PORT_TYPE_APPLICATION);
        // The sequencer's own port tells of ports that come and go.
        snd_seq_connect_from(mpSequencer, mInputPort, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
        snd_midi_event_new(64, &mpDecoder);
        // No running status: each decoded message has its own status byte, which OnEvent needs to
        // tell where the next one begins.
        snd_midi_event_no_status(mpDecoder, 1);
        mStopEvent = eventfd(0, EFD_CLOEXEC);
        // Started last, because the thread uses the sequencer, the decoder and the stop event at
        // once.
        mThread = std::thread([this] { ReadEvents(); });
    }

    ~AlsaMidi() override {
        if (!mpSequencer) return;
        const uint64_t one = 1;
        // The thread has to end before the things it reads from are closed below. The write makes
        // the stop event readable, which ends its poll.
        if (write(mStopEvent, &one, sizeof one) == sizeof one) mThread.join();
        close(mStopEvent);
        snd_midi_event_free(mpDecoder);
        snd_seq_close(mpSequencer);
    }

    std::vector<std::string> GetInputs() override {
        return List(mInputs, SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ);
    }
    std::vector<std::string> GetOutputs() override {
        return List(mOutputs, SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_SUBS_WRITE);
    }

    // One that isn't there plays when it is plugged in.
    std::unique_ptr<MidiInput> OpenInput(int32_t port, Receiver receiver) override {
        if (port < 0 || port >= static_cast<int32_t>(mInputs.size())) return nullptr;
        auto input = std::make_unique<Input>(*this, mInputs[port], std::move(receiver));
        const std::lock_guard lock(mMutex);
        input->Connect();
        // This stands before push_back on purpose: FindReceiver can't find the new input yet, so
        // the reset goes to the receiver that has heard the keyboard's keys go down. Afterwards it
        // would go to the new one, and the old notes would hang.
        Leave(input->port->address.client, input->port->address.port);  // the first port, if it has played that
        mOpenInputs.push_back(input.get());
        return input;
    }

    std::unique_ptr<MidiOutput> OpenOutput(int32_t port) override {
        if (port < 0 || port >= static_cast<int32_t>(mOutputs.size())) return nullptr;
        auto output = std::make_unique<Output>(*this, mOutputs[port]);
        // ALSA gave no port to send from.
        if (output->ownPort < 0) return nullptr;
        const std::lock_guard lock(mMutex);
        output->Connect();
        mOpenOutputs.push_back(output.get());
        return output;
    }

private:
    using Ports = std::vector<std::shared_ptr<Port>>;

    // An open input is little more than an entry in mOpenInputs with its receiver; the events
    // themselves arrive at the port that all inputs share.
    struct Input : MidiInput {
        Input(AlsaMidi& system, std::shared_ptr<Port> port, Receiver receiver)
            : system(system), port(std::move(port)), receiver(std::move(receiver)) {}
        ~Input() override {
            // Waits for a receiver call that is under way. Once the entry is erased under the
            // mutex, no further call can reach this receiver.
            const std::lock_guard lock(system.mMutex);
            std::erase(system.mOpenInputs, this);
            if (port->isThere)
                snd_seq_disconnect_from(system.mpSequencer, system.mInputPort, port->address.client,
                                        port->address.port);
        }
        void Connect() {  // somebody may have done so from outside
            if (port->isThere)
                snd_seq_connect_from(system.mpSequencer, system.mInputPort, port->address.client, port->address.port);
        }
        AlsaMidi& system;
        std::shared_ptr<Port> port;
        Receiver receiver;
    };

    // Has its own sequencer port, so that what it sends goes to the subscribers of this output and
    // not to those of another. Programs connected to that port from outside hear it too.
    struct Output : MidiOutput {
        Output(AlsaMidi& system, const std::shared_ptr<Port>& port)
            : system(system),
              port(port),
              ownPort(snd_seq_create_simple_port(system.mpSequencer, port->GetName().c_str(),
                                                 SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ,
                                                 SND_SEQ_PORT_TYPE_MIDI_GENERIC | SND_SEQ_PORT_TYPE_APPLICATION)) {
            snd_midi_event_new(16, &encoder);
        }
        ~Output() override {
            const std::lock_guard lock(system.mMutex);
            std::erase(system.mOpenOutputs, this);
            if (ownPort >= 0) snd_seq_delete_simple_port(system.mpSequencer, ownPort);
            snd_midi_event_free(encoder);
        }
        void Connect() {
            if (port->isThere)
                snd_seq_connect_to(system.mpSequencer, ownPort, port->address.client, port->address.port);
        }

        // Takes no mutex, so it doesn't wait for a receiver. The encoder keeps state between
        // bytes, so one output must not be used by two threads at once.
        void Send(const uint8_t* message, int32_t length) override {
            snd_seq_event_t event;
            snd_seq_ev_clear(&event);
            snd_midi_event_reset_encode(encoder);
            // An unfinished message, such as 0x90 0x3C without its velocity, makes no event and is
            // dropped; the reset above keeps its bytes from running into the next message.
            if (snd_midi_event_encode(encoder, message, length, &event) <= 0 || event.type == SND_SEQ_EVENT_NONE)
                return;
            snd_seq_ev_set_source(&event, ownPort);
            // To whoever is subscribed, and at once instead of through a queue; output_direct also
            // leaves out ALSA's output buffer, so nothing has to be drained.
            snd_seq_ev_set_subs(&event);
            snd_seq_ev_set_direct(&event);
            snd_seq_event_output_direct(system.mpSequencer, &event);
        }

        AlsaMidi& system;
        std::shared_ptr<Port> port;
        int ownPort;
        snd_midi_event_t* encoder = nullptr;
    };

    // Ports and names are added in step, so a name's place in the answer is the number to open it
    // by. The search works on local lists and takes the mutex just for putting the result in
    // place.
    std::vector<std::string> List(Ports& list, unsigned ability) {
        Ports ports;
        std::vector<std::string> names;
        if (!mpSequencer) return names;
        snd_seq_client_info_t* client;
        snd_seq_client_info_alloca(&client);
        // The search answers the next higher number, so -1 begins with the first client; the same
        // goes for the ports below.
        snd_seq_client_info_set_client(client, -1);
        while (snd_seq_query_next_client(mpSequencer, client) >= 0) {
            const int number = snd_seq_client_info_get_client(client);
            if (number == SND_SEQ_CLIENT_SYSTEM || number == mClient) continue;
            snd_seq_port_info_t* info;
            snd_seq_port_info_alloca(&info);
            snd_seq_port_info_set_client(info, number);
            snd_seq_port_info_set_port(info, -1);
            while (snd_seq_query_next_port(mpSequencer, info) >= 0) {
                const unsigned abilities = snd_seq_port_info_get_capability(info);
                // Every bit asked for has to be there: a port that can be read but not subscribed
                // to is left out.
                if ((abilities & ability) != ability || abilities & SND_SEQ_PORT_CAP_NO_EXPORT) continue;
                ports.push_back(std::make_shared<Port>(Describe(client, info)));
                names.push_back(ports.back()->GetName());
            }
        }
        const std::lock_guard lock(mMutex);
        list = std::move(ports);
        return names;
    }

    // Names come in UTF-8 and are turned into the program's own text here, so that names from a
    // list and names from an announcement compare equal. The port counts as there.
    static Port Describe(const snd_seq_client_info_t* client, const snd_seq_port_info_t* port) {
        return {*snd_seq_port_info_get_addr(port),
                FromUtf8(snd_seq_client_info_get_name(const_cast<snd_seq_client_info_t*>(client))),
                FromUtf8(snd_seq_port_info_get_name(port))};
    }

    void ReadEvents() {
        ThreadHandle* self = OpenCurrentThread();
        SetThreadPriority(self, kPriorityTimeCritical);
        CloseThread(self);
        std::vector<pollfd> files(snd_seq_poll_descriptors_count(mpSequencer, POLLIN));
        snd_seq_poll_descriptors(mpSequencer, files.data(), files.size(), POLLIN);
        // The stop event has to stay last, as the loop looks for it at the back.
        files.push_back({mStopEvent, POLLIN, 0});
        while (true) {
            poll(files.data(), files.size(), -1);
            if (files.back().revents) return;
            snd_seq_event_t* event = nullptr;
            // -ENOSPC says that the queue ran over and events were lost, but there may be more to
            // read. Any other error, such as -EAGAIN for an empty queue, leads back to the poll.
            for (int result; (result = snd_seq_event_input(mpSequencer, &event)) >= 0 || result == -ENOSPC;)
                if (result >= 0 && event) OnEvent(*event);
        }
    }

    void OnEvent(const snd_seq_event_t& event) {
        // Taken before the lock, so that waiting for the mutex doesn't make the message look later
        // than it came.
        const uint64_t now = MicroTicks();
        const std::lock_guard lock(mMutex);
        if (event.type == SND_SEQ_EVENT_PORT_START) return Reconnect(event.data.addr);
        if (event.type == SND_SEQ_EVENT_PORT_EXIT) return Forget(event.data.addr.client, event.data.addr.port);
        if (event.type == SND_SEQ_EVENT_CLIENT_EXIT) return Forget(event.data.addr.client, Port::kAll);
        // Only the cable was pulled: the port itself is still there, so its keys are released but
        // it isn't forgotten.
        if (event.type == SND_SEQ_EVENT_PORT_UNSUBSCRIBED) {
            const auto& [from, to] = event.data.connect;
            if (to.client == mClient && to.port == mInputPort) Leave(from.client, from.port);
            return;
        }
        if (mOpenInputs.empty()) return;
        const int32_t keyboard = NumberOf(event.source);
        const Receiver& receiver = FindReceiver(keyboard);
        // Kept so that Leave knows whom to send a reset for.
        mKeyboards.insert(keyboard);

        // Passed on as it comes, in parts if need be: the decoder's small buffer below isn't made
        // for long dumps.
        if (event.type == SND_SEQ_EVENT_SYSEX) {
            receiver(static_cast<const uint8_t*>(event.data.ext.ptr), static_cast<int32_t>(event.data.ext.len), now,
                     keyboard);
            return;
        }
        uint8_t bytes[64];
        const long count = snd_midi_event_decode(mpDecoder, bytes, sizeof bytes, &event);
        // A 14-bit controller decodes to six bytes, 0xB0 0x07 and its value, then 0xB0 0x27 and
        // its value, and is handed over as two messages of three. An event without MIDI bytes
        // gives a negative count and passes the loop by. The minimum keeps a cut-off last message
        // within what was decoded.
        for (long i = 0; i < count;) {  // some events are several messages
            const long length = std::min<long>(LengthOf(bytes[i]), count - i);
            receiver(bytes + i, static_cast<int32_t>(length), now, keyboard);
            i += length;
        }
    }

    void Forget(int client, int port) {
        // Has to come first: FindReceiver passes over ports that aren't there, so after the loop
        // the reset would go to the first input instead of the keyboard's own.
        Leave(client, port);
        for (const Ports* ports : {&mInputs, &mOutputs})
            for (const auto& known : *ports)
                if (known->IsAt(client, port)) known->isThere = false;
    }

    // A keyboard that is pulled out can't tell that its keys come up.
    void Leave(int client, int port) {
        constexpr uint8_t kReset = 0xFF;
        std::erase_if(mKeyboards, [&](int32_t keyboard) {
            const bool leaves = keyboard >> 8 == client && (port == Port::kAll || (keyboard & 0xFF) == port);
            // With no input open there is nobody to tell, and the keyboard is just struck off.
            // FindReceiver may not be called then.
            if (leaves && !mOpenInputs.empty()) FindReceiver(keyboard)(&kReset, 1, MicroTicks(), keyboard);
            return leaves;
        });
    }

    // Client 20, port 1 is 20 * 256 + 1 = 5121. Both parts are single bytes, so the number is at
    // most 65535 and can be taken apart again.
    static int32_t NumberOf(const snd_seq_addr_t& address) { return address.client << 8 | address.port; }

    // What somebody has plugged into the program from outside belongs to the first port.
    const Receiver& FindReceiver(int32_t keyboard) const {
        const auto input = std::find_if(mOpenInputs.begin(), mOpenInputs.end(), [=](const Input* open) {
            return open->port->IsAt(keyboard >> 8, keyboard & 0xFF);
        });
        return (input == mOpenInputs.end() ? mOpenInputs.front() : *input)->receiver;
    }

    // A keyboard that is plugged in again goes on playing.
    void Reconnect(const snd_seq_addr_t& address) {
        snd_seq_client_info_t* client;
        snd_seq_client_info_alloca(&client);
        snd_seq_port_info_t* info;
        snd_seq_port_info_alloca(&info);
        // The program's own ports are announced too, each new output's for one, and must not be
        // taken for devices. A port that has gone again by now can't be described and is passed
        // over.
        if (address.client == mClient || snd_seq_get_any_client_info(mpSequencer, address.client, client) < 0 ||
            snd_seq_get_any_port_info(mpSequencer, address.client, address.port, info) < 0)
            return;
        const Port port = Describe(client, info);
        Welcome(port, mInputs, mOpenInputs);
        Welcome(port, mOutputs, mOpenOutputs);
    }

    // Of several alike it is the one that was there before, or any that is gone.
    template <class T>
    static void Welcome(const Port& port, const Ports& ports, const std::vector<T*>& open) {
        Port* known = nullptr;
        for (const auto& each : ports) {
            const bool isHere = NumberOf(each->address) == NumberOf(port.address);
            // The same address wins wherever it stands in the list. Otherwise it is the first of
            // that name that is gone: with two alike of which the second was pulled out, the
            // second is taken.
            if (each->IsSame(port) && (isHere || (!each->isThere && !known))) known = each.get();
        }
        if (!known) return;
        *known = port;
        // The new description has also set isThere again, without which Connect would do nothing.
        for (T* each : open)
            if (each->port.get() == known) each->Connect();
    }

    snd_seq_t* mpSequencer = nullptr;
    int mClient = -1;
    int mInputPort = -1;
    snd_midi_event_t* mpDecoder = nullptr;
    int mStopEvent = -1;
    std::thread mThread;

    std::mutex mMutex;  // all below; held while a message is handed over
    Ports mInputs, mOutputs;
    std::vector<Input*> mOpenInputs;
    std::set<int32_t> mKeyboards;  // that were heard
    std::vector<Output*> mOpenOutputs;
};

std::mutex midiSystemMutex;
MidiSystem* currentMidiSystem = nullptr;

}  // namespace

std::unique_ptr<MidiSystem> CreateAlsaMidi() { return std::make_unique<AlsaMidi>(); }

// The machine's system is made at the first call that finds none set, and kept until the program
// ends. After Set(nullptr) the next call answers it again.
MidiSystem& MidiSystem::Get() {
    const std::lock_guard lock(midiSystemMutex);
    if (!currentMidiSystem) {
        static const std::unique_ptr<MidiSystem> machine = CreateAlsaMidi();
        currentMidiSystem = machine.get();
    }
    return *currentMidiSystem;
}

// Takes no ownership: a system set here has to live until another takes its place.
MidiSystem* MidiSystem::Set(MidiSystem* system) {
    const std::lock_guard lock(midiSystemMutex);
    return std::exchange(currentMidiSystem, system);
}

}  // namespace platform
