// The mouse and the keys in a depth window.
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/depth/DepthCommands.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/quotes/FieldMenu.h"

// What is hit is what the user sees: the rows of the last sort.
bool CLevelIIView::HitTestRow(CPoint point) {
    const std::optional<DepthLayout::Place> place = m_layout.RowAt(point);
    const LevelIIFooer* row = place ? m_book.Side(place->side).At(place->index) : nullptr;
    m_hit = row ? Hit{place->side, *row} : Hit{};
    return row != nullptr;
}

// ---- The context menu

void CLevelIIView::FillContextMenu(CMenu& bar, CPoint client) {
    const bool hit = HitTestRow(client), tracked = m_settings.FindTracker(m_hit.row.maker);
    bar.LoadMenu(kDepthContextMenu);
    CMenu& menu = *bar.GetSubMenu(0);
    UpdateMenu(menu, *this);
    for (int i = 0; i < menu.GetMenuItemCount(); ++i)
        if (CMenu* popup = menu.GetSubMenu(i)) UpdateMenu(*popup, *this);

    if (!hit || tracked) menu.DeleteMenu(ID_ADD_TRACKER);
    if (!hit || !tracked) menu.DeleteMenu(ID_EDIT_TRACKER);
    if (!hit || !IsNasdaqSymbol(m_book.GetExpr())) menu.DeleteMenu(ID_IDENTIFY_MAKER);
    if (!hit) menu.DeleteMenu(0, MF_BYPOSITION); // the line below them
}

void CLevelIIView::OnContextMenu(CWnd*, CPoint screen) {
    CPoint client = m_layout.Header().TopLeft(); // for the menu key
    if (screen == CPoint(-1, -1))
        ClientToScreen(screen = client);
    else
        ScreenToClient(client = screen);
    if (m_layout.Pane().PtInRect(client)) return m_pane.ShowContextMenu(client);

    CMenu bar;
    FillContextMenu(bar, client);
    Emphasize({m_hit.row.maker, {m_hit.side == BookSide::Bid, m_hit.side == BookSide::Ask}});
    const HWND window = m_hWnd;
    bar.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
    if (FromWindowHandle(window)) Emphasize({});
}

// ---- The left button

void CLevelIIView::OnLButtonDblClk(UINT, CPoint point) {
    if (HitTestRow(point)) OnTracker();
}

void CLevelIIView::OnLButtonDown(UINT flags, CPoint point) {
    if (m_pane.HandleLButtonDown(flags, point) || !m_layout.Header().PtInRect(point)) return;
    m_draggedColumn = m_layout.ColumnAt(point.x);
    if (!m_draggedColumn) return;
    m_columnsBeforeDrag = m_settings.columns;
    SetCapture();
    m_drag.Begin(point);
}

std::string CLevelIIView::HintAt(CPoint point) const {
    const std::optional<DepthLayout::Place> column = m_layout.Header().PtInRect(point) ? m_layout.ColumnAt(point.x) : std::nullopt;
    if (!column) return m_pane.HintAt(point);
    const DepthField field = m_settings.columns[column->side][size_t(column->index)].field;
    const DepthTitle title = TitleOf(field, column->side, m_settings.traditional);
    return ColumnHint(title.text, title.meaning);
}

void CLevelIIView::OnMouseMove(UINT flags, CPoint point) {
    if (!m_draggedColumn || GetCapture() != this) {
        m_draggedColumn.reset();
        SetTip(*this, HintAt(point));
        m_pane.HandleMouseMove(flags, point);
        return;
    }
    const std::optional<DepthLayout::Place> target = m_layout.ColumnAt(point.x);
    if (!m_drag.HasMoved(point) || !target || target->side != m_draggedColumn->side
        || !m_layout.ReachesColumn(*m_draggedColumn, target->index, point.x))
        return;
    DepthColumns& columns = m_settings.columns[target->side];
    std::swap(columns[size_t(m_draggedColumn->index)], columns[size_t(target->index)]);
    m_draggedColumn = target;
    OnSettingsChanged();
}

void CLevelIIView::OnLButtonUp(UINT flags, CPoint point) {
    if (!std::exchange(m_draggedColumn, std::nullopt)) {
        m_pane.HandleLButtonUp(flags, point);
        return;
    }
    ReleaseCapture();
    m_drag.End();
}

// ---- Scrolling and keys

BOOL CLevelIIView::OnMouseWheel(UINT, short delta, CPoint) {
    constexpr int kNotch = 120; // touch pads send less
    m_wheelRest += delta;
    ScrollTo(m_layout.Scroll() - m_wheelRest / kNotch);
    m_wheelRest %= kNotch;
    TellScrolled();
    return TRUE;
}

// Who reads the first row for the best price would be wrong.
void CLevelIIView::TellScrolled() {
    const bool isBestAbove = m_settings.traditional && m_layout.Scroll() > 0;
    Frame().SetNote(isBestAbove ? "The best prices are scrolled out of sight. Home leads back to them." : "", this);
}

void CLevelIIView::OnVScroll(UINT code, UINT position, CWnd* bar) {
    if (bar != &m_scrollBar) return;
    ScrollByBar(code, position);
    TellScrolled();
}

void CLevelIIView::ScrollByBar(UINT code, UINT position) {
    switch (code) {
    case SB_LINEUP: return ScrollTo(m_layout.Scroll() - 1);
    case SB_LINEDOWN: return ScrollTo(m_layout.Scroll() + 1);
    case SB_PAGEUP: return ScrollTo(m_layout.Scroll() - m_layout.VisibleRows());
    case SB_PAGEDOWN: return ScrollTo(m_layout.Scroll() + m_layout.VisibleRows());
    case SB_TOP: return ScrollTo(0);
    case SB_BOTTOM: return ScrollTo(m_layout.ScrollRange(Counts()).end);
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: return ScrollTo(int16_t(position)); // a single list scrolls below 0, and the message has 16 bits for it
    }
}

void CLevelIIView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key == VK_HOME) {
        ScrollTo(0);
        TellScrolled();
    } else if (key == VK_ESCAPE && std::exchange(m_draggedColumn, std::nullopt)) {
        ReleaseCapture();
        m_drag.End();
        m_settings.columns = m_columnsBeforeDrag;
        OnSettingsChanged();
    } else
        CQView::OnKeyDown(key, repeat, flags);
}

void CLevelIIView::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

BOOL CLevelIIView::OnHelpInfo(HELPINFO&) {
    constexpr DWORD kHelpTopic = 11;
    WinHelp(kHelpTopic);
    return TRUE;
}
