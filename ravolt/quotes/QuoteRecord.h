// One row of a sheet: a symbol with its position and comments, a subtotal, the total or a divider. Owned by the sheet.
#pragma once
#include "ravolt/base/LastDay.h"
#include "ravolt/grid/GridColors.h"
#include "ravolt/quotes/LiveRows.h"
#include "ravolt/quotes/Position.h"

#include <memory>

class StreamData;

enum class QuoteRowKind { Quote = 0, Subtotal = 1, Total = 2, Divider = 3 };
constexpr char kTotalWord[] = "Total", kSubtotalWord[] = "Subtotal", kDividerWord[] = "Divider";

class QuoteRecord : public LiveRow {
public:
    explicit QuoteRecord(LiveRows& rows, QuoteRowKind kind = QuoteRowKind::Quote);
    ~QuoteRecord() override; // leaves the sums that it is counted in

    bool OpenMapped(const std::string& text, bool createSet = true); // Open; a composite symbol shows its own name and title
    std::string GetExpr(bool full = false) const override;
    std::string GetTitle() const override;
    bool IsOption(const std::string& name) const; // "XYZ JAN100C" is "XYZ AT", too
    QuoteRowKind Kind() const { return m_kind; }
    bool IsQuote() const { return m_kind == QuoteRowKind::Quote; }
    bool IsSum() const { return m_kind == QuoteRowKind::Total || m_kind == QuoteRowKind::Subtotal; }

    const Position& GetPosition() const { return m_position; }
    bool MayEditPosition() const { return GetSet() || m_position.IsHeld(); } // also when the contract is over
    void EnterPosition(Position position);                                   // as the user has changed it
    void SetPosition(const Position& position);                              // without shares there is none; the sums follow

    // A contract's name means the next one of that name later. So the row keeps the day on which its own ends, and gives up its quote then.
    bool HasExpired() const { return m_lastDay.IsOver(); }
    int32_t StoredLastDay() const { return m_lastDay.Stored(); }
    void KeepLastDay(int32_t stored) { m_lastDay = LastDay(stored); } // before Open
    bool FollowDay(); // after the market's midnight; true when the row shows something else now

    // The first comment is also a divider's text.
    std::string GetComment(FieldId field = Field::Comment) const;
    void SetComment(FieldId field, const std::string& text);
    void SplitComments(const std::string& text, char separator, bool skipEmpty);
    std::string JoinComments(char separator, bool skipEmpty) const;

    // What the user has entered for the row, which no list brings back.
    bool HasComments() const;
    bool HasEntries() const { return HasComments() || m_position.IsHeld(); }
    bool OutlivesHotList() const { return m_hotListSymbol.empty() || (IsQuote() && HasEntries()); } // its next renewal
    std::string FullName(const std::string& more = "") const; // for a question, as "IBM XB (IBM DEC26 110 Put)"
    std::string NameEntries() const;                          // for a question, as "the position in IBM"; empty without any
    std::string PositionText() const;                         // "200 shares at 75.00, stop 67.50"
    void CopyEntries(const QuoteRecord& from);
    void KeepPosition(const QuoteRecord& from); // of the same symbol; it stays with its contract, also after that one's end

    // The content of the row's block. Load may turn a subtotal into a divider, never a symbol into something else; link the totals after
    // it.
    void Save(StreamData& stream) const;
    virtual void Load(StreamData& stream);

    // After rows have been added or moved, or a subtotal has gone: once for all of them, in their order, null for an empty line. From then
    // on each row moves its subtotal and the total by its own difference; redraw those that are visible after a pump.
    static void LinkTotals(std::span<QuoteRecord* const> rows);
    bool IsFollowed(FieldId field) const;     // a sum: with everything that it counts there
    bool AddsUnfollowed(FieldId field) const; // an old value, to its sums

    std::optional<double> OwnNumber(FieldId field) const override;
    std::string OwnText(FieldId field) const override; // a comment; for a sum without a number, the currencies that have none in common
    std::string Label() const override;                // "Total", "Subtotal", or a divider's text behind a "#"

    RowColors m_colors;
    int m_ownLine = -1;                          // before the sheet was sorted; none for a row that has come since
    int m_hotListRank = 0;                       // from 1
    std::string m_hotListSymbol, m_hotListValue; // as the list writes them; no symbol in rows that the user has typed

protected:
    void ApplyChanges(FieldChangeSet& changed) override;
    void OnSetChanged() override;

    std::string m_knownTitle; // of an option in a montage, which tells what it was when it is over

private:
    void TakeUntypedPrices();
    std::optional<ETime> DayToCount() const;
    ETime SharesDayOf(std::optional<double> entered, ETime shown) const;
    void FollowSplitsAndRolls();
    void FollowRoll();
    bool GoesOnToNext() const; // a name such as "ES 1!"
    std::string ContractBehindName() const;
    bool RecomputePosition(); // true when a figure has changed
    void Recount();
    void Count(const Totals& share);

    QuoteRowKind m_kind;
    std::string m_mappedExpr, m_mappedTitle;
    std::vector<std::string> m_comments;
    Position m_position;
    std::string m_toldContract; // that the name means now, while the position is still that of another one
    LastDay m_lastDay;
    uint8_t m_priceType = kPriceUndefined;                 // of the quote when it was last known; older versions read prices in its units
    std::optional<std::array<int32_t, 2>> m_untypedPrices; // basis and stop of a file that leaves their type to the quote
    bool m_hasSplit = false;                               // since its fields were last told as changed
    std::optional<PositionFigures> m_figures;
    Totals m_counted;                            // what the sums hold of this row
    std::shared_ptr<Totals> m_subtotal, m_total; // those that it is counted in; a subtotal or total row has its own in m_total
};
