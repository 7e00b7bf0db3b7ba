#include "quillmod/include/ProxyPassword.h"

#include "outside/implode/implode.h"

#include <algorithm>
#include <cstring>

static constexpr int kDictionary = 1024;

namespace {

struct Buffers {
    const uint8_t* input;
    uint8_t* output;
    unsigned left, room;
    int32_t written = 0;
    bool overflowed = false;

    static unsigned Read(char* buffer, unsigned* size, void* user) {
        Buffers& own = *static_cast<Buffers*>(user);
        const unsigned count = std::min(*size, own.left);
        std::memcpy(buffer, own.input, count);
        own.input += count;
        own.left -= count;
        return count;
    }
    static void Write(char* buffer, unsigned* size, void* user) {
        Buffers& own = *static_cast<Buffers*>(user);
        own.overflowed |= *size > own.room;
        if (own.overflowed) return;
        std::memcpy(own.output + own.written, buffer, *size);
        own.written += int32_t(*size);
        own.room -= *size;
    }
    int32_t Result() const { return overflowed ? -1 : written; }
};

} // namespace

int32_t ProxyPassword::CompressBuffer(const uint8_t* input, uint8_t* output, int textMode, int32_t inputLength, int32_t outputCapacity) {
    if (!input || !output) return -2;
    Buffers buffers{input, output, unsigned(std::max(inputLength, 0)), unsigned(std::max(outputCapacity, 0))};
    Implode(Buffers::Read, Buffers::Write, &buffers, textMode ? kImplodeText : kImplodeBinary, kDictionary);
    return buffers.Result();
}

int32_t ProxyPassword::UnCompressBuffer(const uint8_t* input, uint8_t* output, int32_t inputLength, int32_t outputCapacity) {
    if (!input || !output) return -2;
    Buffers buffers{input, output, unsigned(std::max(inputLength, 0)), unsigned(std::max(outputCapacity, 0))};
    Explode(Buffers::Read, Buffers::Write, &buffers); // of a damaged text the part before the fault counts
    return buffers.Result();
}
