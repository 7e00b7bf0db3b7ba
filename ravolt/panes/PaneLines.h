// The user's drawings on a data pane: a group for each symbol, of which the one of the shown symbol is current. Its files: PaneLines
// (groups, painting, commands) and PaneLinesMouse (selecting, placing, dragging, typing).
#pragma once
#include "platform/core/include/Geometry.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class CDataPane;
class CDC;
class CDynaEditCtrl;
class ChartAxes;
class CLine;
class CLineGroup;
class LineDrag;
class StreamData;

using LineGroups = std::vector<std::unique_ptr<CLineGroup>>;

class PaneLines {
public:
    explicit PaneLines(CDataPane& pane);
    ~PaneLines();
    PaneLines(const PaneLines&) = delete;
    PaneLines& operator=(const PaneLines&) = delete;
    std::weak_ptr<PaneLines> Watch() const { return m_self; } // expires with the pane, which may go under a menu or dialog

    const ChartAxes& Axes(); // as the pane is now
    void Draw(CDC& dc);      // the current group, then the line being placed
    void DrawVerticalLinesOn(CDC& dc, const CDataPane& other);
    void InvalidateExtent(const CLine& line); // before and after each change

    // Groups
    std::string ShownSymbol() const;                            // to whose group new lines go; empty without a curve
    void SelectLineGroup(const std::string& expr);              // of the expression's symbol, or none; ends what the mouse was doing
    CLineGroup* FindLineGroup(const std::string& symbol) const; // in any case
    CLineGroup* GetCurrentGroup() const { return m_pLineGroup; }
    const LineGroups& GetLineGroups() const { return m_lineGroups; }
    CLine* AddLine(std::unique_ptr<CLine> line); // to the group of the curve's symbol; null without one
    void ReplaceLineGroups(LineGroups groups);
    bool HasLines() const; // of any symbol, but for those that a layout has brought unseen
    bool MayGoWithPane();  // asks when it has some; false also when the pane has ended meanwhile
    void DeleteCurrentLineGroup();
    void ClearLineGroups();
    void SaveLineGroups(StreamData& stream, bool all) const; // else an empty list
    void LoadLineGroups(StreamData& stream);

    // The chart asks these before the pane and its studies; true when the drawings have taken the event.
    bool OnLButtonDown(UINT flags, CPoint point); // the price pane's vertical lines can be had in other panes too
    bool OnLButtonDblClk(UINT flags, CPoint point);
    bool OnMouseMove(UINT flags, CPoint point); // wherever the mouse is, like the next
    bool OnLButtonUp(UINT flags, CPoint point);
    bool OnKey(UINT key);
    static void NotePull();       // of a chart: Delete no longer means the line drawn last for sure
    static bool AbandonNewLine(); // in whichever pane the user is placing, dragging or typing; false when he isn't

    CLine* HitTestLines(CPoint point); // the selected one, else the nearest
    CLine* TakeHitLine(CPoint point);  // the same, and the commands mean it
    CLine* GetHitLine() const;         // null when it has gone since
    CLine* GetSelectedLine() const { return m_pSelLine; }
    void SelectHitLine() { SelectLine(GetHitLine()); }
    void ClickHitLine();                     // the same; on the text of the selected note the user goes on with that
    std::optional<CPoint> HitSelectedLine(); // as by a click; where it can be seen
    void ReleaseSelectedLine();
    bool DeleteSelectedLine();
    bool HasDrawnLine() const; // the one that DeleteSelectedLine takes without a selection
    bool EditSelectedLine();   // false without one

    // Commands; they do nothing without a hit line
    void DeleteHitLine();
    void CopyHitLine();
    void EditHitLineProperties() { EditLines(GetHitLine(), Scope::kLine); }
    void EditSameTypeLines(bool allGroups) { EditLines(GetHitLine(), allGroups ? Scope::kAllGroups : Scope::kGroup); }
    void SetHitLineMinimized(bool minimized);

    void ChangeGroup(CLineGroup* group, const std::function<void(CLineGroup&)>& change); // nothing for null

private:
    enum class Scope { kLine, kGroup, kAllGroups };
    CLineGroup& GroupOf(const std::string& symbol); // made when it is missing
    void Change(CLine& line, const std::function<void()>& change);
    bool IsInSight(const CLine& line);
    bool IsSeenSelected(const CLine* line);
    void AskToDelete(const CLine& line, const char* why);
    bool IsAtDrawnLine() const;
    void DeleteLine(CLine& line);
    void EditLines(const CLine* line, Scope scope);
    void OnGroupsChanged();
    void CatchUp(const ChartAxes& axes);
    CRect ColumnOf(const CLine& vertical, const CDataPane& other);

    void SelectLine(CLine* line);
    bool IsOnSelectedText(const CLine* line, CPoint point);
    void PressLine(CLine& line, CPoint point);
    void StartLine(CPoint point);
    void AskForNote(std::unique_ptr<CLine> note);
    void BeginDrag(std::unique_ptr<LineDrag> drag);
    void OnButton(UINT flags, CPoint point, bool released);
    void FinishDrag();
    void ShowStep();
    void EndDrag();
    void HoldMouse(bool hold);
    bool StopWork();
    void BeginTextEdit(CLine& note);
    void FoldTypedNote();
    void FinishTextEdit();
    static inline PaneLines* s_working = nullptr; // there is one mouse, so one pane at most has a drag or a note in hand

    CDataPane& m_pane;
    std::unique_ptr<ChartAxes> m_axes;
    LineGroups m_lineGroups;
    CLineGroup* m_pLineGroup = nullptr;
    bool m_linesAwaitBars = false; // perhaps, in the current group
    CLine* m_pSelLine = nullptr;   // of the current group
    uint64_t m_hitLine = 0;        // its id
    CPoint m_ptHit;
    std::unique_ptr<CLine> m_pNewLine; // being placed or cloned, in no group yet
    std::unique_ptr<LineDrag> m_drag;
    bool m_holdsMouse = false;
    bool m_foldsNote = false;     // or opens it, unless the second press of a double click drags it
    CLine* m_typedNote = nullptr; // of the current group
    std::unique_ptr<CDynaEditCtrl> m_pEdit;
    std::shared_ptr<PaneLines> m_self{this, [](PaneLines*) {}};
};
