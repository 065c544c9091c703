// Keyboards that come and go, at a sequencer of the test's own: machines that build have none.
#include <alsa/asoundlib.h>
#include <gtest/gtest.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <set>

#include "platform/midi/MidiSystem.h"

namespace {

constexpr int kProgram = 128;

// The C functions below reach the sequencer through this pointer and not through their handle, so
// there can be one at a time.
struct Sequencer* running = nullptr;

// Every client has one port, and the program one that hears.
struct Sequencer {
    using Lock = std::lock_guard<std::recursive_mutex>;

    Sequencer() { running = this; }
    ~Sequencer() {
        running = nullptr;
        close(file);
    }

    void Plug(int client, const std::string& name) {
        const Lock lock(mutex);
        clients[client] = name;
        Post(SND_SEQ_EVENT_PORT_START, client);
    }
    void Unplug(int client) {
        const Lock lock(mutex);
        clients.erase(client);
        // The cable goes before the port does: a connected client yields an unsubscribed event and
        // then an exit, an unconnected one the exit alone.
        Disconnect(client);
        Post(SND_SEQ_EVENT_PORT_EXIT, client);
    }
    // Serves the program and the test alike, the latter playing a connection made from outside.
    // The system client is let through although it isn't in the list, and a second cable from the
    // same client gives -EBUSY.
    int Connect(int client) {
        const Lock lock(mutex);
        if (client != SND_SEQ_CLIENT_SYSTEM && !clients.contains(client)) return -ENXIO;
        return cables.insert(client).second ? 0 : -EBUSY;
    }
    int Disconnect(int client) {
        const Lock lock(mutex);
        if (!cables.erase(client)) return -ENOENT;
        Post(SND_SEQ_EVENT_PORT_UNSUBSCRIBED, client);
        return 0;
    }
    void Strike(int client) {
        const Lock lock(mutex);
        if (cables.contains(client)) Post(SND_SEQ_EVENT_NOTEON, client);
    }
    // The caller must hold the mutex. Writing to the event file wakes whoever polls it.
    void Post(int type, int client) {
        snd_seq_event_t event{};
        event.type = static_cast<snd_seq_event_type_t>(type);
        event.source.client = static_cast<uint8_t>(client);
        if (type == SND_SEQ_EVENT_NOTEON)
            event.data.note.velocity = 100;
        else
            event.data.connect = {event.source, {kProgram, 0}};  // its beginning is the address of a port
        events.push_back(event);
        eventfd_write(file, 1);
    }
    // Wakes the reader even if nothing is queued and waits until it finds the queue empty. A
    // reader that handles each event before it asks for the next has then finished with all of
    // them, callbacks included.
    void WaitUntilHeard() {
        std::unique_lock lock(mutex);
        isIdle = false;
        eventfd_write(file, 1);
        changed.wait(lock, [this] { return isIdle; });
    }
    // Reading the event file clears it even when more events are queued, so the reader must go on
    // until it gets -EAGAIN; polling again sooner could sleep on a full queue.
    int Take(snd_seq_event_t** event) {
        const Lock lock(mutex);
        eventfd_t count;
        eventfd_read(file, &count);
        isIdle = events.empty();
        changed.notify_all();
        if (isIdle) return -EAGAIN;
        // Kept in a member because the caller gets a pointer, which holds until the next call.
        taken = events.front();
        events.pop_front();
        *event = &taken;
        return 1;
    }

    // Recursive because Unplug calls Disconnect with the lock held.
    std::recursive_mutex mutex;
    // The plain condition variable accepts a lock on std::mutex only.
    std::condition_variable_any changed;
    std::map<int, std::string> clients;
    std::set<int> cables;  // to the program
    std::deque<snd_seq_event_t> events;
    snd_seq_event_t taken;
    bool isIdle = false;
    const int file = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
};

}  // namespace

extern "C" {
// These functions bear the names of alsa-lib's own, so the program's calls end up here. Without a
// sequencer, opening fails.
int snd_seq_open(snd_seq_t** handle, const char*, int, int) {
    *handle = reinterpret_cast<snd_seq_t*>(running);
    return running ? 0 : -ENOENT;
}
int snd_seq_close(snd_seq_t*) { return 0; }
int snd_seq_set_client_name(snd_seq_t*, const char*) { return 0; }
int snd_seq_client_id(snd_seq_t*) { return kProgram; }
int snd_seq_create_simple_port(snd_seq_t*, const char*, unsigned, unsigned) { return 0; }
int snd_seq_connect_from(snd_seq_t*, int, int client, int) { return running->Connect(client); }
int snd_seq_disconnect_from(snd_seq_t*, int, int client, int) { return running->Disconnect(client); }
int snd_seq_poll_descriptors_count(snd_seq_t*, short) { return 1; }
int snd_seq_poll_descriptors(snd_seq_t*, pollfd* files, unsigned, short) {
    files[0] = {running->file, POLLIN, 0};
    return 1;
}
int snd_seq_event_input(snd_seq_t*, snd_seq_event_t** event) { return running->Take(event); }
int snd_seq_get_any_client_info(snd_seq_t*, int client, snd_seq_client_info_t* info) {
    const Sequencer::Lock lock(running->mutex);
    const auto found = running->clients.find(client);
    if (found == running->clients.end()) return -ENOENT;
    snd_seq_client_info_set_client(info, client);
    snd_seq_client_info_set_name(info, found->second.c_str());
    return 0;
}
int snd_seq_get_any_port_info(snd_seq_t*, int client, int port, snd_seq_port_info_t* info) {
    snd_seq_port_info_set_client(info, client);
    snd_seq_port_info_set_port(info, port);
    snd_seq_port_info_set_capability(info, SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ);
    return port == 0 ? 0 : -ENOENT;
}
int snd_seq_query_next_client(snd_seq_t* handle, snd_seq_client_info_t* info) {
    // The search begins after the client in info and ends at 255; info is changed only on a hit.
    for (int client = snd_seq_client_info_get_client(info) + 1; client < 256; ++client)
        if (snd_seq_get_any_client_info(handle, client, info) == 0) return 0;
    return -ENOENT;
}
int snd_seq_query_next_port(snd_seq_t* handle, snd_seq_port_info_t* info) {
    // A search starts at port -1, which the library keeps in a byte as 255; 255 + 1 wraps to 0
    // here, the first port.
    const auto next = static_cast<uint8_t>(snd_seq_port_info_get_port(info) + 1);
    return snd_seq_get_any_port_info(handle, snd_seq_port_info_get_client(info), next, info);
}
}

TEST(AlsaMidiThreads, KeyboardsFindTheirPortsAgainAndLetGoOfTheirKeys) {
    Sequencer sequencer;
    // Two keyboards of the same name, so the name alone can't tell the ports apart.
    sequencer.Plug(20, "Keys");
    sequencer.Plug(24, "Keys");
    const auto midi = platform::CreateAlsaMidi();
    ASSERT_EQ(midi->GetInputs().size(), 2u);
    std::string heard;  // port and status
    const auto open = [&](int32_t port) {
        return midi->OpenInput(port, [&heard, port](const uint8_t* bytes, int32_t, uint64_t, int32_t) {
            heard += std::to_string(port) + (bytes[0] == 0xFF ? "-" : "+");
        });
    };
    const auto hear = [&] {
        sequencer.WaitUntilHeard();
        return std::exchange(heard, {});
    };
    // The cable is there already, so an attempt of the program to connect gets -EBUSY, and the
    // input has to open nevertheless.
    sequencer.Connect(24);
    std::unique_ptr<platform::MidiInput> inputs[] = {open(0), open(1)};
    ASSERT_TRUE(inputs[1]) << "connected from outside already";
    for (const int client : {20, 24}) sequencer.Strike(client);
    EXPECT_EQ(hear(), "0+1+");
    sequencer.Unplug(24);
    EXPECT_EQ(hear(), "1-");

    sequencer.Plug(24, "Pads");
    sequencer.Connect(24);
    sequencer.Strike(24);
    EXPECT_EQ(hear(), "0+") << "a guest at the old address";
    sequencer.Plug(28, "Keys");
    // Waits until the new port has been dealt with: a key struck before the program is connected
    // is dropped.
    hear();
    sequencer.Strike(28);
    EXPECT_EQ(hear(), "1+");
    sequencer.Disconnect(24);
    EXPECT_EQ(hear(), "0-");

    sequencer.Unplug(20);
    EXPECT_EQ(hear(), "0-");
    inputs[0].reset();
    inputs[0] = open(0);
    sequencer.Plug(32, "Keys");
    hear();
    sequencer.Strike(32);
    EXPECT_EQ(hear(), "0+") << "switched off and on while it was away";
}
