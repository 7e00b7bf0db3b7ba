// Rows that follow a quote, and the road from a change of the quote to the window: a row notes what changed, the window is told once,
// and at its own pace it pumps all changes. The cost follows the rows that changed, never the number of rows.
#pragma once
#include "client/include/SnapshotSet.h"
#include "ravolt/base/FieldChangeSet.h"
#include "ravolt/grid/SortRuns.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/Pivots.h"

#include <functional>
#include <list>
#include <map>
#include <optional>
#include <span>

class LiveRows;

// Owns its set. Owned by a window, which destroys it before its LiveRows.
class LiveRow : private ISSSetSink {
public:
    static constexpr int kLongestText = 256; // of a field, with its end

    explicit LiveRow(LiveRows& rows);
    ~LiveRow() override;
    LiveRow(const LiveRow&) = delete;
    LiveRow& operator=(const LiveRow&) = delete;

    // False when the client library refuses; the expression is kept for Restore.
    bool Open(const std::string& expression, bool createSet = true);
    void Release(); // gives the set back and keeps the expression
    bool Restore(); // true when the row has a set afterwards
    void Refresh(); // asks the service for everything again

    SnapshotSet* GetSet() const { return m_set; } // null: released, refused or never opened
    const std::string& GetOpenedExpr() const { return m_expression; }
    virtual std::string GetExpr(bool full = false) const; // as the set writes a known symbol, else as it was opened
    virtual std::string GetTitle() const;
    const Pivots& GetPivots() const { return m_pivots; }
    bool IsFlashing(FieldId field) const { return m_flashing.Contains(field); }
    const FieldChangeSet& GetNews() const { return m_news; } // at the last pump: shown fields that had another value before

    // The fields that no set has: positions, comments, ranks, an option's analytics. Money and prices as values, percentages and
    // volatilities as they are shown (12.5).
    virtual std::optional<double> OwnNumber(FieldId) const { return std::nullopt; }
    virtual std::string OwnText(FieldId) const { return ""; }
    virtual std::string Label() const { return ""; } // in place of symbol and title, for a row that is no quote
    void MarkChanged(FieldId field);                 // one of these has a new value, which the next pump tells and flashes

    int m_line = -1; // for the window: where it shows the row

protected:
    virtual void ApplyChanges(FieldChangeSet& /*changed*/) {} // at the pump; adds the fields that follow from those in it
    virtual void OnSetChanged() {}                            // a set has come or gone

private:
    friend class LiveRows;
    void OnUpdate(SnapshotSet*, uint8_t count, const uint8_t* ids) override;
    void DeleteSet();
    void FindNews(const FieldChangeSet& changed);

    LiveRows& m_rows;
    SnapshotSet* m_set = nullptr;
    std::string m_expression;
    Pivots m_pivots;
    FieldChangeSet m_pending, m_news, m_flashing;
    std::map<FieldId, SortKey> m_known; // what the shown fields read at the last pump
    uint32_t m_flashEnd = 0;
    std::list<LiveRow*>::iterator m_amongAll;
    std::optional<std::list<LiveRow*>::iterator> m_amongPending, m_amongFlashing;
};

class LiveRows {
public:
    static constexpr uint32_t kFlashMs = 3000;
    using Visitor = std::function<void(LiveRow&, const FieldChangeSet&)>; // may delete rows

    // Called at every notice of a set. The window counts it and arms its timer, or pumps at once.
    explicit LiveRows(std::function<void()> onChange) : m_onChange(std::move(onChange)) {}
    LiveRows(const LiveRows&) = delete;
    LiveRows& operator=(const LiveRows&) = delete;

    // Only these flash, and all sets, also later ones, hold the server-defined ones among them.
    void SetShownFields(std::span<const FieldId> fields);

    bool HasChanges() const { return !m_pending.empty(); }
    void Pump(uint32_t now, const Visitor& changed);        // each changed row once, with all that changed; `now` is the tick count
    void ExpireFlashes(uint32_t now, const Visitor& ended); // with the fields that flashed

private:
    friend class LiveRow;
    void NoteChange(LiveRow& row);

    std::function<void()> m_onChange;
    std::vector<FieldId> m_shownFields, m_serverFields; // ascending
    std::list<LiveRow*> m_all, m_pending;
    std::list<LiveRow*> m_flashing; // the first ends first
};
