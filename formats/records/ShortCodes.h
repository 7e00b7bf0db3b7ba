// What the writer and the reader of short records must agree on.
#pragma once
#include "formats/records/FieldIds.h"

#include <span>

namespace shortform {

// clang-format off
enum SecondByte : uint8_t { kWithLetter = 0x80, kFullHead = 0x40, kLowerCode = 0x20, kCodeBits = 0x1F, kNoCode = 31 };
enum ThirdByte : uint8_t { kMarked = 0x40, kLengthBits = 0x3F };
enum FourthByte : uint8_t { kWithId = 0x80, kTailShift = 5, kBriefStamp = 0x18, kWithLast = 1, kWithBid = 2, kWithAsk = 4 };
enum LastFlags : uint16_t { kVolumeFollows = 0x4000, kChangeFollows = 0x8000 };
enum FirstSection : uint8_t {
    kFirstSection = 0x81, kDayPrices = 2, kRangePrices = 4, kSettlement = 8, kFirstCount = 0x10, kSecondCount = 0x20, kStatus = 0x40
};
enum Group : uint8_t { kValues = 0x80, kPrices = 0xA0, kNumbers = 0xC0, kTexts = 0xE0, kGroupBits = 0xE0, kFirstItem = 0x10 };
// clang-format on
constexpr size_t kFlagsAt = 3, kLengthAt = 10;
constexpr uint8_t kTailWidths[] = {0, 1, 2, 4};

enum class NumberType : uint8_t { Any, Time, Real };
struct Code {
    uint8_t code;
    fields::Id id;
    NumberType type = NumberType::Any;
};
std::span<const Code> CodesOf(uint8_t group); // kFirstSection has those of its counts
const Code* FindCode(uint8_t group, uint8_t code);

} // namespace shortform
