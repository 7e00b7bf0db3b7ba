// Writes the fields of the text forms. An absent value leaves its field empty, so that all later fields keep their places.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

using MaybeNumber = std::optional<double>;

class VeskText {
public:
    explicit VeskText(uint32_t outputFlags) : m_flags(outputFlags) {}

    // Without a separator.
    VeskText& Raw(std::string_view text);
    VeskText& Char(char character);
    VeskText& FlagByte(uint8_t status);
    VeskText& CommaHead(int number, std::string_view symbol);
    VeskText& TextHead(char letter, std::string_view symbol);

    // With it.
    VeskText& Separator(int count = 1);
    VeskText& Int(MaybeNumber value);
    VeskText& Unsigned(MaybeNumber value);
    VeskText& Double(MaybeNumber value);
    VeskText& WholeNumber(MaybeNumber value);
    VeskText& Price(MaybeNumber price, char baseCode);
    VeskText& String(std::string_view text);
    VeskText& CodeChar(uint8_t code);
    VeskText& TickByte(uint8_t byte);
    VeskText& DateAndTime(std::optional<int64_t> time, int offsetMinutes); // two fields

    const std::string& Text() const { return m_text; }
    // Both add a zero that is not counted, and give 0 when the text does not fit.
    int CopyTo(std::span<uint8_t> buffer) const;
    int EndLine(std::span<uint8_t> buffer);

private:
    VeskText& Value(std::string_view text); // only when the flags ask for values

    uint32_t m_flags;
    std::string m_text;
};

std::string_view EntitledText(std::string_view text); // "Not Auth" in its place when the account may not pass it on

// The forms of a notice: comma, binary or text.
struct MessageRecord;
int MakeMessageVesk(const MessageRecord& message, std::string_view symbol, char letter, uint32_t outputFlags, std::span<uint8_t> buffer);
