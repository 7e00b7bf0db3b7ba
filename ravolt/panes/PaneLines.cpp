#include "ravolt/panes/PaneLines.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/LineGroup.h"

#include <algorithm>
#include <utility>

static std::string SymbolOf(const std::string& expression) { return expression.substr(0, expression.find(',')); }

PaneLines::PaneLines(CDataPane& pane) : m_pane(pane) {}
PaneLines::~PaneLines() = default;

void PaneLines::Draw(CDC& dc) {
    if (m_pLineGroup)
        for (const auto& line : m_pLineGroup->m_Lines) line->Draw(dc, m_pane);
    if (m_pNewLine) m_pNewLine->Draw(dc, m_pane);
}

// Groups

void PaneLines::SelectLineGroup(const std::string& expr) {
    m_pSelLine = nullptr;
    m_pLineGroup = nullptr;
    const std::string symbol = SymbolOf(expr);
    for (const auto& group : m_lineGroups)
        if (!symbol.empty() && group->m_strSymbol == symbol && group->m_nIndex == m_pane.GetCurveIndex()) {
            m_pLineGroup = group.get();
            return;
        }
}

CLineGroup* PaneLines::NewLineGroup() {
    const TRecSetCurve* curve = m_pane.GetCurve();
    std::string expr;
    if (!curve || !curve->GetExpr(expr, false) || expr.empty()) return nullptr;
    m_pLineGroup = m_lineGroups.emplace_back(std::make_unique<CLineGroup>()).get();
    m_pLineGroup->m_strSymbol = SymbolOf(expr);
    m_pLineGroup->m_nIndex = m_pane.GetCurveIndex();
    return m_pLineGroup;
}

CLineGroup* PaneLines::FindLineGroup(const std::string& symbol) const {
    for (const auto& group : m_lineGroups)
        if (CompareNoCase(group->m_strSymbol, symbol) == 0) return group.get();
    return nullptr;
}

void PaneLines::MergeLineGroup(std::unique_ptr<CLineGroup> group) {
    if (CLineGroup* held = FindLineGroup(group->m_strSymbol))
        held->AddLinesOf(*group);
    else
        m_lineGroups.push_back(std::move(group));
}

void PaneLines::DeleteLineGroups() {
    m_pSelLine = nullptr;
    m_pLineGroup = nullptr;
    m_lineGroups.clear();
    m_pane.GetView().InvalidatePanes();
}

void PaneLines::ClearLineGroups() {
    DeleteLineGroups();
    Frame().MarkWorkspaceDirty();
}

void PaneLines::ForgetNewLine() { m_pNewLine.reset(); }

void PaneLines::ReleaseSelectedLine() {
    if (!m_pSelLine) return;
    std::exchange(m_pSelLine, nullptr)->Select(false);
    m_pane.Invalidate();
}

// Layouts

void PaneLines::SaveLineGroups(StreamData& stream, bool all) const {
    const int block = stream.OpenBlock();
    stream.PutLong(all ? int32_t(m_lineGroups.size()) : 0);
    if (all)
        for (const auto& group : m_lineGroups) group->Save(stream);
    stream.CloseBlock(block);
}

void PaneLines::LoadLineGroups(StreamData& stream) {
    const int block = stream.OpenBlock();
    for (int count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        auto group = std::make_unique<CLineGroup>();
        if (!group->Load(stream)) continue;
        group->m_nIndex = m_pane.GetCurveIndex();
        MergeLineGroup(std::move(group));
    }
    stream.CloseBlock(block);
}

void SetToolCursor() { SetCursor(LoadStandardCursor(AllCharts().m_nTool == ID_TOOL_POINTER ? IDC_ARROW : IDC_CROSS)); }
