// How blocks of the record protocol are coded on their way: run-length coded, or imploded with every byte turned. The 20-byte head
// stays plain and tells how. A block's own time word gives the settings, so both ends agree without exchanging anything.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

enum RecordCoding { kPlain = 0, kRunLength = 1, kImploded = 2 };

// A whole block, head included. What the asked coding cannot shorten goes in the next simpler one.
std::vector<uint8_t> CodeBlock(std::span<const uint8_t> block, RecordCoding coding);
// The plain block; empty when it is damaged.
std::vector<uint8_t> DecodeBlock(std::span<const uint8_t> block);

// The steps, for callers with buffers of their own. All answer the bytes written, 0 when they refuse.
size_t RotateBytes(std::span<const uint8_t> in, std::span<uint8_t> out, int count, bool invert);
size_t UnrotateBytes(std::span<const uint8_t> in, std::span<uint8_t> out, int count, bool invert);
size_t ImplodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out);
size_t ExplodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out);
size_t RunLengthEncodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out);
size_t RunLengthDecodeBlock(std::span<const uint8_t> block, std::span<uint8_t> out);
size_t ScrambleBlock(std::span<const uint8_t> block, std::span<uint8_t> out, int mode); // run-length coded or unchanged
size_t UnscrambleBlock(std::span<const uint8_t> block, std::span<uint8_t> out);
