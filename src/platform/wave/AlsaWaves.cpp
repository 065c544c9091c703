/*
 * Finds sound devices through ALSA and plays and records 16-bit interleaved sound on them. The
 * lists of devices are only ever added to, so a device keeps its number as long as the AlsaWaves
 * lives, even when it is unplugged. OpenStream makes an AlsaOutput or an AlsaInput, and both set
 * up their device with OpenPcm. An output is driven by its caller, who waits for room and writes
 * one block at a time. An input has a thread that fills a ring, from which the caller reads what
 * GetAvailable reports.
 */
#include <alsa/asoundlib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <future>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/Clock.h"
#include "platform/Text.h"
#include "platform/wave/DesktopDevices.h"
#include "platform/wave/WaveSystem.h"

namespace platform {
namespace {

constexpr int32_t kDesktopBuffer = 12;  // milliseconds: with less, the desktop's sound servers lose blocks
constexpr char kDesktop[] = "default";
constexpr int32_t kRates[] = {8000, 11025, 22050, 32000, 44100, 48000, 64000, 88200, 96000, 192000};

// Set as ALSA's error handler, since ALSA would otherwise print to standard error when a device
// can't be opened, which happens often while searching. The callers go by the error codes.
void IgnoreMessage(const char*, int, const char*, int, const char*, ...) {}

std::string DescribeError(int error) { return FromUtf8(snd_strerror(error)); }

struct AlsaDevice {
    std::string address;     // as ALSA opens it, with samples of any form; empty for the silent output
    std::string rawAddress;  // the card itself; empty for the desktop's own sound
    std::string name;
    WaveAbilities abilities = {};  // if they were asked for already; valid once
};

// Owns one open device and closes it at the end of its scope. It can't be copied, as two owners
// would close the same device twice.
class PcmHandle {
public:
    PcmHandle() = default;
    ~PcmHandle() { Close(); }
    PcmHandle(const PcmHandle&) = delete;
    PcmHandle& operator=(const PcmHandle&) = delete;
    int Open(const std::string& address, snd_pcm_stream_t stream) {
        Close();
        // True for "hw:" and "plughw:" addresses; "default" and the "pulse:" ones go through a
        // sound server and may get stuck with it.
        mIsCard = address.find("hw:") != std::string::npos;
        if (!mIsCard && ListDesktopDevices().isStuck) return -ETIMEDOUT;
        // Nonblocking also holds for reading and writing later: these answer -EAGAIN instead of
        // waiting, which Write and Run count on.
        return snd_pcm_open(&mpPcm, address.c_str(), stream, SND_PCM_NONBLOCK);
    }
    // While a sound server is stuck, that takes half a minute or forever: then the thread is left behind.
    void Close() {
        if (!mpPcm) return;
        // The handle is empty from here on, whatever becomes of the closing. The future of a
        // packaged_task doesn't wait when it is destroyed, as that of std::async would, so giving
        // up below really lets the caller go on.
        std::packaged_task<int()> close([pcm = std::exchange(mpPcm, nullptr)] { return snd_pcm_close(pcm); });
        const std::future<int> closed = close.get_future();
        std::thread(std::move(close)).detach();
        closed.wait_for(std::chrono::milliseconds(mIsCard ? 60'000 : 500));  // a card can't be opened before
    }
    operator snd_pcm_t*() const { return mpPcm; }

private:
    snd_pcm_t* mpPcm = nullptr;
    bool mIsCard = false;
};

// Opens and prepares the device. ALSA converts a rate that the card doesn't have, but not well.
int OpenPcm(PcmHandle& pcm, const AlsaDevice& device, snd_pcm_stream_t stream, const WaveFormat& format,
            int32_t buffers, snd_pcm_uframes_t& bufferFrames) {
    int error = pcm.Open(device.address, stream);
    if (error < 0) return error;

    snd_pcm_hw_params_t* hardware;
    snd_pcm_hw_params_alloca(&hardware);
    // A copy, because ALSA overwrites it with the period that the device really has.
    snd_pcm_uframes_t period = format.frames;
    bufferFrames = snd_pcm_uframes_t(format.frames) * buffers;
    // Each call narrows what is left to choose from. Format, channels and rate have to fit exactly
    // or opening fails; the period may be the nearest there is.
    if ((error = snd_pcm_hw_params_any(pcm, hardware)) < 0 ||
        (error = snd_pcm_hw_params_set_access(pcm, hardware, SND_PCM_ACCESS_RW_INTERLEAVED)) < 0 ||
        (error = snd_pcm_hw_params_set_format(pcm, hardware, SND_PCM_FORMAT_S16)) < 0 ||
        (error = snd_pcm_hw_params_set_channels(pcm, hardware, format.channels)) < 0 ||
        (error = snd_pcm_hw_params_set_rate(pcm, hardware, format.rate, 0)) < 0 ||
        (error = snd_pcm_hw_params_set_period_size_near(pcm, hardware, &period, nullptr)) < 0)
        return error;
    // At least two periods, so that one can be filled while the other plays. Two blocks of 256 are
    // 512 frames, but if the device insists on a period of 1024, the buffer becomes 2048.
    bufferFrames = std::max(bufferFrames, 2 * period);
    if ((error = snd_pcm_hw_params_set_buffer_size_near(pcm, hardware, &bufferFrames)) < 0 ||
        (error = snd_pcm_hw_params(pcm, hardware)) < 0)
        return error;

    snd_pcm_sw_params_t* software;
    snd_pcm_sw_params_alloca(&software);
    // Playing starts once as many whole blocks are written as the buffer holds. With 1000 frames
    // and blocks of 256 that is 768; a threshold of 1000 wouldn't be reached by whole blocks.
    // Waiting ends when there is room, or sound, for one block.
    const snd_pcm_uframes_t full = bufferFrames / format.frames * format.frames;
    if ((error = snd_pcm_sw_params_current(pcm, software)) < 0 ||
        (error = snd_pcm_sw_params_set_avail_min(pcm, software, format.frames)) < 0 ||
        (error = snd_pcm_sw_params_set_start_threshold(pcm, software, stream == SND_PCM_STREAM_PLAYBACK ? full : 1)) <
            0)
        return error;
    return snd_pcm_sw_params(pcm, software);
}

// The caller asks Wait until it says kReady and then gives one block to Write. Once mIsLost is set
// it stays set, and the output has to be opened anew.
class AlsaOutput : public WaveOutput {
public:
    int Open(const AlsaDevice& device, const WaveFormat& format) {
        mFormat = format;
        snd_pcm_uframes_t bufferFrames;
        const int32_t least = device.rawAddress.empty() ? format.rate * kDesktopBuffer / 1000 : 0;
        // Rounded up to whole blocks, and two at least. On the desktop at 48000 Hz, 12 ms are 576
        // frames: blocks of 256 need (576 + 255) / 256 = 3, blocks of 1024 would need one and get
        // two. A card has no such minimum and gets two.
        const int32_t buffers = std::max(2, (least + format.frames - 1) / format.frames);
        if (const int error = OpenPcm(mPcm, device, SND_PCM_STREAM_PLAYBACK, format, buffers, bufferFrames); error < 0)
            return error;
        // Wait would never find room for a whole block in a buffer this small.
        if (bufferFrames < snd_pcm_uframes_t(format.frames)) return -EINVAL;
        const std::vector<int16_t> silence(size_t(format.frames) * format.channels);
        // Fills the buffer up to the start threshold, so that the device is running when Open
        // returns. The silence counts in mWritten like any other sound.
        for (snd_pcm_uframes_t i = 0; i < bufferFrames / format.frames; i++) Write(silence.data());
        // Write has no result of its own; a failure shows in mIsLost.
        return mIsLost ? -EIO : 0;
    }

    State Wait(int32_t milliseconds) override {
        if (mIsLost) return State::kLost;
        const snd_pcm_sframes_t room = snd_pcm_avail(mPcm);
        // A negative answer is mostly an underrun. After a recovery the buffer is empty, so there
        // is room at once.
        if (room < 0) return Recover(room) ? State::kReady : State::kLost;
        if (room >= mFormat.frames) return State::kReady;
        // Both a timeout and new room end up as kBusy.
        const int result = snd_pcm_wait(mPcm, milliseconds);
        if (result < 0) return Recover(result) ? State::kReady : State::kLost;
        return State::kBusy;  // the next call knows how much room there is
    }

    // Takes exactly one block of mFormat.frames frames.
    void Write(const int16_t* samples) override {
        int32_t left = mFormat.frames;
        // The device may take a block in pieces: if it takes 100 of 256 stereo frames, 156 are
        // left and the samples move on by 200. A hundred tries of up to 10 ms limit the wait to
        // about a second; what is left of the block then is dropped and not counted.
        for (int32_t tries = 0; left > 0 && !mIsLost && tries < 100; tries++) {
            const snd_pcm_sframes_t written = snd_pcm_writei(mPcm, samples, left);
            if (written == -EAGAIN) {
                snd_pcm_wait(mPcm, 10);
            } else if (written < 0) {
                Recover(written);
            } else {
                left -= written;
                samples += written * mFormat.channels;
                mWritten += written;
            }
        }
    }

    // What was written less what still waits in the device: 4800 written with a delay of 1200
    // makes 3600. After an underrun the delay can be negative, and counting it would report more
    // than was written.
    int64_t GetFramesPlayed() override {
        snd_pcm_sframes_t delay = 0;
        if (mIsLost || snd_pcm_delay(mPcm, &delay) < 0) delay = 0;
        return mWritten - std::max<snd_pcm_sframes_t>(delay, 0);
    }

private:
    // True means that the stream can be used again. An interrupted call needs nothing; an underrun
    // (-EPIPE) or a suspended device (-ESTRPIPE) is prepared anew; any other error is final.
    bool Recover(int64_t error) {
        if (error == -EINTR) return true;
        if ((error == -EPIPE || error == -ESTRPIPE) && snd_pcm_recover(mPcm, static_cast<int>(error), 1) == 0)
            return true;
        mIsLost = true;
        return false;
    }

    PcmHandle mPcm;
    WaveFormat mFormat;
    int64_t mWritten = 0;
    bool mIsLost = false;
};

// The device is only touched by a thread of its own: when a sound server dies, a call about its input may never
// return. Then the thread is left behind, and nobody else waits.
class AlsaInput : public WaveInput {
public:
    ~AlsaInput() override {
        // There is no reader if Open failed.
        if (!mpReader) return;
        mpReader->isStopping = true;
        // Half a second at most. A reader that hasn't ended by then keeps itself alive through its
        // own shared pointer and cleans up whenever its call returns.
        for (int32_t i = 0; i < 100 && !mpReader->hasEnded; i++) Sleep(5);
    }

    int Open(const AlsaDevice& device, const WaveFormat& format) {
        auto reader = std::make_shared<Reader>();
        reader->format = format;
        snd_pcm_uframes_t bufferFrames;
        int error = OpenPcm(reader->pcm, device, SND_PCM_STREAM_CAPTURE, format, 8, bufferFrames);
        if (error < 0 || (error = snd_pcm_start(reader->pcm)) < 0) return error;
        // One second, or eight blocks if that is more: at 44100 Hz with blocks of 256 it is 44100
        // frames, not 2048.
        reader->length = std::max(format.rate, 8 * format.frames);  // as much as may ever wait
        reader->ring.resize(size_t(reader->length) * format.channels);
        // The thread holds a share of the reader, so nothing it touches goes away with the
        // AlsaInput.
        std::thread([reader] { reader->Run(); }).detach();
        mpReader = std::move(reader);
        return 0;
    }

    int32_t GetAvailable() override { return static_cast<int32_t>(mpReader->written - mpReader->read); }

    // There is no check here: frames may be at most what GetAvailable has answered. Without a
    // place for the samples, the frames are skipped.
    void Read(int16_t* samples, int32_t frames) override {
        const int64_t read = mpReader->read;
        if (samples)
            mpReader->Copy(read, frames,
                           [&](int16_t* ring, size_t count) { samples = std::copy_n(ring, count, samples); });
        // Moved on after copying, because this gives the space back to the thread, which may write
        // over it at once.
        mpReader->read = read + frames;
    }

private:
    // The ring between the two threads. written and read count frames since the start and don't
    // wrap around; the thread alone moves written and the caller alone moves read, so no lock is
    // needed.
    struct Reader {
        // Runs the operation on one or more pieces, as a range may go over the end of the ring.
        // With a length of 1000, 200 frames from position 2900 are 100 at offset 900 and 100 at
        // offset 0.
        template <class Operation>
        void Copy(int64_t position, int32_t frames, Operation operation) {
            while (frames > 0) {
                const auto offset = static_cast<int32_t>(position % length);
                const int32_t part = std::min(frames, length - offset);
                operation(ring.data() + size_t(offset) * format.channels, size_t(part) * format.channels);
                position += part;
                frames -= part;
            }
        }

        void Run() {
            std::vector<int16_t> samples(size_t(format.frames) * format.channels);
            while (!isStopping) {
                const snd_pcm_sframes_t frames = snd_pcm_readi(pcm, samples.data(), format.frames);
                // A block that doesn't fit is dropped whole, so that sound the caller hasn't read
                // yet isn't overwritten: with 44000 of 44100 frames waiting, a block of 256 is
                // lost.
                if (frames > 0 && written - read + frames <= length) {
                    const int16_t* from = samples.data();
                    Copy(written, static_cast<int32_t>(frames), [&](int16_t* ring, size_t count) {
                        std::copy_n(from, count, ring);
                        from += count;
                    });
                    // Raised after the copy, so that the caller doesn't see frames that aren't
                    // there yet.
                    written += frames;
                } else if (frames == 0 || frames == -EAGAIN) {
                    // The limit also sees to it that isStopping is looked at while no sound comes.
                    snd_pcm_wait(pcm, 50);
                } else if (frames < 0) {
                    // The recovery leaves the stream prepared, and it is started again below. If
                    // it fails, the thread ends; the caller then gets what is left in the ring and
                    // nothing more.
                    if (snd_pcm_recover(pcm, static_cast<int>(frames), 1) < 0) break;
                    snd_pcm_start(pcm);
                }
            }
            // Closed before hasEnded is set, so that whoever waits in the destructor can usually
            // open the device again right away.
            pcm.Close();
            hasEnded = true;
        }

        PcmHandle pcm;
        WaveFormat format;
        std::vector<int16_t> ring;
        int32_t length = 0;
        std::atomic<int64_t> written = 0;
        std::atomic<int64_t> read = 0;
        std::atomic<bool> isStopping = false;
        std::atomic<bool> hasEnded = false;
    };

    std::shared_ptr<Reader> mpReader;
};

class AlsaWaves : public WaveSystem {
public:
    AlsaWaves() {
        snd_lib_error_set_handler(IgnoreMessage);
        AddAll();
        // Without any output the silent one takes number 0, and it stays there when real ones are
        // found later. Its empty address is how the other methods know it.
        if (mOutputs.empty()) mOutputs.push_back({"", "", kSilentOutputName});
    }
    ~AlsaWaves() override { snd_config_update_free_global(); }

    std::vector<std::string> GetOutputs() override { return AddAll(); }
    std::vector<std::string> GetInputs() override { return AddCards(SND_PCM_STREAM_CAPTURE, mInputs); }
    // Answers -1 while the desktop's output isn't in the list.
    int32_t GetDesktopOutput() override {
        const auto found = std::ranges::find(mOutputs, kDesktop, &AlsaDevice::address);
        return found == mOutputs.end() ? -1 : static_cast<int32_t>(found - mOutputs.begin());
    }
    WaveAbilities GetOutputAbilities(int32_t device) override {
        return GetAbilities(mOutputs, device, SND_PCM_STREAM_PLAYBACK);
    }
    WaveAbilities GetInputAbilities(int32_t device) override {
        return GetAbilities(mInputs, device, SND_PCM_STREAM_CAPTURE);
    }

    std::unique_ptr<WaveOutput> OpenOutput(int32_t device, const WaveFormat& format, std::string& error) override {
        // Numbers outside the list go on to OpenStream, which puts the error into words.
        if (device >= 0 && device < static_cast<int32_t>(mOutputs.size()) && mOutputs[device].address.empty())
            return CreateSilentOutput(format);
        return OpenStream<AlsaOutput>(mOutputs, device, format, error);
    }
    std::unique_ptr<WaveInput> OpenInput(int32_t device, const WaveFormat& format, std::string& error) override {
        return OpenStream<AlsaInput>(mInputs, device, format, error);
    }

private:
    template <class Stream>
    static std::unique_ptr<Stream> OpenStream(const std::vector<AlsaDevice>& devices, int32_t device,
                                              const WaveFormat& format, std::string& error) {
        if (device < 0 || device >= static_cast<int32_t>(devices.size())) {
            error = DescribeError(-ENODEV);
            return nullptr;
        }
        auto stream = std::make_unique<Stream>();
        // A stream that fails halfway is destroyed on return, which closes what it had opened.
        if (const int result = stream->Open(devices[device], format); result < 0) {
            error = DescribeError(result);
            return nullptr;
        }
        return stream;
    }

    static void AddDesktop(snd_pcm_stream_t stream, std::vector<AlsaDevice>& devices) {
        if (std::ranges::count(devices, kDesktop, &AlsaDevice::address)) return;
        AlsaDevice desktop{kDesktop, "", "Desktop"};
        // This shows whether the desktop can be opened at all: no channels means no. The answer is
        // kept for the first call of GetAbilities, which saves opening it twice.
        desktop.abilities = Ask(desktop, stream);
        if (desktop.abilities.channels) devices.push_back(desktop);
    }

    // Answers the outputs. The server's inputs come with them: inputs are asked for too often to connect every time.
    std::vector<std::string> AddAll() {
        const DesktopDevices served = ListDesktopDevices();
        // ALSA looks for the server only when it reads its settings.
        if (!served.outputs.empty() && GetDesktopOutput() < 0) snd_config_update_free_global();
        // The desktop comes first, then the server's devices and then the cards, so in a first
        // search the desktop gets the lowest number.
        AddDesktop(SND_PCM_STREAM_PLAYBACK, mOutputs);
        AddDesktop(SND_PCM_STREAM_CAPTURE, mInputs);
        AddServed(served.outputs, SND_PCM_STREAM_PLAYBACK, mOutputs);
        AddServed(served.inputs, SND_PCM_STREAM_CAPTURE, mInputs);
        return AddCards(SND_PCM_STREAM_PLAYBACK, mOutputs);
    }

    // They are reached through ALSA's plug-in for the server, which may not be installed.
    static void AddServed(const std::vector<DesktopDevices::Device>& served, snd_pcm_stream_t stream,
                          std::vector<AlsaDevice>& devices) {
        for (const auto& [id, description] : served) {
            const std::string address = "pulse:DEVICE=\"" + id + '"';
            // The list is looked through first, so that known devices aren't opened again. The
            // handle is a temporary that closes at the end of the condition; opening it only shows
            // whether the address works.
            if (std::ranges::count(devices, address, &AlsaDevice::address) == 0 &&
                PcmHandle().Open(address, stream) >= 0)
                devices.push_back({address, "", MakeName(devices, description.c_str(), "Desktop")});
        }
    }

    // Those that aren't there yet; answers the names of all.
    static std::vector<std::string> AddCards(snd_pcm_stream_t stream, std::vector<AlsaDevice>& devices) {
        snd_ctl_card_info_t* card;
        snd_ctl_card_info_alloca(&card);
        snd_pcm_info_t* info;
        snd_pcm_info_alloca(&info);
        // ALSA sets the number to -1 after the last card, which ends the loop; the devices of a
        // card are gone through in the same way.
        for (int number = -1; snd_card_next(&number) >= 0 && number >= 0;) {
            snd_ctl_t* control;
            if (snd_ctl_open(&control, ("hw:" + std::to_string(number)).c_str(), SND_CTL_NONBLOCK) < 0) continue;
            if (snd_ctl_card_info(control, card) >= 0)
                for (int device = -1; snd_ctl_pcm_next_device(control, &device) >= 0 && device >= 0;) {
                    snd_pcm_info_set_device(info, device);
                    snd_pcm_info_set_subdevice(info, 0);
                    snd_pcm_info_set_stream(info, stream);
                    // Fails for a device that has nothing in this direction, such as an output
                    // without a recording side, and so keeps it out of the list.
                    if (snd_ctl_pcm_info(control, info) < 0) continue;
                    // By the card's own name, which stays when cards are plugged in in another order.
                    const std::string place =
                        std::string("hw:CARD=") + snd_ctl_card_info_get_id(card) + ",DEV=" + std::to_string(device);
                    // The raw address tells whether a device is known. With "plug" in front,
                    // "hw:CARD=PCH,DEV=0" becomes "plughw:CARD=PCH,DEV=0", where ALSA converts
                    // what the card can't do itself.
                    if (!std::ranges::count(devices, place, &AlsaDevice::rawAddress))
                        devices.push_back(
                            {"plug" + place, place,
                             MakeName(devices, snd_pcm_info_get_name(info), snd_ctl_card_info_get_name(card))});
                }
            snd_ctl_close(control);
        }
        // All devices in the order of the list, so that a name's place is the device's number.
        // Those unplugged since are still among them.
        std::vector<std::string> names;
        for (const AlsaDevice& device : devices) names.push_back(device.name);
        return names;
    }

    // Devices are found again by the first letters of their name, so these have to differ.
    static std::string MakeName(const std::vector<AlsaDevice>& devices, const char* device, const char* card) {
        constexpr size_t kTellingLetters = 16;
        const std::string plain = FromUtf8(device) + ", " + FromUtf8(card);
        std::string name = plain;
        // Holds name by reference, so each new attempt in the loop below is compared, not the
        // first one.
        const auto looksLike = [&](const AlsaDevice& other) {
            return !other.name.compare(0, kTellingLetters, name, 0, kTellingLetters);
        };
        // If "USB Audio Device, A" is there, "USB Audio Device, B" has the same 16 letters and
        // becomes "2: USB Audio Device, B"; a third would begin with "3: ".
        for (int32_t number = 2; std::ranges::any_of(devices, looksLike); number++)
            name = std::to_string(number) + ": " + plain;
        return name.substr(0, 59);
    }

    // Opening a device takes a moment.
    static WaveAbilities GetAbilities(std::vector<AlsaDevice>& devices, int32_t number, snd_pcm_stream_t stream) {
        if (number < 0 || number >= static_cast<int32_t>(devices.size())) return {};
        AlsaDevice& device = devices[number];
        if (device.address.empty()) return {2, {std::begin(kRates), std::end(kRates)}};
        // What was found while searching is used up by the first call. Later calls open the device
        // again and so answer for its present state.
        return device.abilities.channels ? std::exchange(device.abilities, {}) : Ask(device, stream);
    }

    // No channels in the answer means that the device couldn't be opened, perhaps because it is in
    // use.
    static WaveAbilities Ask(const AlsaDevice& device, snd_pcm_stream_t stream) {
        WaveAbilities abilities;
        const bool isCard = !device.rawAddress.empty();
        PcmHandle pcm;
        // A card is asked under its raw address, since behind "plug" it would seem to have any
        // rate. For the desktop, resampling is turned off below for the same reason.
        if (pcm.Open(isCard ? device.rawAddress : device.address, stream) < 0) return abilities;
        snd_pcm_hw_params_t* hardware;
        snd_pcm_hw_params_alloca(&hardware);
        if (snd_pcm_hw_params_any(pcm, hardware) < 0) return abilities;
        snd_pcm_hw_params_set_rate_resample(pcm, hardware, 0);

        abilities.channels = 2;  // the desktop takes any number and mixes it down
        unsigned channels;
        // Kept between 1 and 32: a card with 64 channels is reported with 32. If the card doesn't
        // say, it stays at 2.
        if (isCard && snd_pcm_hw_params_get_channels_max(hardware, &channels) >= 0)
            abilities.channels = std::clamp(int(channels), 1, 32);
        // A test doesn't narrow the parameters, so each rate is tried against all that the device
        // can do, not against the rates before it.
        for (int32_t rate : kRates)
            if (snd_pcm_hw_params_test_rate(pcm, hardware, rate, 0) == 0) abilities.rates.push_back(rate);
        return abilities;
    }

    std::vector<AlsaDevice> mOutputs;
    std::vector<AlsaDevice> mInputs;
};

std::mutex waveSystemMutex;
WaveSystem* currentWaveSystem = nullptr;

}  // namespace

std::unique_ptr<WaveSystem> CreateAlsaWaves() { return std::make_unique<AlsaWaves>(); }

// Unless one was set before, the first call searches for the devices, and this happens under the
// mutex, so other callers wait for it. The machine's system then stays until the program ends.
WaveSystem& WaveSystem::Get() {
    const std::lock_guard lock(waveSystemMutex);
    if (!currentWaveSystem) {
        static const std::unique_ptr<WaveSystem> machine = CreateAlsaWaves();
        currentWaveSystem = machine.get();
    }
    return *currentWaveSystem;
}

// The caller keeps ownership of what it sets. With null, the next Get goes back to the machine's
// own.
WaveSystem* WaveSystem::Set(WaveSystem* system) {
    const std::lock_guard lock(waveSystemMutex);
    return std::exchange(currentWaveSystem, system);
}

}  // namespace platform
