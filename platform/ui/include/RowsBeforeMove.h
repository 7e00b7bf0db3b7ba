// Keeps what stood in sight as a list moved its rows by itself: a click right behind that means the row that stood there as the hand set
// out. A member of the list.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Wnd.h"

#include <algorithm>
#include <vector>

template <class Row, uint64_t kAtRest = 700> // ms in which a resting hand still presses for the old row
class RowsBeforeMove {
public:
    using Rows = std::vector<Row>;

    // Until now. Behind his own deletion a resting hand means what has come up.
    void Keep(Rows inSight, bool isOwn = false) {
        std::erase_if(m_moves, [](const Move& move) { return !move.IsUnseen(); });
        m_moves.push_back({TickCount64(), GetCursorPos(), std::move(inSight), isOwn});
        if (!isOwn) NoteMove();
    }
    void NoteMove() { m_lastMove = TickCount64(); } // by what the user does: he clicks what stands there now, but maybe too soon
    void Forget() { m_moves.clear(); }              // he has scrolled, and sees where they are

    const Rows* MeantByClick() const { // null: what stands there now
        const auto move = std::ranges::find_if(m_moves, &Move::IsUnseen);
        return move == m_moves.end() ? nullptr : &move->before;
    }
    const Rows* MeantByKey() const { return HaveJustMoved(kAtRest) ? BeforeLastMove() : nullptr; } // likewise
    // So that whoever clicks may have meant another one: in the time from his look at a row to the press on it.
    bool HaveJustMoved(uint64_t decisionMs = 1000) const { return TickCount64() - m_lastMove < decisionMs; }
    const Rows* BeforeLastMove() const { return m_moves.empty() ? nullptr : &m_moves.back().before; }

private:
    struct Move {
        uint64_t time;
        CPoint mouse; // then, on the screen
        Rows before;
        bool isOwn;
        // A finger that presses moves the mouse a little.
        bool IsUnseen() const {
            return GetCursorPos().IsNear(mouse, {4, 4}) ? !isOwn && ClickTime() < time + kAtRest : WasHandOnItsWay(time);
        }
    };
    std::vector<Move> m_moves; // the oldest first
    uint64_t m_lastMove = 0;
};
