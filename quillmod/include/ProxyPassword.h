// The stored form of the proxy's password: bytes compressed with the implode coder.
#pragma once
#include <cstdint>

class ProxyPassword {
public:
    // Both answer the bytes written; -1 when they do not fit or the coder fails, -2 without a buffer.
    static int32_t CompressBuffer(const uint8_t* input, uint8_t* output, int textMode, int32_t inputLength, int32_t outputCapacity);
    static int32_t UnCompressBuffer(const uint8_t* input, uint8_t* output, int32_t inputLength, int32_t outputCapacity);
};
