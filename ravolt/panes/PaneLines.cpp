#include "ravolt/panes/PaneLines.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/DynaEditCtrl.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/LineDrag.h"
#include "ravolt/panes/LineGroup.h"

#include <algorithm>
#include <set>
#include <utility>

static std::string SymbolOf(const std::string& expression) { return expression.substr(0, FindTopLevelComma(expression)); }

PaneLines::PaneLines(CDataPane& pane) : m_pane(pane) {}

PaneLines::~PaneLines() {
    m_typedNote = nullptr; // the field loses the focus as it goes
    m_pEdit.reset();
    if (m_drag) EndDrag();
    if (s_working == this) s_working = nullptr;
}

// ---- Painting

const ChartAxes& PaneLines::Axes() {
    if (!m_axes) m_axes = std::make_unique<ChartAxes>(m_pane);
    m_axes->Update();
    return *m_axes;
}

void PaneLines::CatchUp(const ChartAxes& axes) {
    m_linesAwaitBars = false;
    for (const auto& line : m_pLineGroup->m_Lines) {
        if (!line->AwaitsBars()) continue;
        line->CatchUp(axes);
        if (line->AwaitsBars())
            m_linesAwaitBars = true;
        else if (!(m_pane.GetDataRect() == m_pane.GetRect()))
            m_pane.Invalidate();
    }
}

void PaneLines::Draw(CDC& dc) {
    if (!m_pLineGroup && !m_pNewLine) return;
    const ChartAxes& axes = Axes();
    const CRect paint = m_pane.GetDataRect();
    const COLORREF oldColor = dc.SetTextColor(m_pane.GetView().TextColor());
    if (m_pLineGroup) {
        if (m_linesAwaitBars && axes.IsReady()) CatchUp(axes);
        for (const auto& line : m_pLineGroup->m_Lines) line->Draw(dc, axes, paint);
    }
    if (m_pNewLine) m_pNewLine->Draw(dc, axes, paint);
    dc.SetTextColor(oldColor);
}

// Empty when the line doesn't run through the other pane.
CRect PaneLines::ColumnOf(const CLine& line, const CDataPane& other) {
    if (!m_pane.IsBarPane() || &other == &m_pane || !line.IsVerticalTrendLine()) return {};
    const auto& strokes = line.Layout(*m_axes).Strokes();
    return strokes.empty() ? CRect() : CRect(strokes[0].box.left, other.GetRect().top, strokes[0].box.right, other.GetRect().bottom);
}

void PaneLines::DrawVerticalLinesOn(CDC& dc, const CDataPane& other) {
    if (!m_pLineGroup && !m_pNewLine) return;
    const ChartAxes& axes = Axes();
    const int oldMode = dc.SetBkMode(TRANSPARENT);
    const auto draw = [&](const CLine& line) {
        if (line.IsKnownOutOfView(axes) || line.Layout(axes).Bounds().IsRectEmpty()) return;
        const CRect column = ColumnOf(line, other);
        if (column.IsRectEmpty()) return;
        CPen pen = line.Layout(axes).Strokes()[0].pen;
        const CSelect select(dc, pen);
        const int x = line.Layout(axes).Points()[0].x;
        dc.MoveTo(x, column.top);
        dc.LineTo(x, column.bottom);
    };
    if (m_pLineGroup)
        for (const auto& line : m_pLineGroup->m_Lines) draw(*line);
    if (m_pNewLine) draw(*m_pNewLine);
    dc.SetBkMode(oldMode);
}

void PaneLines::InvalidateExtent(const CLine& line) {
    m_pane.InvalidateRect(line.Layout(Axes()).Bounds());
    for (const auto& other : m_pane.GetView().m_arrPanes) other->InvalidateRect(ColumnOf(line, *other));
}

void PaneLines::Change(CLine& line, const std::function<void()>& change) {
    InvalidateExtent(line);
    change();
    InvalidateExtent(line);
}

// ---- Groups

std::string PaneLines::ShownSymbol() const {
    std::string expr;
    return m_pane.GetCurve() && m_pane.GetCurve()->GetExpr(expr, false) ? SymbolOf(expr) : "";
}

void PaneLines::SelectLineGroup(const std::string& expr) {
    StopWork();
    ReleaseSelectedLine();
    m_pLineGroup = FindLineGroup(SymbolOf(expr));
    if (m_pLineGroup) m_pLineGroup->m_isUnseen = false;
    m_linesAwaitBars = true;
}

CLineGroup* PaneLines::FindLineGroup(const std::string& symbol) const {
    for (const auto& group : m_lineGroups)
        if (CompareNoCase(group->m_strSymbol, symbol) == 0) return group.get();
    return nullptr;
}

CLineGroup& PaneLines::GroupOf(const std::string& symbol) {
    if (CLineGroup* held = FindLineGroup(symbol)) return *held;
    CLineGroup& group = *m_lineGroups.emplace_back(std::make_unique<CLineGroup>());
    group.m_strSymbol = symbol;
    group.m_nIndex = m_pane.GetCurveIndex();
    if (CompareNoCase(symbol, ShownSymbol()) == 0) m_pLineGroup = &group;
    return group;
}

CLine* PaneLines::AddLine(std::unique_ptr<CLine> line) {
    const std::string symbol = ShownSymbol();
    if (symbol.empty()) return nullptr;
    m_pLineGroup = &GroupOf(symbol);
    CLine& added = m_pLineGroup->AddLine(std::move(line));
    m_linesAwaitBars |= added.AwaitsBars();
    InvalidateExtent(added);
    Frame().MarkWorkspaceDirty();
    return &added;
}

void PaneLines::OnGroupsChanged() {
    m_linesAwaitBars = true;
    m_pane.GetView().InvalidatePanes();
    Frame().MarkWorkspaceDirty();
}

void PaneLines::ReplaceLineGroups(LineGroups groups) {
    SelectLineGroup("");
    m_lineGroups = std::move(groups);
    std::erase_if(m_lineGroups, [](const auto& group) { return group->m_Lines.empty(); });
    SelectLineGroup(ShownSymbol());
    OnGroupsChanged();
}

bool PaneLines::HasLines() const {
    return std::ranges::any_of(m_lineGroups, [](const auto& group) { return !group->m_Lines.empty() && !group->m_isUnseen; });
}

// He may have meant a line in it, and missed. None comes back with the study.
bool PaneLines::MayGoWithPane() {
    if (!HasLines()) return true;
    const std::weak_ptr<PaneLines> self = Watch();
    const int answer = AfxMessageBox("Remove this pane, and the lines and notes in it?", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION);
    return answer == IDYES && !self.expired();
}

void PaneLines::ClearLineGroups() { ReplaceLineGroups({}); }

void PaneLines::DeleteCurrentLineGroup() {
    const CLineGroup* current = m_pLineGroup;
    SelectLineGroup("");
    if (std::erase_if(m_lineGroups, [&](const auto& group) { return group.get() == current; })) OnGroupsChanged();
}

void PaneLines::ChangeGroup(CLineGroup* group, const std::function<void(CLineGroup&)>& change) {
    StopWork();
    if (!group) return;
    change(*group);
    OnGroupsChanged();
}

void PaneLines::SaveLineGroups(StreamData& stream, bool all) const {
    if (m_typedNote) m_typedNote->SetText(m_pEdit->GetWindowText());
    CLineGroup carried; // a copy that hangs on the mouse stays there, and joins its group when the file is read
    if (all && m_drag && m_drag->GetKind() != LineDrag::kPlacing) {
        m_drag->NoteStored();
        carried.m_strSymbol = ShownSymbol();
        carried.m_nIndex = m_pane.GetCurveIndex();
        if (m_pNewLine) carried.AddLine(m_pNewLine->Clone());
    }
    const int block = stream.OpenBlock();
    stream.PutLong(all ? int32_t(m_lineGroups.size() + carried.m_Lines.size()) : 0);
    if (all)
        for (const auto& group : m_lineGroups) group->Save(stream);
    if (!carried.m_Lines.empty()) carried.Save(stream);
    stream.CloseBlock(block);
}

void PaneLines::LoadLineGroups(StreamData& stream) {
    const int block = stream.OpenBlock();
    for (int count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count)
        if (CLineGroup group; group.Load(stream)) GroupOf(group.m_strSymbol).AddMissingLinesOf(group);
    stream.CloseBlock(block);
    m_linesAwaitBars = true;
}

// ---- Commands

CLine* PaneLines::GetHitLine() const { return m_pLineGroup ? m_pLineGroup->Find(m_hitLine) : nullptr; }

void PaneLines::DeleteLine(CLine& line) {
    if (m_pSelLine == &line) ReleaseSelectedLine();
    InvalidateExtent(line);
    m_pLineGroup->Delete(&line);
    Frame().MarkWorkspaceDirty();
}

void PaneLines::DeleteHitLine() {
    StopWork();
    if (CLine* line = GetHitLine()) DeleteLine(*line);
}

bool PaneLines::EditSelectedLine() {
    if (!m_pSelLine) return false;
    EditLines(m_pSelLine, Scope::kLine);
    return true;
}

void PaneLines::SetHitLineMinimized(bool minimized) {
    CLine* note = GetHitLine();
    if (!note) return;
    Change(*note, [&] { note->SetMinimized(minimized); });
    Frame().MarkWorkspaceDirty();
}

// Anything may happen while the dialog is open, so the lines are looked up again behind it.
void PaneLines::EditLines(const CLine* line, Scope scope) {
    if (!line) return;
    const uint64_t id = line->Id();
    const int type = line->GetToolType();
    const std::string symbol = m_pLineGroup->m_strSymbol;
    const std::unique_ptr<CLine> edited = line->Clone();
    const auto alive = Watch();
    StopWork();
    const int answer = edited->EditProperties(&m_pane, scope != Scope::kLine);
    if (alive.expired() || (answer != IDOK && answer != kRemoveLine)) return;

    std::set<uint64_t> meant;
    for (const auto& group : m_lineGroups) {
        const bool ofType = scope == Scope::kAllGroups || (scope == Scope::kGroup && group->m_strSymbol == symbol);
        for (const auto& each : group->m_Lines)
            if (each->Id() == id || (ofType && each->GetToolType() == type)) meant.insert(each->Id());
    }
    if (answer == kRemoveLine) { // the others may belong to symbols or days that aren't in sight
        const std::string question = Format("Remove %d lines of %s?", int(meant.size()), scope == Scope::kGroup ? symbol : "all symbols");
        if (meant.size() > 1 && AfxMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return;
        if (alive.expired()) return;
        ReleaseSelectedLine();
    }
    for (const auto& group : m_lineGroups) {
        if (answer == kRemoveLine) std::erase_if(group->m_Lines, [&](const auto& each) { return meant.contains(each->Id()); });
        for (const auto& each : group->m_Lines)
            if (meant.contains(each->Id())) each->ApplyProperties(*edited, each->Id() == id);
    }
    OnGroupsChanged();
    if (m_pLineGroup && Axes().IsReady()) CatchUp(*m_axes);
}
