#include "platform/ui/bars/DockLayout.h"

#include "platform/core/include/Text.h"
#include "platform/ui/bars/FloatingBar.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/FollowMouse.h"
#include "platform/ui/window/WindowPeer.h"

#include <algorithm>

DockLayout::DockLayout(CFrameWnd& frame) : m_frame(frame) {}
DockLayout::~DockLayout() = default;

int DockLayout::SideOf(const CControlBar& bar, DWORD wanted) const {
    const DWORD allowed = bar.m_dockSides & m_sides;
    for (DWORD bits : {wanted, bar.GetBarStyle(), DWORD(CBRS_ALIGN_ANY)})
        for (int side = 0; side < kSides; ++side)
            if (bits & allowed & kBits[side]) return side;
    return -1;
}

void DockLayout::Take(CControlBar& bar) {
    for (auto& rows : m_rows)
        for (Row& row : rows) std::erase_if(row, [&](const Place& place) { return place.bar == &bar; });
    for (auto& rows : m_rows) std::erase_if(rows, [](const Row& row) { return row.empty(); });
}

void DockLayout::Remove(CControlBar& bar) {
    Take(bar);
    m_lastDocked.erase(&bar);
    if (auto at = m_floating.find(&bar); at != m_floating.end()) {
        auto window = std::move(at->second); // the bar may be going with it
        m_floating.erase(at);
        if (window->m_hWnd && !window->IsChild(&bar))
            window->DestroyWindow();
        else
            PostFunction([window = std::shared_ptr<FloatingBar>(std::move(window))] { window->DestroyWindow(); });
    }
}

void DockLayout::Close() {
    while (!m_floating.empty()) {
        CControlBar& bar = *m_floating.begin()->first;
        bar.SetParent(&m_frame);
        m_floating.begin()->second->DestroyWindow();
        m_floating.erase(m_floating.begin());
    }
}

// Bars are hidden while they change their place, and their frame knows how they lie.
void DockLayout::Land(CControlBar& bar, int side) {
    if (auto at = m_floating.find(&bar); at != m_floating.end()) {
        bar.SetParent(&m_frame);
        at->second->DestroyWindow();
        m_floating.erase(at);
    }
    bar.m_bDelayedButtonLayout = TRUE;
    bar.SetBarStyle((bar.GetBarStyle() & ~DWORD(CBRS_ALIGN_ANY | CBRS_FLOATING)) | kBits[side]);
}

void DockLayout::Put(CControlBar& bar, const Spot& spot) {
    Take(bar);
    std::vector<Row>& rows = m_rows[spot.side];
    const size_t at = std::min(spot.row, rows.size());
    if (spot.newRow || at == rows.size()) rows.insert(rows.begin() + ptrdiff_t(at), Row());
    Row& row = rows[at];
    const auto behind = std::find_if(row.begin(), row.end(), [&](const Place& place) { return place.start > spot.start; });
    row.insert(behind, {&bar, spot.start});
    m_lastDocked[&bar] = spot;
    Land(bar, spot.side);
}

void DockLayout::Dock(CControlBar& bar, DWORD wanted, const CRect* screen) {
    const int side = SideOf(bar, wanted);
    if (side < 0 || !bar.m_hWnd) return;
    Spot spot{side, m_rows[side].size(), 0, true};
    if (screen) { // as the rows lie now, while the bar is still where it was
        m_frame.RecalcLayout();
        CRect rect = *screen;
        m_frame.ScreenToClient(rect);
        const CPoint middle = rect.CenterPoint();
        const CControlBar* neighbour = nullptr;
        for (const Strip& strip : m_strips[side]) {
            const bool inside = IsFlat(side) ? middle.y >= strip.rect.top && middle.y < strip.rect.bottom
                                             : middle.x >= strip.rect.left && middle.x < strip.rect.right;
            if (!inside) continue;
            spot.start = IsFlat(side) ? rect.left - strip.rect.left : rect.top - strip.rect.top;
            for (const Place& place : m_rows[side][strip.row])
                if (place.bar != &bar) neighbour = place.bar;
        }
        Take(bar);
        for (size_t row = 0; row < m_rows[side].size(); ++row)
            for (const Place& place : m_rows[side][row])
                if (place.bar == neighbour) spot.row = row, spot.newRow = false;
    }
    Put(bar, spot);
}

void DockLayout::Float(CControlBar& bar, CPoint screen, DWORD) {
    if (!bar.m_hWnd || !bar.m_dockSides) return;
    std::unique_ptr<FloatingBar>& window = m_floating[&bar];
    if (window) {
        window->SetWindowPos(nullptr, screen.x, screen.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        return;
    }
    Take(bar);
    bar.m_bDelayedButtonLayout = TRUE;
    bar.SetBarStyle((bar.GetBarStyle() & ~DWORD(CBRS_ALIGN_ANY)) | CBRS_ALIGN_TOP | CBRS_FLOATING);
    window = std::make_unique<FloatingBar>(bar);
    if (!window->Open(m_frame, screen)) {
        m_floating.erase(&bar);
        return;
    }
    window->Fit(Measure(bar, -1));
    FollowFrame();
}

void DockLayout::Show(CControlBar& bar, BOOL show) {
    bar.ShowWindow(show ? SW_SHOWNA : SW_HIDE);
    FollowFrame();
}

// A hidden bar waits in the main window, where its boxes can still be typed into.
void DockLayout::FollowFrame() {
    for (auto& [bar, window] : m_floating) {
        const bool show = IsShown(*bar) && m_frame.IsWindowVisible();
        if (show == window->IsWindowVisible()) continue;
        const CWnd* focus = CWnd::GetFocus();
        const bool hadKeys = focus && bar->IsChild(focus);
        bar->SetParent(show ? static_cast<CWnd*>(window.get()) : &m_frame);
        if (show) {
            window->Fit(Measure(*bar, -1));
            window->ShowWindow(SW_SHOWNA);
        } else { // another one for the next time: on some desktops a window that comes back never learns its place
            const CPoint place = window->GetWindowRect().TopLeft();
            window->DestroyWindow();
            std::ignore = window->Open(m_frame, place);
        }
        if (hadKeys) m_frame.SetFocus(); // they would reach no window
    }
}

// ---- Arranging

CSize DockLayout::Measure(CControlBar& bar, int side) {
    DWORD mode = side < 0 ? LM_HORZ | LM_MRUWIDTH : IsFlat(side) ? LM_HORZ | LM_HORZDOCK : LM_VERTDOCK;
    if (bar.m_bDelayedButtonLayout && (bar.GetBarStyle() & CBRS_SIZE_DYNAMIC)) {
        bar.m_bDelayedButtonLayout = FALSE;
        bar.CalcDynamicLayout(-1, mode | LM_COMMIT);
    }
    return bar.CalcDynamicLayout(-1, mode);
}

CRect DockLayout::Arrange(CRect area) {
    for (CControlBar* bar : std::vector<CControlBar*>(m_frame.m_bars)) { // those without a row
        const bool docked = m_floating.contains(bar) || std::any_of(std::begin(m_rows), std::end(m_rows), [bar](const auto& rows) {
                                return std::any_of(rows.begin(), rows.end(), [bar](const Row& row) {
                                    return std::any_of(row.begin(), row.end(), [bar](const Place& place) { return place.bar == bar; });
                                });
                            });
        if (docked || !IsShown(*bar) || bar->GetParent() != &m_frame) continue; // a view places its own bars
        const int side = int(std::find_if(std::begin(kBits), std::end(kBits), [bar](DWORD bit) { return bar->GetBarStyle() & bit; })
                             - std::begin(kBits));
        const bool flat = side == kSides || IsFlat(side);
        const CSize size = bar->CalcFixedLayout(TRUE, flat);
        const int thick = std::min(flat ? size.cy : size.cx, flat ? area.Height() : area.Width());
        CRect place = area;
        switch (side) {
        case Bottom: place.top = area.bottom -= thick; break;
        case Left: place.right = area.left += thick; break;
        case Right: place.left = area.right -= thick; break;
        default: place.bottom = area.top += thick;
        }
        bar->MoveWindow(place);
    }
    for (int side = 0; side < kSides; ++side) {
        ArrangeSide(side, area);
        m_after[side] = area;
    }
    return area;
}

// A row whose bars don't fit takes as many lines as it needs, and is one line again when there is room.
void DockLayout::ArrangeSide(int side, CRect& area) {
    m_before[side] = area;
    m_strips[side].clear();
    const bool flat = IsFlat(side);
    const int length = flat ? area.Width() : area.Height();
    struct Piece {
        CControlBar* bar;
        int start, length, thick;
    };
    for (size_t r = 0; r < m_rows[side].size(); ++r) {
        std::vector<std::vector<Piece>> lines(1);
        int used = 0;
        for (const Place& place : m_rows[side][r]) {
            if (!IsShown(*place.bar)) continue;
            const CSize size = Measure(*place.bar, side);
            const Piece piece{place.bar, place.start, flat ? size.cx : size.cy, flat ? size.cy : size.cx};
            if (used && used + piece.length > length) lines.emplace_back(), used = 0;
            used += piece.length;
            lines.back().push_back(piece);
        }
        for (auto& line : lines) {
            if (line.empty()) continue;
            int end = 0, thick = 0;
            for (Piece& piece : line) {
                piece.start = std::max(piece.start, end);
                end = piece.start + piece.length;
                thick = std::max(thick, piece.thick);
            }
            end = length;
            for (auto piece = line.rbegin(); piece != line.rend(); ++piece) {
                piece->start = std::max(std::min(piece->start, end - piece->length), 0);
                end = piece->start;
            }
            CRect strip = area;
            switch (side) {
            case Top: strip.bottom = area.top += thick; break;
            case Bottom: strip.top = area.bottom -= thick; break;
            case Left: strip.right = area.left += thick; break;
            default: strip.left = area.right -= thick;
            }
            m_strips[side].push_back({strip, r});
            for (const Piece& piece : line) {
                const int aside = (thick - piece.thick) / 2;
                const CPoint at =
                    flat ? CPoint{strip.left + piece.start, strip.top + aside} : CPoint{strip.left + aside, strip.top + piece.start};
                piece.bar->MoveWindow(
                    {at, flat ? CSize{std::min(piece.length, length), piece.thick} : CSize{piece.thick, std::min(piece.length, length)}});
            }
        }
    }
}

// ---- With the mouse

constexpr int kCatch = 24; // how near to an edge a bar docks

// `grip` is where the bar is held. Over a row it joins that; between the rows and the middle, or out at the edge, it begins a new one.
DockLayout::Spot DockLayout::SpotAt(const CControlBar& bar, CPoint screen, CPoint grip) const {
    CPoint at = screen;
    m_frame.ScreenToClient(at);
    CRect near = m_frame.GetClientRect();
    near.InflateRect(kCatch, kCatch);
    if (!near.PtInRect(at)) return {};
    for (int side = 0; side < kSides; ++side) {
        if (!(bar.m_dockSides & m_sides & kBits[side])) continue;
        const CRect &whole = m_before[side], &left = m_after[side];
        const bool flat = IsFlat(side);
        if (flat ? at.x < whole.left || at.x >= whole.right : at.y < whole.top || at.y >= whole.bottom) continue;
        const int start = std::max(flat ? at.x - grip.x - whole.left : at.y - grip.y - whole.top, 0);
        for (const Strip& strip : m_strips[side])
            if (strip.rect.PtInRect(at)) return {side, strip.row, start, false};
        const int inwards = side == Top      ? at.y - left.top
                            : side == Left   ? at.x - left.left
                            : side == Bottom ? left.bottom - at.y
                                             : left.right - at.x;
        if (inwards < kCatch) return {side, m_rows[side].size(), start, true};
    }
    return {};
}

void DockLayout::Drag(CControlBar& bar, CPoint from) {
    CFrameWnd* frame = bar.GetDockingFrame();
    if (!frame || !bar.m_dockSides) return;
    DockLayout& layout = *frame->m_dock;
    const HWND self = frame->m_hWnd, window = bar.m_hWnd;
    const CRect place = bar.GetWindowRect();
    CPoint grip{std::max(from.x - place.left, 0), std::max(from.y - place.top, 0)};
    bool started = false;
    const QPointer<QWidget> holder = frame->Peer()->Widget();
    holder->grabMouse(); // else the toolkit loses track when the bar changes its window
    FollowMouse(bar, [&](CPoint to) {
        if (!CWnd::FromWindowHandle(self) || !CWnd::FromWindowHandle(window)) return;
        if (!started && std::max(std::abs(to.x - from.x), std::abs(to.y - from.y)) < 4) return;
        started = true;
        const Spot spot = layout.SpotAt(bar, to, grip);
        if (spot.side < 0)
            layout.Float(bar, {to.x - grip.x, to.y - FloatingBar::kCaption / 2}, 0);
        else {
            const auto last = layout.m_lastDocked.find(&bar);
            const bool same = !bar.IsFloating() && last != layout.m_lastDocked.end() && last->second.side == spot.side
                              && last->second.start == spot.start && !spot.newRow && layout.m_rows[spot.side].size() > spot.row
                              && std::any_of(layout.m_rows[spot.side][spot.row].begin(), layout.m_rows[spot.side][spot.row].end(),
                                             [&](const Place& p) { return p.bar == &bar; });
            if (same) return;
            const bool alone = spot.newRow && !bar.IsFloating() && !layout.m_rows[spot.side].empty()
                               && layout.m_rows[spot.side].back().size() == 1 && layout.m_rows[spot.side].back()[0].bar == &bar;
            if (alone) return; // it is that last row itself
            layout.Put(bar, spot);
        }
        frame->RecalcLayout();
    });
    if (holder) holder->releaseMouse();
}

void DockLayout::Toggle(CControlBar& bar) {
    CFrameWnd* frame = bar.GetDockingFrame();
    if (!frame || !bar.m_dockSides) return;
    DockLayout& layout = *frame->m_dock;
    if (!bar.IsFloating()) {
        const CRect place = bar.GetWindowRect();
        layout.Float(bar, {place.left + 20, place.bottom + 20}, 0);
    } else if (const auto last = layout.m_lastDocked.find(&bar); last != layout.m_lastDocked.end())
        layout.Put(bar, Spot(last->second));
    else
        layout.Dock(bar, 0, nullptr);
    frame->RecalcLayout();
}

// ---- Kept in the profile

void DockLayout::Save(const std::string& name) const {
    CWinApp* app = AfxGetApp();
    if (!app) return;
    int count = 0;
    for (CControlBar* bar : m_frame.m_bars) {
        const std::string section = Format("%s-Bar%d", name, count++);
        app->WriteProfileInt(section, "BarID", int(bar->GetDlgCtrlID()));
        app->WriteProfileInt(section, "Visible", IsShown(*bar));
        app->WriteProfileInt(section, "MRUWidth", int(bar->m_nMRUWidth));
        int place[3] = {-1, 0, 0}; // side, row, start
        for (int side = 0; side < kSides; ++side)
            for (size_t row = 0; row < m_rows[side].size(); ++row)
                for (const Place& p : m_rows[side][row])
                    if (p.bar == bar) place[0] = side, place[1] = int(row), place[2] = p.start;
        if (const auto at = m_floating.find(bar); at != m_floating.end()) {
            const CRect rect = at->second->GetWindowRect();
            place[1] = rect.left, place[2] = rect.top;
        }
        app->WriteProfileInt(section, "Floating", bar->IsFloating());
        app->WriteProfileInt(section, "Side", place[0]);
        app->WriteProfileInt(section, bar->IsFloating() ? "XPos" : "Row", place[1]);
        app->WriteProfileInt(section, bar->IsFloating() ? "YPos" : "Start", place[2]);
    }
    app->WriteProfileInt(name + "-Summary", "Bars", count);
}

void DockLayout::Load(const std::string& name) {
    CWinApp* app = AfxGetApp();
    const int count = app ? std::clamp(app->GetProfileInt(name + "-Summary", "Bars", 0), 0, 200) : 0;
    struct Stored {
        CControlBar* bar;
        int side, row, start;
    };
    std::vector<Stored> docked;
    for (int i = 0; i < count; ++i) {
        const std::string section = Format("%s-Bar%d", name, i);
        const auto get = [&](const char* entry, int fallback) { return app->GetProfileInt(section, entry, fallback); };
        CControlBar* bar = m_frame.GetControlBar(UINT(get("BarID", 0)));
        if (!bar) continue;
        bar->m_nMRUWidth = UINT(std::clamp(get("MRUWidth", 32767), 1, 32767));
        if (get("Floating", 0) && bar->m_dockSides) {
            const CPoint at{get("XPos", 0), get("YPos", 0)};
            Float(*bar, {}, 0);
            if (const auto floating = m_floating.find(bar); floating != m_floating.end()) {
                const CRect screen = GetMonitorRect(at); // the desktop may have become smaller
                const CSize size = floating->second->GetWindowRect().Size();
                const int x = std::max(std::min(at.x, screen.right - size.cx), screen.left);
                Float(*bar, {x, std::max(std::min(at.y, screen.bottom - size.cy), screen.top)}, 0);
            }
        } else if (const int side = get("Side", -1); side >= 0 && side < kSides && (bar->m_dockSides & kBits[side]))
            docked.push_back({bar, side, get("Row", 0), get("Start", 0)});
        Show(*bar, get("Visible", 1));
    }
    std::stable_sort(docked.begin(), docked.end(),
                     [](const Stored& a, const Stored& b) { return std::tie(a.side, a.row, a.start) < std::tie(b.side, b.row, b.start); });
    for (const Stored& stored : docked) Take(*stored.bar);
    const Stored* last = nullptr;
    for (const Stored& stored : docked) {
        const bool newRow = !last || last->side != stored.side || last->row != stored.row;
        const size_t rows = m_rows[stored.side].size();
        Put(*stored.bar, {stored.side, newRow ? rows : rows - 1, stored.start, newRow});
        last = &stored;
    }
}
