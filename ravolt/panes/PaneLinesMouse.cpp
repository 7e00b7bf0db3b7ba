// Selecting, placing, dragging and typing. A drawing that is dragged or typed in stays in its group, so nothing can lose it.
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/DynaEditCtrl.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/LineDrag.h"
#include "ravolt/panes/LineGroup.h"

#include <algorithm>
#include <utility>

constexpr UINT kNoteField = 500;
static uint64_t s_drawnLine = 0;             // the id of what the mouse has done last; 0 once it has done something else
static const CDataPane* s_drawnTo = nullptr; // where that ended, perhaps in the next pane
static bool s_pulledSince = false;           // the chart
static uint32_t s_leavingPress = 0;          // the press of the mouse that has taken the keys from a note

// ---- Selecting

CLine* PaneLines::HitTestLines(CPoint point) {
    if (!m_pLineGroup) return nullptr;
    const ChartAxes& axes = Axes();
    const bool inside = m_pane.ContainsPoint(point);
    const auto hitOf = [&](const CLine& line) -> std::optional<Figures::Hit> {
        if (inside) return line.Layout(axes).HitTest(point);
        if (m_pane.IsBarPane() && line.IsVerticalTrendLine()) return line.Layout(axes).HitTest({point.x, m_pane.GetRect().bottom - 1});
        return {};
    };
    if (m_pSelLine && hitOf(*m_pSelLine)) return m_pSelLine;
    CLine* nearest = nullptr;
    double distance = 0;
    for (const auto& line : m_pLineGroup->m_Lines)
        if (const auto hit = hitOf(*line); hit && (!nearest || hit->distance <= distance)) { // of two at one place, the upper one
            nearest = line.get();
            distance = hit->distance;
        }
    return nearest;
}

CLine* PaneLines::TakeHitLine(CPoint point) {
    CLine* line = HitTestLines(point);
    m_hitLine = line ? line->Id() : 0;
    if (line) m_ptHit = point;
    return line;
}

void PaneLines::SelectLine(CLine* line) {
    ReleaseSelectedLine();
    m_pSelLine = line;
    if (m_pSelLine) Change(*m_pSelLine, [this] { m_pSelLine->Select(true); });
}

bool PaneLines::IsOnSelectedText(const CLine* line, CPoint point) {
    return line && line == m_pSelLine && line->GetNote() && !line->IsMinimized() && line->Layout(Axes()).Area().PtInRect(point);
}

void PaneLines::ClickHitLine() {
    CLine* line = GetHitLine();
    if (IsOnSelectedText(line, m_ptHit))
        BeginTextEdit(*line);
    else
        SelectLine(line);
}

std::optional<CPoint> PaneLines::HitSelectedLine() {
    if (!m_pSelLine) return {};
    m_hitLine = m_pSelLine->Id();
    CRect shown;
    if (!shown.IntersectRect(m_pSelLine->Layout(Axes()).Bounds(), m_pane.GetRect())) shown = m_pane.GetRect();
    return m_ptHit = shown.CenterPoint();
}

void PaneLines::ReleaseSelectedLine() {
    if (m_drag && m_drag->GetKind() == LineDrag::kDragging) StopWork();
    s_drawnLine = 0;
    if (CLine* line = std::exchange(m_pSelLine, nullptr)) Change(*line, [&] { line->Select(false); });
}

// Nobody means one that he has scrolled away.
bool PaneLines::IsInSight(const CLine& line) {
    const ChartAxes& axes = Axes();
    return !line.IsKnownOutOfView(axes) && Overlap(line.Layout(axes).Bounds(), m_pane.GetRect());
}

// Of a long line the pane may show a part without handles.
bool PaneLines::IsSeenSelected(const CLine* line) {
    return line && line == m_pSelLine && IsInSight(*line)
           && !std::ranges::all_of(line->Layout(*m_axes).SelectionMarks(),
                                   [this](const CRect& mark) { return m_pane.GetView().IsCovered(mark); });
}

// Who has gone on to another pane or chart means that.
bool PaneLines::IsAtDrawnLine() const {
    const CDataPane* under = m_pane.GetView().PaneUnderMouse();
    const CWnd *window = m_pane.GetView().GetWnd(), *top = WindowFromPoint(GetCursorPos());
    const auto* child = top ? dynamic_cast<CMDIChildWnd*>(top->GetParentFrame()) : nullptr;
    if (child && window && child != window->GetParentFrame()) return false;
    return !under || under == &m_pane || under == s_drawnTo;
}

bool PaneLines::HasDrawnLine() const { return m_pLineGroup && m_pLineGroup->Find(s_drawnLine) && IsAtDrawnLine(); }

// One that went wrong goes before it was ever selected. With a tool in hand a click on one has begun another line there.
bool PaneLines::DeleteSelectedLine() {
    if (m_pNewLine) {
        if (m_drag->GetKind() == LineDrag::kPlacing && !m_pNewLine->HasLength(Axes(), 0))
            DeleteHitLine();
        else
            StopWork();
        return true;
    }
    CLine *line = m_pSelLine, *drawn = m_pLineGroup ? m_pLineGroup->Find(s_drawnLine) : nullptr;
    if (drawn && !IsAtDrawnLine())
        s_drawnLine = 0; // also when that pane is gone, and this one lies under the mouse again
    else if (!line)
        line = drawn;
    if (!line || !IsInSight(*line)) return false;
    if (line == m_pSelLine && !IsSeenSelected(line))
        AskToDelete(*line, "Its handles are out of sight.");
    else if (line == drawn && line != m_pSelLine && s_pulledSince)
        AskToDelete(*line, "You have drawn it last.");
    else
        DeleteLine(*line);
    return true;
}

void PaneLines::AskToDelete(const CLine& line, const char* why) {
    const uint64_t id = line.Id();
    const auto alive = Watch();
    const std::string question = Format("Remove the drawing (%s)? %s", line.GetToolName(), why);
    if (AfxMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES || alive.expired()) return;
    if (CLine* meant = m_pLineGroup ? m_pLineGroup->Find(id) : nullptr) DeleteLine(*meant);
}

// A clone leaves the mouse, which would take it back.
bool PaneLines::OnKey(UINT key) {
    const bool isCarried = m_drag && m_drag->GetKind() == LineDrag::kCarrying;
    CLine* line = isCarried ? m_pNewLine.get() : m_drag ? nullptr : m_pSelLine;
    if (!line || !Axes().IsReady() || !(isCarried ? IsInSight(*line) : IsSeenSelected(line))) return false;
    bool taken = false;
    Change(*line, [&] { taken = line->OnArrowKey(*m_axes, key); });
    if (!taken) return false;
    Frame().MarkWorkspaceDirty();
    if (isCarried) {
        if (m_holdsMouse) HoldMouse(false);
        FinishDrag();
    }
    return true;
}

// ---- Buttons and moves

bool PaneLines::OnLButtonDown(UINT flags, CPoint point) {
    const bool inside = m_pane.ContainsPoint(point);
    if (m_drag && inside) {
        HoldMouse(true);
        OnButton(flags, point, false);
        return true;
    }
    const bool wasTyping = s_working && s_working->m_typedNote;
    AbandonNewLine();
    if (wasTyping) return true; // whoever clicks beside a note only leaves it, and may type a symbol next
    if (flags & MK_CONTROL) return false;
    const UINT tool = AllCharts().m_nTool;
    CLine* line = TakeHitLine(point);
    // The release selects it, or begins its text, unless he has pulled the chart.
    if (tool == ID_TOOL_POINTER && (!IsSeenSelected(line) || IsOnSelectedText(line, point))) return false;
    if (line && (tool == ID_TOOL_POINTER || (tool == ID_TOOL_NOTE && line->GetNote()))) {
        PressLine(*line, point);
        return true;
    }
    if (tool == ID_TOOL_POINTER || !inside) return false;
    if (!s_leavingPress || s_leavingPress != PressCount()) StartLine(point); // else he has come from a note in another chart
    return true;
}

void PaneLines::PressLine(CLine& line, CPoint point) {
    HoldMouse(true);
    if (&line != m_pSelLine)
        SelectHitLine();
    else if (IsOnSelectedText(&line, point))
        BeginTextEdit(line);
    else
        BeginDrag(std::make_unique<LineDrag>(LineDrag::kDragging, line, *m_axes, point));
}

bool PaneLines::OnLButtonDblClk(UINT flags, CPoint point) {
    if (m_drag) return OnLButtonDown(flags, point);
    CLine* line = m_pSelLine ? TakeHitLine(point) : nullptr;
    if (!IsSeenSelected(line)) return false;
    HoldMouse(true);
    BeginDrag(std::make_unique<LineDrag>(LineDrag::kDragging, *line, *m_axes, point));
    m_foldsNote = line->GetNote();
    return true;
}

bool PaneLines::OnMouseMove(UINT flags, CPoint point) {
    if (!m_drag) return false;
    const CWnd* window = m_pane.GetView().GetWnd();
    if (m_drag->GetKind() == LineDrag::kDragging && window && CWnd::GetCapture() != window) { // a dialog has come between
        StopWork();
        return false;
    }
    if (!Axes().IsReady()) return true;
    Change(m_drag->Line(), [&] { m_drag->Drag(*m_axes, point, flags); });
    ShowStep();
    return true;
}

bool PaneLines::OnLButtonUp(UINT flags, CPoint point) {
    if (!m_holdsMouse) return false;
    HoldMouse(false);
    if (m_drag) OnButton(flags, point, true);
    return true;
}

void PaneLines::HoldMouse(bool hold) {
    m_holdsMouse = hold;
    CWnd* window = m_pane.GetView().GetWnd();
    if (window && hold) window->SetCapture();
    if (window && !hold && CWnd::GetCapture() == window) ReleaseCapture();
}

// ---- Placing and dragging

void PaneLines::StartLine(CPoint point) {
    ReleaseSelectedLine();
    TakeHitLine(point);
    std::unique_ptr<CLine> line = CreateLine(&m_pane, AllCharts().m_nTool);
    const auto anchor = line && Axes().IsReady() ? m_axes->AnchorAt(point) : std::nullopt;
    if (!anchor) return;
    for (CChartLine& piece : line->EditPieces()) piece.anchor1 = piece.anchor2 = *anchor;
    if (line->IsMinimized()) return AskForNote(std::move(line));
    HoldMouse(true);
    if (line->GetNote()) {
        if (CLine* note = AddLine(std::move(line))) BeginTextEdit(*note);
        return;
    }
    m_pNewLine = std::move(line);
    m_pNewLine->SetState(CLine::kBeingPlaced);
    m_pNewLine->Derive(*m_axes);
    InvalidateExtent(*m_pNewLine);
    BeginDrag(std::make_unique<LineDrag>(LineDrag::kPlacing, *m_pNewLine, *m_axes, point));
}

void PaneLines::CopyHitLine() {
    AbandonNewLine();
    const CLine* line = GetHitLine();
    if (!line || !Axes().IsReady()) return;
    ReleaseSelectedLine(); // or Delete would take the original, not the copy
    m_pNewLine = line->Clone();
    m_pNewLine->SetState(CLine::kBeingPlaced);
    InvalidateExtent(*m_pNewLine);
    BeginDrag(std::make_unique<LineDrag>(LineDrag::kCarrying, *m_pNewLine, *m_axes, m_ptHit));
}

void PaneLines::BeginDrag(std::unique_ptr<LineDrag> drag) {
    m_foldsNote = false;
    m_drag = std::move(drag);
    s_working = this;
}

// The ids that follow a tool's stand for its steps.
void PaneLines::ShowStep() {
    if (m_drag->GetKind() == LineDrag::kPlacing) AllCharts().m_nTool = UINT(m_pNewLine->GetToolType() + m_drag->Step());
}

void PaneLines::OnButton(UINT flags, CPoint point, bool released) {
    if (!Axes().IsReady()) {
        StopWork();
        return;
    }
    bool done = false;
    Change(m_drag->Line(), [&] { done = m_drag->OnButton(*m_axes, point, flags, released); });
    if (!done) return ShowStep();
    FinishDrag();
}

void PaneLines::FinishDrag() {
    const bool isClone = m_drag->GetKind() == LineDrag::kCarrying, hasChanged = m_drag->HasChanged();
    if (hasChanged || m_drag->IsStored()) Frame().MarkWorkspaceDirty();
    EndDrag();
    if (m_foldsNote && !hasChanged) {
        const bool isMinimized = m_pSelLine->IsMinimized();
        ReleaseSelectedLine();
        SetHitLineMinimized(!isMinimized);
    }
    if (!m_pNewLine) return;
    m_pNewLine->SetState(CLine::kPlain);
    CLine* line = AddLine(std::move(m_pNewLine));
    s_drawnLine = line ? line->Id() : 0;
    s_pulledSince = false;
    s_drawnTo = m_pane.GetView().PaneUnderMouse();
    if (isClone) SelectLine(line); // the arrow keys go on with it
}

void PaneLines::EndDrag() {
    if (m_drag->GetKind() == LineDrag::kPlacing) AllCharts().m_nTool = UINT(m_pNewLine->GetToolType());
    m_drag.reset();
    s_working = nullptr;
}

// A drawing that is being placed is dropped, one that is dragged goes back, and a note keeps what was typed.
bool PaneLines::StopWork() {
    if (m_typedNote) {
        FinishTextEdit();
        return true;
    }
    if (!m_drag) return false;
    if (m_drag->IsStored()) Frame().MarkWorkspaceDirty();
    Change(m_drag->Line(), [this] { m_drag->GiveUp(); });
    EndDrag();
    m_pNewLine.reset();
    if (m_holdsMouse) HoldMouse(false);
    return true;
}

bool PaneLines::AbandonNewLine() { return s_working && s_working->StopWork(); }
void PaneLines::NotePull() { s_pulledSince = true; }

// ---- Notes

// One that begins minimized has no place to be typed in.
void PaneLines::AskForNote(std::unique_ptr<CLine> note) {
    const std::string symbol = ShownSymbol();
    const auto alive = Watch();
    if (symbol.empty() || note->EditProperties(&m_pane, false) != IDOK || alive.expired()) return;
    GroupOf(symbol).AddLine(std::move(note));
    OnGroupsChanged();
}

void PaneLines::BeginTextEdit(CLine& note) {
    CWnd* window = m_pane.GetView().GetWnd();
    ReleaseSelectedLine();
    if (!m_pEdit)
        m_pEdit = std::make_unique<CDynaEditCtrl>([this] { FinishTextEdit(); },
                                                  [this] { FoldTypedNote(); }); // kept, as it ends inside its own handlers
    if (!window || !m_pEdit->Create(note.Layout(Axes()).Area().TopLeft(), m_pane.GetRect(), window, kNoteField)) return;
    m_typedNote = &note;
    s_working = this;
    Change(note, [&] { note.SetState(CLine::kBeingTyped); });
    m_pEdit->SetTextColor(note.ShownColor(*m_axes, 0));
    m_pEdit->SetBackColor(m_pane.GetChartBackColor());
    m_pEdit->SetWindowText(note.GetNote()->text);
    m_pEdit->SetEditFont(note.GetNote()->font);
    const int end = int(note.GetNote()->text.size());
    m_pEdit->SetSel(end, end); // a symbol typed there by mistake must not replace it
}

void PaneLines::FoldTypedNote() {
    m_hitLine = m_typedNote->Id();
    FinishTextEdit();
    SetHitLineMinimized(true);
}

void PaneLines::FinishTextEdit() {
    CLine* note = std::exchange(m_typedNote, nullptr);
    if (!note) return;
    s_working = nullptr;
    if (IsKeyPressed(VK_LBUTTON)) s_leavingPress = PressCount();
    const std::string text = m_pEdit->GetWindowText();
    if (CWnd* window = m_pane.GetView().GetWnd(); window && CWnd::GetFocus() == m_pEdit.get()) window->SetFocus();
    m_pEdit->DestroyWindow();
    note->SetState(CLine::kPlain);
    if (text.empty()) return DeleteLine(*note);
    if (text != note->GetNote()->text) Frame().MarkWorkspaceDirty();
    note->SetText(text);
    InvalidateExtent(*note);
}
