#include "ravolt/panes/Line.h"

#include "ravolt/base/commands.h"
#include "ravolt/panes/DataPane.h"

#include <map>

static std::map<UINT, LineMaker::Make>& Makers() {
    static std::map<UINT, LineMaker::Make> makers;
    return makers;
}

LineMaker::LineMaker(UINT tool, Make make) { Makers()[tool] = make; }

std::unique_ptr<CLine> CreateLine(CDataPane* pane, UINT tool, CPoint point) {
    const auto maker = Makers().find(tool);
    return maker != Makers().end() ? maker->second(pane, point) : nullptr;
}

void CLine::Select(bool selected) {
    for (CChartLine& line : m_Lines) line.flags = (line.flags & ~CChartLine::kSelected) | (selected ? uint32_t(CChartLine::kSelected) : 0);
}

void CLine::CreateLines(int count) { m_Lines.assign(size_t(count), {}); }
void CLine::CopyLines(const CLine& other) { m_Lines = other.m_Lines; }

void CLine::SetWidthAll(int width) {
    for (CChartLine& line : m_Lines) line.width = width;
}
void CLine::SetColorAll(COLORREF color) {
    for (CChartLine& line : m_Lines) line.color = color;
}
void CLine::SetPenStyleAll(int style) {
    for (CChartLine& line : m_Lines) line.penStyle = style;
}

void CLine::SetMinimized(bool minimized) {
    if (!m_Lines.empty())
        m_Lines[0].flags = (m_Lines[0].flags & ~CChartLine::kMinimized) | (minimized ? uint32_t(CChartLine::kMinimized) : 0);
}
bool CLine::IsMinimized() const { return !m_Lines.empty() && m_Lines[0].flags & CChartLine::kMinimized; }

int CLine::GetToolType() const {
    if (m_nType != ID_TOOL_LINE || m_Lines.empty()) return m_nType;
    const int kind = m_Lines[0].kind;
    return kind == CChartLine::kRay ? int(ID_TOOL_RAY) : kind == CChartLine::kExtended ? int(ID_TOOL_EXTENDED) : m_nType;
}

// The pieces with their ends, and the labels that some kinds have beside them.
void CLine::InvalidateExtent(CDataPane& pane) const {
    CRect extent;
    const int label = pane.GetLabelHeight();
    for (const CChartLine& line : m_Lines) {
        CRect box(line.x1, line.y1, line.x2, line.y2);
        box.NormalizeRect();
        switch (line.kind) {
        case CChartLine::kLevel: box.InflateRect(0, label, 0, 0); break;
        case CChartLine::kTimeLine: box.InflateRect(4 * label, 2 * label - 3, 4 * label, label + 3); break;
        case CChartLine::kLabelledLevel: box.InflateRect(10 * label, 2 * label - 3, 10 * label, 0); break;
        case CChartLine::kEllipse: box = pane.GetRect(); break;
        default: break;
        }
        const int reach = line.width + (line.flags & CChartLine::kSelected ? line.width + 3 : 0) + 1;
        box.InflateRect(reach, reach);
        extent.UnionRect(CRect(extent), box);
    }
    if (!m_Lines.empty()) pane.InvalidateRect(extent);
}
