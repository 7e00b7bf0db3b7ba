#include "brimlet/list/SplitterWndEx.h"

#include "brimlet/base/Settings.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"

constexpr char kRowCount[] = "RowCount", kColumnCount[] = "ColumnCount", kRowIdeal[] = "RowCur%d", kRowLeast[] = "RowMin%d";
constexpr int kTallest = 10'000, kGreatestLeast = 100;

void CSplitterWndEx::ShowRow(int row, bool show) {
    CFrameWnd* frame = GetParentFrame();
    if (!show && frame->GetActiveView() == GetPane(row)) frame->SetActiveView(dynamic_cast<CView*>(GetPane((row + 1) % GetRowCount())));
    RowInfo info = GetRowInfo(row);
    if (show != (info.ideal >= 0)) info.ideal = show ? -info.ideal : -std::max(info.ideal, 1);
    SetRowInfo(row, info);
    RecalcLayout();
}

std::vector<CSplitterWnd::RowInfo> CSplitterWndEx::Layout() const {
    std::vector<RowInfo> rows;
    for (int row = 0; row < GetRowCount(); ++row) rows.push_back(GetRowInfo(row));
    return rows;
}

void CSplitterWndEx::KeepLayoutIn(const std::string& section) {
    m_section = section;
    const auto stored = [&](const std::string& entry) { return Profile().GetInt(section, entry, 0); };
    if (stored(kRowCount) != GetRowCount() || stored(kColumnCount) != 1) return;
    for (int row = 0; row < GetRowCount(); ++row)
        SetRowInfo(row, {std::clamp(stored(Format(kRowIdeal, row)), -kTallest, kTallest),
                         std::clamp(stored(Format(kRowLeast, row)), 0, kGreatestLeast)});
    m_saved = Layout();
}

// The height was chosen in a larger window, perhaps. Among tiled ones it would leave nothing for the last row.
void CSplitterWndEx::LayOutWithRoomBelow() {
    constexpr int kLeastBelow = 150;
    const int height = GetClientRect().Height(), most = height - std::min(kLeastBelow, height / 2);
    const RowInfo chosen = GetRowInfo(0);
    if (GetRowInfo(GetRowCount() - 1).ideal >= 0 && chosen.ideal > most) SetRowInfo(0, {most, chosen.least});
    CSplitterWnd::RecalcLayout();
    SetRowInfo(0, chosen);
}

void CSplitterWndEx::RecalcLayout() {
    const int height = GetClientRect().Height();
    if (IsDragging()) m_heightAtDrag = height;
    if (height >= m_heightAtDrag)
        CSplitterWnd::RecalcLayout();
    else
        LayOutWithRoomBelow();
    if (m_section.empty() || IsDragging() || Layout() == m_saved) return;
    m_saved = Layout();
    const auto store = [&](const std::string& entry, int value) { AfxGetApp()->WriteProfileInt(m_section, entry, value); };
    store(kRowCount, GetRowCount());
    store(kColumnCount, 1);
    for (int row = 0; row < GetRowCount(); ++row) {
        store(Format(kRowIdeal, row), GetRowInfo(row).ideal);
        store(Format(kRowLeast, row), GetRowInfo(row).least);
    }
    store("ColumnCur0", 0);
    store("ColumnMin0", 0);
}
