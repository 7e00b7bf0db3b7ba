// The short record ("u"): how indices, spreads, funds and pings travel to clients that can read it. A head with the last price and the
// quote, a first section with the day's prices and the status, then groups of up to five items that carry their field as a code.
#pragma once
#include "formats/records/FieldIds.h"
#include "formats/records/LastRecType.h"
#include "formats/records/ShortItems.h"

// Its operations are called in the order in which they stand here; each may be left out.
class ShortWriter {
public:
    static constexpr size_t kLongestSymbol = 32, kStatusSize = 12;

    ShortWriter(std::span<uint8_t> buffer, std::string_view symbol, char baseCode, const RecordId& id, bool marked = false);

    void Last(const PriceField* last, std::optional<double> volume = {}); // none writes nothing
    void Quote(const PriceField* bid, const PriceField* ask);

    void DayPrices(const std::array<const PriceField*, 4>& openHighLowPrevious);
    void RangePrices(const std::array<const PriceField*, 5>& prices); // opening range, close, closing range; of a fund its second price
    void Settlement(const PriceField* price);
    void FirstCount(fields::Id id, std::optional<double> count, uint32_t date = 0); // volume, open interest or a ping's number
    void SecondCount(fields::Id id, std::optional<double> count, uint32_t date = 0);
    void Status(std::string_view twelveCharacters);

    // The items of one group follow each other; the field must have a code there.
    void EmptyGroup();
    void Value(fields::Id id, double value, uint32_t date = 0);
    void Price(fields::Id id, const PriceField& price);
    void Number(fields::Id id, double number);
    void Text(fields::Id id, std::string_view text);

    int Finish(); // the length; 0 when the record doesn't fit, -1 for a symbol that is empty or too long

private:
    void Mark(size_t at, uint8_t bits);
    void InFirstSection(uint8_t bit);
    uint8_t InGroup(uint8_t group, fields::Id id);

    std::span<uint8_t> m_buffer;
    ByteWriter m_out;
    bool m_badSymbol = false;
    size_t m_sectionAt = 0;
    uint8_t m_group = 0, m_nextItemBit = 0;
};

// Turns short records into typed ones.
class CShortCid {
public:
    enum class Side { DataManager, Host }; // their price blocks differ
    struct Letters {
        char letter = 0, subType = 0;
    };
    using LettersOf = Letters (*)(std::string_view symbol); // for a record that doesn't tell its own

    explicit CShortCid(Side side, LettersOf lettersOf = nullptr) : m_side(side), m_lettersOf(lettersOf) {}

    [[nodiscard]] bool Expand(std::span<const uint8_t> block, CLastRecType& record); // false for a damaged one
    bool HadStatus() const { return m_hadStatus; }                                   // the last one

private:
    Side m_side;
    LettersOf m_lettersOf;
    bool m_hadStatus = false;
};
