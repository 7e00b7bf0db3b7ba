// A table's record set, where its window stands, and the visible rows as they were last read. Painting and clicks go by those rows, so
// that they read nothing and mean what the user sees, however many records have come since. Owned by the view.
#pragma once
#include "client/include/RecordSpan.h"
#include "client/include/TRecordSet.h"
#include "ravolt/table/TableColumns.h"

#include <functional>
#include <memory>
#include <string>

struct TableRow {
    int32_t record = 0;
    bool exists = false, fractional = false;
    ETrade tick;                    // in time and sales
    std::vector<std::string> texts; // one for each of the mode's ColumnKinds
};

class TableRecords : private ITRecSetSink {
public:
    TableRecords(TableMode mode, std::function<void()> onChange); // it must not read inside the call
    virtual ~TableRecords() = default;

    // Takes the set over. One that ends at a time of the past begins there, and follows no new records.
    void Adopt(TRecordSet* set, const std::string& symbol, bool endsInPast);
    void Release();
    const TRecordSet* Set() const { return m_set.get(); }
    std::optional<RecordSpan> Loaded() const { return m_set ? LoadedRecords(*m_set) : std::nullopt; }

    void SetWholeRows(int count); // one more is read, for the line that the window's edge cuts
    void Read();
    const TableRow& Row(int line) const; // the newest is in line 0
    int32_t RecordAt(int line) const { return m_shownTop - line; }

    // These take effect at the next Read. At the newest record the table follows those that come; anywhere else it stands still.
    void ScrollBy(int records); // positive: to newer ones
    void ScrollTo(int32_t top); // also to records that have yet to be fetched
    void ScrollToNewest() { m_heldTop.reset(); }
    void ScrollToOldest();
    bool StandsStill() const { return m_heldTop || (m_set && m_set->IsHistoric()); }
    void Center(RecordSpan records);

    std::optional<int32_t> RecordFrom(ETime time) const;                    // that holds the time, or the next
    std::optional<RecordSpan> RecordsBetween(ETime begin, ETime end) const; // without the end

private:
    struct SetDeleter {
        void operator()(TRecordSet* set) const;
    };
    void OnChange(TRecordSet*, int, int32_t, int32_t) override;
    void FindHeldTick();
    void PlaceWindow();
    void ReadRow(TableRow& row) const;
    std::string TextOf(const TableColumnKind& kind, int16_t field, int32_t record, const ETrade& tick) const;

    const TableMode m_mode;
    const std::function<void()> m_onChange;
    std::unique_ptr<TRecordSet, SetDeleter> m_set;
    std::string m_symbol;
    std::vector<int16_t> m_fields;    // for each of the mode's ColumnKinds
    std::optional<int32_t> m_heldTop; // none: it follows the newest record
    int32_t m_shownTop = 0;
    int m_wholeRows = 1;
    bool m_placing = false;
    std::vector<TableRow> m_rows;
};
