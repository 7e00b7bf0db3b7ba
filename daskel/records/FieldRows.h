// The fields of a record kind as a table. Loading, merging, comparing and the typed form all walk its rows.
#pragma once
#include "formats/records/FieldIds.h"

#include <array>
#include <bit>
#include <cstddef>
#include <initializer_list>
#include <vector>

// How a field is kept, and the type in which it is written.
enum class Cell : uint8_t {
    Price,      // written in units of the record's base code
    PriceBlock, // written whole, with size, time and exchange
    // Parts of the price that the row's `of` names. A new price takes the parts of the old one away.
    Size,
    PriceTime,
    Venue,
    // Numbers.
    Whole,
    Unsigned,
    Volume, // a whole number without sign
    Byte,
    Real,
    Eighths, // a real that whole-number fields give in these units
    Thousandths,
    Time, // only a valid one is taken
    Date,
    RealTwin, // the number `of` again, as a double
    Echo,     // the price `of` again; only written
    // Texts.
    Text,
    EntitledText,
    Home, // the name of the listing exchange, which gives its letter
    // What every record has a member for.
    Letter,
    Symbol,
    BaseCode,
    SubType,
    Status,
    TradeStamp,
    UpdateStamp,
    TickCount,
    TickHistory,
    DelayedCode,
    RecordId,
    NetChange
};

constexpr bool IsPrice(Cell cell) { return cell <= Cell::PriceBlock; }
constexpr bool IsPricePart(Cell cell) { return cell >= Cell::Size && cell <= Cell::Venue; }
constexpr bool IsNumber(Cell cell) { return cell >= Cell::Whole && cell <= Cell::Date; }
constexpr bool IsText(Cell cell) { return cell >= Cell::Text && cell <= Cell::Home; }

struct FieldRow {
    enum Trait : uint8_t {
        Quiet = 1,  // left out of the typed form, unless the kind loses nothing
        Rare = 2,   // its change sends the whole record
        Extras = 4, // belongs to one update: the next one takes it away
        Derived = 8 // follows from others and never comes with them, so updates that pass through get it added
    };
    fields::Id id;
    Cell cell;
    uint8_t traits = 0;
    fields::Id of{};
};

// One bit for each row of a table.
class RowSet {
public:
    static constexpr int kMostRows = 128;

    bool Has(int row) const { return row >= 0 && m_words[size_t(row) / 64] >> (row % 64) & 1; }
    void Add(int row) { m_words[size_t(row) / 64] |= uint64_t(1) << (row % 64); }
    void Remove(int row) { m_words[size_t(row) / 64] &= ~(uint64_t(1) << (row % 64)); }
    bool Any() const { return m_words[0] || m_words[1]; }
    RowSet operator&(RowSet other) const { return {m_words[0] & other.m_words[0], m_words[1] & other.m_words[1]}; }
    RowSet operator|(RowSet other) const { return {m_words[0] | other.m_words[0], m_words[1] | other.m_words[1]}; }
    RowSet Without(RowSet other) const { return {m_words[0] & ~other.m_words[0], m_words[1] & ~other.m_words[1]}; }

    template <class Visit> void ForEach(Visit visit) const {
        const auto words = m_words;
        for (size_t word = 0; word < words.size(); ++word)
            for (uint64_t bits = words[word]; bits; bits &= bits - 1) visit(int(word * 64) + std::countr_zero(bits));
    }

    RowSet() = default;

private:
    RowSet(uint64_t low, uint64_t high) : m_words{low, high} {}
    std::array<uint64_t, 2> m_words{};
};

// The rows of one kind in the order of its typed form, with the place of each value in a record.
class FieldTable {
public:
    enum Fidelity {
        RowsOnly,
        LosesNothing // fields without a row are kept too, and updates pass through as they came
    };
    struct Row : FieldRow {
        uint8_t place = 0; // among the record's prices, numbers or texts
        RowSet parts;      // the rows that name this one as their `of`
    };

    FieldTable(const std::vector<FieldRow>& rows, Fidelity fidelity, fields::Id last = fields::Last);

    int Find(unsigned id) const { return id < m_rowOfId.size() ? m_rowOfId[id] : -1; }
    const Row& operator[](int row) const { return m_rows[size_t(row)]; }
    int Count() const { return int(m_rows.size()); }
    RowSet Rows(std::initializer_list<fields::Id> ids) const; // with their parts

    const bool losesNothing;
    const fields::Id last; // the price whose moves are the ticks
    uint8_t prices = 0, numbers = 0, texts = 0;
    RowSet priceRows, valueRows, rareRows, extrasRows, derivedRows; // values are all but what every record has

private:
    std::vector<Row> m_rows;
    std::vector<int8_t> m_rowOfId;
};
