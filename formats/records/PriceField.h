// One price with what belongs to it, and the id of an update: the two things that typed records carry as blocks.
#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>

// Up to four characters, filled with zeros.
struct FourChars {
    std::array<char, 4> chars{};

    FourChars() = default;
    FourChars(std::string_view text) { text.copy(chars.data(), chars.size()); }
    std::string_view View() const {
        const std::string_view all(chars.data(), chars.size());
        return all.substr(0, all.find('\0'));
    }
    bool operator==(const FourChars&) const = default;
};

struct PriceField {
    enum Flags : uint8_t { HasValue = 1, HasSize = 2, HasExchange = 4, HasTime = 0x40 };

    double value = 0, size = 0;
    uint32_t time = 0, condition = 0;
    uint16_t extra16 = 0;
    uint8_t extra8 = 0, flags = 0;
    FourChars exchange, text;

    bool operator==(const PriceField&) const = default;
};

// The price blocks of typed records; a block that is too short leaves zeros.
PriceField Block68ToPriceField(std::span<const uint8_t> block);
PriceField Block69ToPriceField(std::span<const uint8_t> block);
std::array<uint8_t, 36> PriceFieldToBlock68(const PriceField& price);
std::array<uint8_t, 36> PriceFieldToHostBlock68(const PriceField& price); // hosts have the two texts the other way round

// What names one update of a record, so that a correction can find it.
struct RecordId {
    static constexpr uint8_t kValid = 1;

    uint32_t number = 0;
    uint16_t day = 0;
    uint8_t part = 0, flags = 0;
    uint32_t time = 0, stamp = 0, tail = 0;

    bool IsValid() const { return flags & kValid; }
    static RecordId Read(std::span<const uint8_t> block);
    std::array<uint8_t, 20> Write() const;
};
