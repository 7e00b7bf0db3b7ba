// The lines of a quote sheet, without a window. It owns the rows; a line without one is empty. Rows that come in a list get their quotes
// bit by bit, so that thousands of them never hold the program up.
#pragma once
#include "ravolt/grid/SortRuns.h"
#include "ravolt/quotes/QuoteRecord.h"

#include <chrono>
#include <span>

class SheetRows {
public:
    using Row = std::unique_ptr<QuoteRecord>;
    static constexpr int kMostLines = INT16_MAX;

    using Maker = std::function<Row(LiveRows&, QuoteRowKind)>; // for a window with a class of rows of its own

    explicit SheetRows(std::function<void()> onChange, Maker maker = {}) : m_live(std::move(onChange)), m_maker(std::move(maker)) {}
    LiveRows& Live() { return m_live; }

    int Count() const { return int(m_rows.size()); }
    QuoteRecord* At(int line) const { return line >= 0 && line < Count() ? m_rows[size_t(line)].get() : nullptr; }
    QuoteRecord* QuoteAt(int line) const;     // null unless it is a symbol
    int LineOf(const QuoteRecord* row) const; // also of one that may have gone; -1: it has, or is null
    std::string Label(int line) const;        // the text from which Make makes such a row
    bool HasTotal() const { return m_hasTotal; }
    bool HasGroups() const { return m_hasGroups; } // subtotals or dividers
    bool IsBlank() const;                          // nothing but empty lines
    bool HasEntries() const;                       // positions or comments of symbols
    int CountOwnSymbols() const;                   // beside those of a hot list
    std::string NameEntries() const;               // which of them, for a question; empty without any

    // From "Total", "Subtotal", "Divider:text" or a symbol, which has no quote yet. Null for an empty text.
    Row Make(const std::string& text);
    Row MakeDivider(const std::string& text);
    Row MakeSum(const std::string& written); // from "total" or "subtotal" as the user writes them; null for anything else

    // A null row is an empty line. A second total and a symbol that the service refuses change nothing.
    bool Put(int line, Row row);
    bool Insert(int line, Row row);
    void Insert(int line, std::vector<Row> rows);
    void Assign(std::vector<Row> rows);
    void KeepPositions(std::span<const Row> rows) const;             // rows that are to replace these get those of the same symbols
    std::vector<Row> TakeAll() { return std::exchange(m_rows, {}); } // Assign must follow
    void Delete(int line);
    void Move(int from, int to);
    void Sort(FieldId field, bool ascending); // no row passes a subtotal or a divider
    void Sort(const std::function<SortEntry(const QuoteRecord&)>& entryOf, bool ascending);
    void NoteOrder();                  // before a sort, so that RestoreOrder can end it
    void RestoreOrder();               // rows that have come since stand at the end
    std::vector<int> OwnLines() const; // of all rows, in the noted order; -1 for one that has come since
    void SetOwnLines(std::span<const int> lines);
    static SortEntry EntryOf(const QuoteRecord& row, SortKey key); // ties go by its symbol

    void Release(); // the rows stay, and new ones wait too
    void Resume() { m_released = false, m_waiting = true; }
    bool IsReleased() const { return m_released; }
    bool HasWaitingRows() const { return m_waiting && !m_released; }
    bool IsLookingUp() const;                                // some symbols, so a sort knows no place for them yet
    int CountUnknownPositions(const QuoteRecord& sum) const; // that it lacks, since their symbols aren't found
    // The row, or one that it sums up, if the data server has no prices of it now.
    const QuoteRecord* FindUnfollowed(const QuoteRecord& row, FieldId field) const;
    bool FollowDay(); // each second: contracts whose last day is over give up their quotes; true when a row shows something else now
    // From that line on, and round. What can be no symbol goes, and is named in the answer.
    std::vector<std::string> OpenWaitingRows(int firstLine, std::chrono::milliseconds budget);

private:
    Row NewRow(QuoteRowKind kind) { return m_maker ? m_maker(m_live, kind) : std::make_unique<QuoteRecord>(m_live, kind); }
    bool Admit(QuoteRecord* row, const QuoteRecord* replaced);
    void Settle();
    std::span<const Row> SummedBy(const QuoteRecord& sum) const;
    void Renumber();

    LiveRows m_live;
    Maker m_maker;
    std::vector<Row> m_rows;
    std::vector<int> m_ownEmptyLines; // in the noted order
    bool m_hasTotal = false, m_hasGroups = false;
    bool m_released = false, m_waiting = false;
    ETime m_marketDay; // for which the contracts have been looked through
};
