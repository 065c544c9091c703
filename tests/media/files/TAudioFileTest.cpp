/*
 * Tests loading, saving and recording of WAV and AIFF files. Small builders put files together
 * byte by byte, so that a test can choose each field, including wrong ones. Load() writes such
 * bytes to disk and reads them back through TAudioFile as floats, and ErrorOf() turns a refusal
 * into its text. Further tests save and reload, compare headers byte for byte, record in blocks,
 * read raw numbers through AudioFileStream and feed in damaged files.
 */
#include "media/files/TAudioFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <numeric>
#include <random>
#include <stdexcept>

#include "media/files/AudioFileStream.h"
#include "support/TestFolder.h"

namespace {

using namespace std::string_literals;

// Writes the low byte first, as WAV does, or the high byte first for AIFF: 60 in four bytes is 3C
// 00 00 00 or 00 00 00 3C. Higher bits that don't fit are dropped. At most four bytes make sense,
// because a shift by 32 or more is undefined.
std::string Number(uint32_t value, int bytes, bool big = false) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * (big ? bytes - 1 - i : i));
    return text;
}

// The size counts the body alone, without the 8 bytes of header or the padding. A body of odd
// length gets a zero byte behind it: "odd" has size 3 but takes up 4 bytes.
std::string Chunk(const std::string& id, const std::string& body, bool big = false) {
    return id + Number(static_cast<uint32_t>(body.size()), 4, big) + body + std::string(body.size() % 2, '\0');
}

// Builds the plain 16-byte form. Bits are rounded up to whole bytes, so 2 channels of 24 bits make
// frames of 2 * 3 = 6 bytes. The fields aren't checked, which lets tests ask for 0 channels or 0
// bits.
std::string Format(int tag, int channels, int bits, int rate = 44100) {
    const int frame = channels * ((bits + 7) / 8);
    return Chunk("fmt ", Number(tag, 2) + Number(channels, 2) + Number(rate, 4) + Number(rate * frame, 4) +
                             Number(frame, 2) + Number(bits, 2));
}

std::string Wav(const std::string& chunks) { return Chunk("RIFF", "WAVE" + chunks); }

// The number of frames is left at 0, yet the loading tests expect three samples, so the reader has
// to take the length from the sound data. The ten bytes are the rate of 44100 as an 80-bit float,
// and the s keeps their zeros from ending the string.
std::string Common(int channels, int bits, const std::string& compression = "") {
    return Chunk("COMM",
                 Number(channels, 2, true) + Number(0, 4) + Number(bits, 2, true) + "\x40\x0e\xac\x44\0\0\0\0\0\0"s +
                     compression,
                 true);
}

std::string Aiff(const std::string& chunks, const char* type = "AIFF") { return Chunk("FORM", type + chunks, true); }
// Eight zero bytes, the offset and the block size, stand between the chunk header and the samples.
std::string Sound(const std::string& samples) { return Chunk("SSND", std::string(8, '\0') + samples, true); }

// Registers the file kinds for each test, since a file is recognised as WAV or AIFF with their
// help, and gives it a folder of its own.
struct SoundFile : testing::Test {
    SoundFile() { RegisterStandardFileKinds(); }
    ~SoundFile() override { UnregisterFileKinds(); }

    ZA::GP::FileName Name(const std::string& name) const { return folder.Path(name); }
    // The first channel of a file with these bytes.
    std::vector<float> Load(const std::string& name, const std::string& bytes) const {
        std::filesystem::remove(folder.native + '/' + name);  // truncating a file makes the disk write it at once
        folder.Write(name, bytes);
        const auto file = TAudioFile::OpenForRead(Name(name), 2);
        // The buffer takes its shape from the opened file, so LoadInto has to fill it to the last
        // frame.
        TAudioBuf samples(true, false, 32, file->channelCount, file->sampleRate, file->frameCount, 1);
        EXPECT_EQ(file->LoadInto(samples), file->frameCount);
        std::vector<float> values;
        for (int i = 0; i < samples.length; ++i) values.push_back(samples.GetSample(i, 0));
        return values;
    }
    // An empty result means that the file was loaded. Refusals are expected as std::logic_error.
    // Any other type of exception, such as a failed allocation, isn't caught and makes the test
    // fail.
    std::string ErrorOf(const std::string& name, const std::string& bytes) const {
        try {
            Load(name, bytes);
        } catch (const std::logic_error& error) {
            return error.what();
        }
        return "";
    }

    TestFolder folder;
};

using Values = std::vector<float>;

TEST_F(SoundFile, LoadsWavFilesOfEveryWidth) {
    // Each width encodes the same three values. WAV stores 8 bits unsigned around 128, so 0xC0
    // gives (192 - 128) / 128 = 0.5, 0 gives -1 and 0x80 gives 0. Wider samples are signed: 0x4000
    // / 32768 = 0.5.
    const Values expected = {0.5f, -1, 0};
    const auto half = "\0\0\0\x3f"s, minusOne = "\0\0\x80\xbf"s, zero = "\0\0\0\0"s;
    // The extensible form hides the real tag in a 16-byte identifier, of which it is the first two
    // bytes. The additions come to 2 + 2 + 4 + 2 + 14 = 24 bytes, so the size in chunk[4] is
    // raised from 16 to 40.
    const auto extensible = [](int tag, int bits) {
        std::string chunk = Format(0xFFFE, 1, bits);
        chunk[4] = 40;
        return chunk + Number(22, 2) + Number(bits, 2) + Number(0, 4) + Number(tag, 2) + std::string(14, '\0');
    };
    EXPECT_EQ(Load("a.wav", Wav(Format(1, 1, 8) + Chunk("data", "\xc0\0\x80"s))), expected);
    EXPECT_EQ(Load("a.wav", Wav(Format(1, 1, 16) + Chunk("data", "\0\x40\0\x80\0\0"s))), expected);
    EXPECT_EQ(Load("a.wav", Wav(Format(1, 1, 24) + Chunk("data", "\0\0\x40\0\0\x80\0\0\0"s))), expected);
    EXPECT_EQ(Load("a.wav", Wav(Format(1, 1, 32) + Chunk("data", "\0\0\0\x40\0\0\0\x80\0\0\0\0"s))), expected);
    EXPECT_EQ(Load("a.wav", Wav(Format(3, 1, 32) + Chunk("data", half + minusOne + zero))), expected);
    EXPECT_EQ(Load("a.wav", Wav(extensible(3, 32) + Chunk("data", half + minusOne + zero))), expected);
    EXPECT_EQ(Load("a.wav", Wav(extensible(1, 16) + Chunk("data", "\0\x40\0\x80\0\0"s))), expected);
    // Odd and unknown chunks on the way, the format behind the samples, a size that nobody filled in.
    EXPECT_EQ(Load("a.wav", Wav(Chunk("LIST", "odd") + Chunk("data", "\xc0\0\x80"s) + Format(1, 1, 8))), expected);
    // The three bytes "cut" are too few for an analysis, and that must not spoil the samples.
    EXPECT_EQ(Load("a.wav", Wav(Format(1, 1, 8) + Chunk("data", "\xc0\0\x80"s) + Chunk("Anal", "cut"))), expected);
    const std::string streamed = Wav(Format(1, 1, 16) + "data\xff\xff\xff\xff\0\x40\0\x80\0\0"s);
    // Both the file size and the data size are now 0xFFFFFFFF. The reader has to stop at the real
    // end, where six bytes make three frames. substr(8) skips the header that is replaced.
    EXPECT_EQ(Load("a.wav", "RIFF\xff\xff\xff\xff" + streamed.substr(8)), expected);
}

TEST_F(SoundFile, LoadsAiffFilesOfEveryWidth) {
    const Values expected = {0.5f, -1, 0};
    // Unlike in WAV, 8-bit samples are signed here: 0x40 / 128 = 0.5 and 0x80 is -1.
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 8) + Sound("\x40\x80\0"s))), expected);
    // The samples stand before their format, so the reader can't interpret them until it has seen
    // both chunks.
    EXPECT_EQ(Load("a.aiff", Aiff(Sound("\x40\0\x80\0\0\0"s) + Common(1, 16))), expected);
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 24) + Sound("\x40\0\0\x80\0\0\0\0\0"s))), expected);
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 32) + Sound("\x40\0\0\0\x80\0\0\0\0\0\0\0"s))), expected);
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 16, "NONE") + Sound("\x40\0\x80\0\0\0"s), "AIFC")), expected);
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 16, "twos") + Sound("\x40\0\x80\0\0\0"s), "AIFC")), expected);
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 24, "in24") + Sound("\x40\0\0\x80\0\0\0\0\0"s), "AIFC")), expected);
    // "sowt" marks samples with the low byte first, while the chunk headers around them keep the
    // high byte first.
    EXPECT_EQ(Load("a.aif", Aiff(Common(1, 16, "sowt") + Sound("\0\x40\0\x80\0\0"s), "AIFC")), expected);
}

TEST_F(SoundFile, SaysWhyItRefusesAFile) {
    const std::string data = Chunk("data", "\0\0\0\0"s);
    const std::string path = folder.native + "/a.wav", aiffPath = folder.native + "/a.aif";
    const std::string notSupported = "The format of " + path + " is currently not supported.";
    // The whole message is compared, so a row also fixes which check speaks first. 64-bit floats,
    // for example, are refused for their resolution and not for their format.
    const struct {
        const char* name;
        std::string bytes, message;
    } cases[] = {
        {"a.wav", "", path + " is not a valid wavefile !"},
        {"a.wav", Aiff(Common(1, 16) + Sound("\0\0"s)), path + " is not a valid wavefile !"},
        {"a.wav", Wav(Format(1, 1, 16)), path + " is not a valid wavefile !"},
        {"a.wav", Wav(Format(1, 3, 16) + data), "More than 2 channels are not supported."},
        {"a.wav", Wav(Format(1, 1, 16) + Chunk("data", "")), "The Audio-File doesn't contain any data."},
        {"a.wav", Wav(Format(1, 0, 16) + data), "The Audio-File doesn't contain any data."},
        {"a.wav", Wav(Format(1, 1, 48) + data), "The Audio-File has more than 32 Bit resolution."},
        {"a.wav", Wav(Format(85, 2, 0) + data), notSupported},
        {"a.wav", Wav(Format(1, 1, 0) + data), notSupported},
        {"a.wav", Wav(Format(3, 1, 64) + data), "The Audio-File has more than 32 Bit resolution."},
        {"a.wav", Wav(Format(1, 1, 16, 100'000'000) + data), "The file " + path + " seems to be corrupt !"},
        {"a.aif", Aiff(Sound("\0\0"s)), "The file " + aiffPath + " seems to be corrupt !"},
        {"a.aif", Aiff(Common(1, 16)), "Corrupt - no SSND Chunk found."},
        {"a.aif", Aiff(Common(1, 16, "ima4") + Sound("\0\0"s), "AIFC"),
         "The format of " + aiffPath + " is currently not supported."},
        {"a.txt", "text", folder.native + "/a.txt is no WAV, AIFF or SD2 file!"},
    };
    for (const auto& c : cases) EXPECT_EQ(ErrorOf(c.name, c.bytes), c.message);
}

TEST_F(SoundFile, SavesWhatItLoads) {
    TAudioBuf source(true, false, 32, 2, 48000, 300'000, 4);
    // The channels take turns, so each frame has one sample set. The peak of 1.5 lies beyond full
    // scale on purpose, to show that saving limits it.
    for (int i = 0; i < source.length; ++i) source.SetSample(i, std::sin(static_cast<float>(i) * 0.01f) * 1.5f, i % 2);
    const SampleLoop loop = {.loopOn = true, .loopAlternate = true, .loopStart = 100, .loopEnd = 2000, .baseNote = 48};
    const auto analysis = TAudioAnalysis::Create(source);
    for (const char* name : {"a.wav", "a.aif"}) {
        // Save must replace a file that already exists, which CreateSilentFile doesn't do.
        folder.Write(name, "old");
        TAudioFile::Save(Name(name), source, loop, analysis.get());
        const auto file = TAudioFile::OpenForRead(Name(name));
        EXPECT_EQ(file->sampleRate, 48000);
        EXPECT_EQ(file->frameCount, 300'000);
        EXPECT_TRUE(file->loopOn && file->loopAlternate);
        EXPECT_EQ(file->loopStart, 100);
        EXPECT_EQ(file->loopEnd, 2000);
        EXPECT_EQ(file->baseNote, 48);
        // Has to stop the test here, because the next line follows the pointer.
        ASSERT_TRUE(file->analysis);
        EXPECT_EQ(file->analysis->GetMarkers(), analysis->GetMarkers());
        TAudioBuf back(true, false, 32, 2, 48000, 300'000, 0);
        file->LoadInto(back);
        for (int i = 0; i < source.length; ++i) {
            const float limited = std::clamp(source.GetSample(i, i % 2), -1.0f, 1.0f);
            // The tolerance is about two steps of a 16-bit sample, 2 / 32768, which leaves room
            // for rounding on the way out and back.
            ASSERT_NEAR(back.GetSample(i, i % 2), limited, 1.0 / 16000) << i;
        }
    }
}

TEST_F(SoundFile, WritesTheUsualHeaders) {
    TAudioFile::CreateSilentFile(Name("a.wav"), 1);
    const std::string wav = folder.Read("a.wav");
    // The headers take 12 + 24 + 68 + 8 = 112 bytes for the file, format, loop and data. 1024 mono
    // frames of 2 bytes make 2048. The size in the file header leaves out its own first 8 bytes,
    // hence 104.
    EXPECT_EQ(wav.size(), 112 + 2048u);
    EXPECT_EQ(wav.substr(0, 44), "RIFF" + Number(104 + 2048, 4) + "WAVE" + Format(1, 1, 16) + "smpl" + Number(60, 4));
    EXPECT_EQ(wav.substr(84, 12), Number(255, 4) + Number(0, 4) + Number(1022, 4));
    EXPECT_EQ(wav.substr(104, 8), "data" + Number(2048, 4));
    folder.Write("a.wav", "mine");
    TAudioFile::CreateSilentFile(Name("a.wav"), 1);
    // An existing file must be left as it is, or a recording could be wiped by silence.
    EXPECT_EQ(folder.Read("a.wav"), "mine");

    TAudioFile::CreateSilentFile(Name("a.aif"), 2);
    const std::string aiff = folder.Read("a.aif");
    // Two channels of 1024 frames take 4096 bytes. The samples start at 108, since the sound chunk
    // begins at 92 and has 16 bytes before them. Eight of those count towards its size, which
    // explains the + 8 below.
    EXPECT_EQ(aiff.size(), 108 + 4096u);
    EXPECT_EQ(aiff.substr(0, 12), "FORM" + Number(100 + 4096, 4, true) + "AIFF");
    EXPECT_EQ(aiff.substr(12, 26), "COMM" + Number(18, 4, true) + Number(2, 2, true) + Number(1024, 4, true) +
                                       Number(16, 2, true) + "\x40\x0e\xac\x44\0\0\0\0\0\0"s);
    EXPECT_EQ(aiff.substr(92, 8), "SSND" + Number(4096 + 8, 4, true));
}

TEST_F(SoundFile, RecordsBlocks) {
    for (const char* name : {"a.wav", "a.aif"}) {
        for (const int bits : {8, 16, 24, 32}) {
            auto file = TAudioFile::OpenForWrite(Name(name), bits, 1, 44100);
            TAudioBuf* block = file->StartRecording(512);
            // The last block is filled in part: 512 + 512 + 101 = 1125 frames, and the loaded file
            // must have just that many.
            for (int frames : {512, 512, 101}) {
                // Half of full scale in every width, as the block wants it.
                for (int i = 0; i < 512; ++i) {
                    const float half = 0.5f;
                    uint8_t* sample = block->SampleAddress(i, 0);
                    std::memset(sample, 0, block->BytesPerSample());
                    if (bits == 32) {
                        std::memcpy(sample, &half, 4);
                    } else {
                        // The highest byte comes last in the block, even for AIFF, and 0x40 there
                        // is half of full scale. This holds for 8 bits too, where the block is
                        // signed although a WAV file isn't, so AppendRecording has to convert.
                        sample[block->BytesPerSample() - 1] = 0x40;
                    }
                }
                file->AppendRecording(frames);
            }
            // The recording is still open at this point, so after each append the file has to be
            // complete and readable, with correct sizes in its headers.
            EXPECT_EQ(Load(name, folder.Read(name)), Values(1125, 0.5f)) << name << bits;
        }
    }
}

TEST_F(SoundFile, SaysWhenARecordingHasTheLargestSize) {
    auto file = TAudioFile::OpenForWrite(Name("a.wav"), 16, 2, 44100);
    file->StartRecording(512);
    try {
        // 2^30 frames of 4 bytes are 2^32 bytes, just too many. The block holds 512 frames, so the
        // size must be refused before any samples are taken from it.
        file->AppendRecording(1 << 30);
        FAIL();
    } catch (const std::logic_error& error) {
        EXPECT_NE(std::string(error.what()).find("can't be larger than 4 GB"), std::string::npos) << error.what();
    }
}

TEST_F(SoundFile, GivesPlainNumbersToImporters) {
    const auto half = "\0\0\0\x3f"s, minusTwo = "\0\0\0\xc0"s;
    // Integers keep the stored number at 8, 16 and 32 bits, so 8-bit WAV gives 128 for silence. 24
    // bits move up by 8, which turns 1 into 256. Float samples are scaled to 32 bits and limited:
    // -2 becomes INT32_MIN. ReadFloat doesn't limit and returns -2.
    const struct {
        const char* name;
        std::string bytes;
        int32_t integers[2];
        float floats[2];
    } cases[] = {
        {"a.wav", Wav(Format(1, 2, 8) + Chunk("data", "\x80\xff"s)), {128, 255}, {0, 127 / 128.0f}},
        {"a.aif", Aiff(Common(2, 8) + Sound("\x80\x7f"s)), {-128, 127}, {-1, 127 / 128.0f}},
        {"a.wav", Wav(Format(1, 2, 16) + Chunk("data", "\0\x80\1\0"s)), {-32768, 1}, {-1, 1 / 32768.0f}},
        {"a.wav", Wav(Format(1, 2, 24) + Chunk("data", "\1\0\0\0\0\x40"s)), {256, 0x40000000}, {0x1p-23f, 0.5f}},
        {"a.wav", Wav(Format(1, 2, 32) + Chunk("data", "\1\0\0\0\0\0\0\x40"s)), {1, 0x40000000}, {0x1p-31f, 0.5f}},
        {"a.wav", Wav(Format(3, 2, 32) + Chunk("data", half + minusTwo)), {0x40000000, INT32_MIN}, {0.5f, -2}},
    };
    for (const auto& c : cases) {
        folder.Write(c.name, c.bytes);
        AudioFileStream stream(Name(c.name));
        int32_t left[2], right[2];
        float floats[2];
        // Asks for two frames where the file has one, so the stream must cope with the shortfall.
        // The second elements aren't checked.
        stream.ReadInt(left, right, 2);
        // Reading has moved the position, and ReadFloat has to start at the same frame again.
        stream.SeekFrame(0);
        stream.ReadFloat(floats, floats + 1, 1);
        EXPECT_EQ(left[0], c.integers[0]);
        EXPECT_EQ(right[0], c.integers[1]);
        EXPECT_EQ(floats[0], c.floats[0]);
        EXPECT_EQ(floats[1], c.floats[1]);
    }
}

// Whatever a file holds, it loads or is refused.
TEST_F(SoundFile, SurvivesDamagedFiles) {
    // The file is short because the loops below load it once for each byte of its length and
    // thousands of times more.
    TAudioBuf source(true, false, 32, 2, 44100, 60, 0);
    const auto analysis = TAudioAnalysis::Create(source);
    std::mt19937 random(1);
    for (const char* name : {"a.wav", "a.aif"}) {
        TAudioFile::Save(Name(name), source, {}, analysis.get());
        const std::string good = folder.Read(name);
        // Cuts the file at each length from 0 upwards. The returned text doesn't matter. What
        // counts is that loading ends in a result or a std::logic_error.
        for (size_t length = 0; length < good.size(); ++length) ErrorOf(name, good.substr(0, length));
        const char bytes[] = {0, 1, 0x7f, '\x80', '\xff'};
        // Starts behind the four letters that open the file, because damage there would have it
        // refused before the rest is looked at. The five values are the extremes of signed and
        // unsigned bytes, put into sizes and counts one at a time.
        for (size_t at = 4; at < 116; ++at) {
            for (const char byte : bytes) {
                std::string bad = good;
                bad[at] = byte;
                ErrorOf(name, bad);
            }
        }
        for (int i = 0; i < 3000; ++i) {
            std::string bad = good;
            // Four random bytes change together, which reaches combinations and later chunks that
            // the loop above leaves out. The fixed seed repeats the same files on each run.
            for (int n = 0; n < 4; ++n) bad[random() % bad.size()] = static_cast<char>(random());
            ErrorOf(name, bad);
        }
    }
}

}  // namespace
