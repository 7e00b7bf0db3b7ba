// Which row the next key or command means: the chosen one, unless the expression bar names another symbol since. When in doubt it asks.
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/grid/GridView.h"

#include <algorithm>

void GridView::SetCursorLine(int line) {
    RevealCursor(line);
    m_cursorPlaced = m_rowIsLatest = true;
    RepaintFrame();
    m_hasComeUp = false;
    NoteHand();
    OnCursorPlaced();
    NameCursorSymbol(true);
}

void GridView::NoteHand() {
    if (Frame().IsReadingWorkspace()) return; // his next key may still be meant for what he had before it
    m_touch.Note();
    m_hasReturned = false;
}

void GridView::NameCursorSymbol(bool byUser) {
    if (byUser) {
        m_doubt = Doubt::None;
        m_bar.told.clear();
        m_bar.wasToldAway = false;
    }
    if (!IsCursorLatest() || !Frame().IsTopView(this)) return;
    const AlarmPreset chosen = SymbolAtCursor();
    if (!byUser && (chosen.symbol == m_bar.ofRow || Frame().HasTypedSymbol())) return;
    m_bar.ofRow = chosen.symbol;
    if (!chosen.symbol.empty())
        Frame().ShowExpressionInToolbar(chosen.symbol, {.lastDay = chosen.lastDay});
    else if (byUser)
        Frame().GetToolbarExpression(m_bar.told, false, false); // which stays there
}

void GridView::NoteNamed(const std::string& symbol) {
    m_bar.named = symbol;
    RepaintFrame();
}

bool GridView::IsFramed(const std::string& symbol) const {
    const AlarmPreset framed = SymbolAtCursor();
    return IsSameSymbol(symbol, framed.symbol) && LastDay(framed.lastDay).IsOver() == MeansExpired(symbol);
}

// Behind a start the option in the frame comes later than the bar's symbol.
bool GridView::IsFramedMeant() const { return IsCursorLatest() || SymbolAtCursor().symbol.empty() || IsFramed(m_bar.named); }

// The bar has gone back to another symbol, often the chosen row's.
bool GridView::TellsSlip() const { return !IsCursorLatest() && Frame().TellWaitingRefusal(); }

bool GridView::FollowExpression(const std::string& expression) {
    const std::string symbol = Trim(SymbolPart(expression));
    if (symbol.empty()) return true;
    const bool isOther = !IsFramed(symbol);
    m_bar.told = isOther ? symbol : "";
    m_bar.wasToldAway = !Frame().IsTopView(this);
    m_doubt = isOther ? Doubt::OtherSymbol : Doubt::None;
    return true;
}

bool GridView::HasLinkedWindows() const {
    return std::ranges::any_of(Frame().ChildViews(), [this](const CView* view) {
        const auto* window = dynamic_cast<const CQView*>(view);
        return window && window != this && window->Link().m_nSymbolLink == kLinkAlways;
    });
}

// They have brought the bar's symbol back. Unless that is the chosen row's, he had typed it since.
void GridView::FollowLinkedWindows() {
    if (std::string shown; HasLinkedWindows() && Frame().GetToolbarExpression(shown, false, false))
        GridView::FollowExpression(shown); // a montage would go to another stock
}

void GridView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    if (!activate) EndEdit();
    RepaintFrame();
    CQView::OnActivateView(activate, active, inactive);
    if (activate) Frame().EnableToolbarSymbol(true);
    const bool returns = std::exchange(m_wasLeft, !activate);
    m_hasReturned |= activate && returns;
    m_rowIsLatest |= activate && returns;
    if (activate && Frame().IsReadingWorkspace() && !m_cursorPlaced) FollowLinkedWindows();
    if (std::string named; activate && Frame().GetToolbarExpression(named, false, false)) NoteNamed(named);
    const int pressed = PressedLine();
    const bool isNamelessPressed = pressed >= 0 && !NamesSymbol(pressed); // the bar goes on naming what the others show
    if (!activate || !(Frame().IsReadingWorkspace() ? IsCursorLatest() : returns && !isNamelessPressed)) return;
    if (pressed >= 0 || !GoesOnNaming(m_bar.told)) return NameCursorSymbol(true);
    Frame().ShowExpressionInToolbar(m_bar.told, {});                 // as the charts do
    if (m_bar.wasToldAway && !RowOnLine(m_cursorLine)) NoteComeUp(); // a free line is no longer for the list that he wrote before
}

// By whose press he has come here. Its title, a scroll bar or a column's title only fetches the window, and chooses no row.
int GridView::PressedLine() const {
    CPoint point = PressPlace();
    ScreenToClient(point);
    return IsHandOnMouse() && PressedWindow() == this && GetClientRect().PtInRect(point) ? LineAt(point.y) : -1;
}

Doubt GridView::DoubtNow() const {
    if (!IsCursorLatest()) return m_doubt;
    if (!AreSymbolsInSight()) return Doubt::Nameless;
    return m_rowJustCome && m_rowJustCome == RowOnLine(m_cursorLine) ? Doubt::JustCome : Doubt::None;
}

bool GridView::AgreesToDelete(const std::string& symbol, const std::string& entries, const char* verb) {
    if (!IsCursorInSight()) {
        RevealCursor(m_cursorLine);
        DoubtCursor(Doubt::OutOfSight);
    }
    if (m_columns.LastUsed() < 0) return false; // the row can't be seen
    if (!entries.empty() || (!symbol.empty() && DoubtNow() != Doubt::None)) {
        if (!AgreesToLose(entries.empty() ? symbol : "this row, with " + entries, verb)) return false;
        m_rowJustCome = nullptr;
        SetCursorLine(m_cursorLine); // the bar follows the rows again, and the next ones go without a question
    }
    m_hasComeUp = true;
    return true;
}

bool GridView::AgreesToLose(const std::string& what, const char* verb) {
    return MessageBox(Format("%s %s?", verb, what), "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}
