#include "ravolt/base/OwnSounds.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "ravolt/base/Profile.h"

#include <numbers>

namespace {

constexpr uint32_t kSamplesPerSecond = 22050;
constexpr const char* kHorn = "Horn.wav";

struct Note {
    double start, length; // seconds
    double hertz;
    double decay; // by which power of e it fades in a second
};
constexpr Note kHornNotes[] = {{0, 0.16, 392, 1}, {0, 0.16, 494, 1}, {0.2, 0.55, 523, 2}, {0.2, 0.55, 659, 2}};
constexpr Note kTillNotes[] = {{0, 0.08, 1568, 30}, {0.07, 0.7, 2093, 6}, {0.07, 0.7, 2637, 7}};

struct OwnSound {
    const char* fileName;
    std::span<const Note> notes;
    int overtones;
};
constexpr OwnSound kSounds[] = {{kHorn, kHornNotes, 5}, {"kaching.wav", kTillNotes, 2}};

std::vector<uint8_t> Render(const OwnSound& sound) {
    constexpr double kEdgeSeconds = 0.01, kLoudness = 34, kSilence = 128; // notes begin and end softly, else they click
    std::vector<double> wave;
    for (const Note& note : sound.notes) {
        const auto first = size_t(note.start * kSamplesPerSecond), count = size_t(note.length * kSamplesPerSecond);
        wave.resize(std::max(wave.size(), first + count));
        for (size_t i = 0; i < count; ++i) {
            const double time = double(i) / kSamplesPerSecond;
            const double level = std::min({1.0, time / kEdgeSeconds, (note.length - time) / kEdgeSeconds}) * std::exp(-note.decay * time);
            for (int n = 1; n <= sound.overtones; ++n)
                wave[first + i] += level * std::sin(2 * std::numbers::pi * note.hertz * n * time) / n;
        }
    }
    std::vector<uint8_t> samples;
    for (const double value : wave) samples.push_back(uint8_t(std::lround(std::clamp(kSilence + kLoudness * value, 0.0, 255.0))));
    return samples;
}

} // namespace

std::string HornSoundPath() { return PathJoin(GetSoundsFolder(), kHorn); }

// One that can't be written is no loss: the desktop's own sound takes its place.
void CreateOwnSounds() {
    for (const OwnSound& sound : kSounds)
        if (const std::string path = PathJoin(GetSoundsFolder(), sound.fileName); !FileExists(path))
            (void)WriteWaveFile(path, Render(sound));
}

bool WriteWaveFile(const std::string& path, std::span<const uint8_t> samples) {
    constexpr uint16_t kPcm = 1, kChannels = 1, kBytesPerSample = 1, kBitsPerSample = 8, kExtraBytes = 0;
    const auto chunk = [](const char* name, std::string_view content) {
        std::string size(4, '\0');
        Put32le(reinterpret_cast<uint8_t*>(size.data()), uint32_t(content.size()));
        return name + size + std::string(content) + std::string(content.size() % 2, '\0');
    };
    const auto text = [](std::span<const uint8_t> bytes) { return std::string(bytes.begin(), bytes.end()); };

    ByteWriter format, count;
    format.U16(kPcm);
    format.U16(kChannels);
    format.U32(kSamplesPerSecond);
    format.U32(kSamplesPerSecond * kBytesPerSample);
    format.U16(kBytesPerSample);
    format.U16(kBitsPerSample);
    format.U16(kExtraBytes);
    count.U32(uint32_t(samples.size()));
    return WriteWholeFile(path, chunk("RIFF", "WAVE" + chunk("fmt ", text(format.Bytes())) + chunk("fact", text(count.Bytes()))
                                                  + chunk("data", text(samples))));
}
