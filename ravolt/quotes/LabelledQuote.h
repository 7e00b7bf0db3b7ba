// One quote behind cells that each show a field with its name: what they read, how they are drawn and how long a change marks them. Owned
// by a single-quote pane or a snapshot bar, which knows where the cells are.
#pragma once
#include "ravolt/grid/CellPainter.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/QuoteRecord.h"

#include <map>

struct LabelledLook {
    GridColors colors;
    FieldStyle style;
    bool abbreviations = true;
    bool alignFractions = true; // for cells that stand above each other
};

class LabelledQuote {
public:
    using Listener = std::function<void(const FieldChangeSet&)>; // cells of these fields look different now

    explicit LabelledQuote(Listener listener);

    bool Open(const std::string& expression, int32_t storedLastDay = 0); // see LastDay
    const QuoteRecord& Row() const { return *m_row; }
    void SetShownFields(std::span<const FieldId> fields) { m_rows.SetShownFields(fields); }
    void ExpireFlashes(uint32_t now); // every second

    GridCell ValueCell(FieldId field, const LabelledLook& look) const;
    // The label is as wide as those of its column, as long as the value has room; then as narrow as it can be; then it is left out.
    void Draw(CellPainter& painter, const CRect& rect, FieldId field, const LabelledLook& look, int columnLabelWidth = 0) const;
    static int LabelWidth(const CellPainter& painter, FieldId field, bool abbreviated);

private:
    void OnChange();

    Listener m_listener;
    LiveRows m_rows{[this] { OnChange(); }};
    std::optional<QuoteRecord> m_row{m_rows}; // another one for each symbol, since it keeps the day on which that ends
    std::map<FieldId, uint32_t> m_markEnds;   // tick counts; unlike in a sheet each field has its own
    bool m_wasReady;
};

// Measures texts without a window.
class FontRuler {
public:
    explicit FontRuler(const LOGFONT& font) : m_font(font) {}
    const CellPainter& operator*() const { return m_painter; }
    const CellPainter* operator->() const { return &m_painter; }

private:
    struct MemoryDC : CDC {
        MemoryDC() { CreateCompatibleDC(); }
    };
    CFont m_font;
    MemoryDC m_dc;
    CellPainter m_painter{m_dc, m_font};
};
