// What the last keys and clicks in a quote sheet may have meant beside the row in its frame: another cell, as in tables, or the stock that
// the user has just typed. A member of the sheet. Rows are only compared; they may have gone.
#pragma once
#include "platform/ui/include/WndTypes.h"

#include <utility>

class QuoteRecord;

class SheetMeaning {
public:
    // ---- What he has done
    void NoteKey(UINT key, bool isCombined);    // with Shift or Ctrl; those that an editor takes don't count
    void NoteWayUp(const QuoteRecord* reached); // from a free line, while the stock that he has written last is still there
    void NoteTitleClick() { m_mayMeanOtherCell = true; }
    void NoteRowClick();
    void NoteComment(const QuoteRecord* row) { m_commented = row; }
    void NoteSymbol(const QuoteRecord* stock) { m_written = stock; } // before the frame has gone to the next line; null: a heading, say
    void NoteOtherSymbol() { m_written = nullptr; }                  // typed or clicked elsewhere
    void NoteDeletion(const QuoteRecord* stock);                     // null: of another row

    // ---- What the next key may mean. F2 and Delete are in doubt once: pressed again, they mean what is in the frame.
    bool TakeDoubtOfDelete() { return std::exchange(m_mayMeanOtherCell, false); }
    bool TakeDoubtOfF2() { return std::exchange(m_hasGoneSideways, false); }
    bool AddsToComment(const QuoteRecord* row) const { return row == m_commented; } // F2 again, since tables would have gone on
    const QuoteRecord* Written() const { return m_written; }
    bool HasTakenBack() const { return m_hasTakenBack; } // the stock that he has typed last: he goes on with the list

private:
    bool m_mayMeanOtherCell = false;
    bool m_hasGoneSideways = false;           // since he has clicked a row
    const QuoteRecord* m_commented = nullptr; // likewise
    const QuoteRecord* m_written = nullptr;
    bool m_hasTakenBack = false;
};
