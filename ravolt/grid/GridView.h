// A window of lines and columns under a header. It scrolls, paints, prints and lets the user arrange the columns; the class that derives
// from it says what the cells show and what clicks mean. It remembers each visible cell, and a refresh draws only those that differ.
#pragma once
#include "platform/ui/include/RowsBeforeMove.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/LastTouch.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/QView.h"
#include "ravolt/grid/CellPainter.h"
#include "ravolt/grid/ColumnStrip.h"
#include "ravolt/grid/GridPages.h"
#include "ravolt/grid/QuoteEdit.h"

#include <algorithm>
#include <optional>

struct GridHabits {
    bool cursor = true;
    bool openEnded = false; // cursor and scrolling go on behind the last line and column, where new ones come
    bool movableColumns = true;
    bool rowKeys = false; // Insert and Delete mean the row, unless the mouse is on a title
    UINT helpContext = 0;
    const LayoutKind* layout = nullptr; // null: the layout commands are grey
};

enum class SortMark { None, Ascending, Descending };

class GridView : public CQView {
public:
    // ---- What the window shows
    virtual int LineCount() const = 0;
    virtual std::string ColumnTitle(int column) const = 0;
    virtual GridCell Cell(int line, int column) const = 0; // also asked for empty columns and for lines behind the last

    // ---- Geometry, in client pixels
    const ColumnStrip& Columns() const { return m_columns; }
    int LineHeight() const { return m_textHeight + 1; }
    int LinesTop() const;     // below the header
    int VisibleLines() const; // whole ones
    int LineAt(int y) const;  // -1 above the lines
    CRect CellRect(int line, int column) const;
    int ColumnWidthFor(std::string_view title, std::string_view text) const; // room for both, and for a sort mark

    // ---- Scrolling and the cursor
    int TopLine() const { return m_topLine; }
    int LastPage() const { return std::max(LineCount() - std::max(VisibleLines(), 1), 0); } // its top line; lines fill it
    int CursorLine() const { return m_cursorLine; }
    void ScrollTo(int topLine); // the cursor stays on its line, also out of sight
    void ScrollToColumn(int first);
    void SetCursorLine(int line); // where the user wants it; scrolls it into view. -1: none
    void ResetView();

    // Once the user or HoldCursor has placed the cursor, it belongs to what stands on its line. Until then it stays on the first one.
    void NoteNamed(const std::string& symbol); // by the expression bar, while this window is on top
    bool IsCursorPlaced() const { return m_cursorPlaced; }
    virtual std::string TextToCopy() const { return SymbolAtCursor().symbol; } // which a quote sheet takes for the window's picture
    void HoldCursor() { m_cursorPlaced = true; }
    void ReleaseCursor() { m_cursorPlaced = false; } // it stays on its line, and nothing there is chosen
    void MoveCursorAlong(int line);                  // to where that stands now
    void RevealCursor(int line);                     // the same, and scrolls there
    // Until he chooses a row again, Delete asks, and Ctrl+A means the symbol in the expression bar.
    void DoubtCursor(Doubt reason) {
        if (reason != Doubt::None) m_doubt = reason;
    }
    bool IsCursorLatest() const { return m_doubt == Doubt::None; }
    bool HasComeUp() const { return m_hasComeUp; } // what stands in the frame: for a deleted row, with the workspace or behind a window
    void NoteComeUp() { m_hasComeUp = true; }
    bool IsCursorInSight() const { return m_cursorLine >= m_topLine && m_topLine >= TopForCursor(); }

    // ---- After changes. Refreshes are gathered and drawn once a turn; those of hidden cells cost nothing.
    void RefreshCell(int line, int column);
    void RefreshLine(int line);
    void RefreshLines();
    void RepaintFrame() { MarkLine(m_cursorLine, LineState::Damaged); } // of the chosen row
    void DrawRefreshed();                                               // now
    void LinesChanged(bool byUser = false);                             // their number, or which stands where
    void ColumnsChanged();
    void Repaint(); // the header too
    bool IsLineVisible(int line) const { return line >= m_topLine && line < m_topLine + m_shownLines; }

    // ---- The look
    const GridColors& Colors() const { return m_paperColors ? *m_paperColors : m_colors; }
    void SetColors(const GridColors& colors);
    const LOGFONT& GridFont() const { return m_logFont; }
    void SetGridFont(const LOGFONT& font); // may come from a file
    bool HasGridLines() const { return m_gridLines; }
    void SetGridLines(bool on);
    bool IsEditing() const { return m_editor.m_hWnd != 0; }

    bool LoadLayoutFile(const std::string& path); // tells nobody when it fails
    bool LoadDefaultLayout();

    void OnDraw(CDC& dc) override;
    BOOL OnPreparePrinting(CPrintInfo& info) override;
    void OnPrint(CDC& dc, CPrintInfo& info) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    DROPEFFECT OnDragEnter(CDataObject& data, DWORD keys, CPoint point) override { return OnDragOver(data, keys, point); }
    DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point) override;
    void OnDragLeave() override { SetDropLine(-1); }
    BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point) override;
    bool FollowExpression(const std::string& expression) override;
    bool EndTyping() override { return StoreEdit(VK_RETURN); }
    bool KeepTyped() override;

protected:
    GridView(ColumnStrip& columns, const GridHabits& habits); // the strip is a member of the derived class

    // ---- More that a window may say of its look
    virtual void BeginCells() {} // around every batch of calls of Cell, for locks and what all cells share
    virtual void EndCells() {}
    virtual const void* RowOnLine(int /*line*/) const { return nullptr; } // the same one wherever it goes; only compared
    virtual SortMark ColumnSortMark(int /*column*/) const { return SortMark::None; }
    virtual std::string CellHint(int /*line*/, int /*column*/) const { return ""; } // under the resting pointer
    virtual std::string TitleHint(int /*column*/) const { return ""; }
    virtual std::string GroupTitle(int /*side*/) const { return ""; }
    virtual std::pair<int, int> CursorColumns() const { return {0, m_columns.LastUsed()}; } // the first and last in its frame
    virtual bool PrintsWhite() const;
    virtual int NamingColumn() const { return -1; } // comes on each printed page, so that one can tell whose figures these are
    virtual void UpdateVerticalBar();
    virtual bool IsCursorShown() const; // only in the window that the user works with, and not on paper
    void SetGroupLine(bool shown);
    void SetGridTop(int y); // leaves room for the window's own drawing above the header

    // ---- What the user did
    virtual void OnHeaderClick(int /*column*/) {}
    virtual void OnHeaderMenu(int /*column*/, CPoint /*screen*/) {}
    virtual void OnLineClick(int line, int /*column*/) { SetCursorLine(line); }
    virtual void OnLinePulled(int line, int /*column*/) { SetCursorLine(line); } // out of the window, where nothing took it
    virtual void OnLineDoubleClick(int /*line*/, int /*column*/) {}
    virtual void OnLineMenu(int /*line*/, int /*column*/, CPoint /*screen*/) {}
    virtual void OnCursorPlaced() {}
    // What Delete and Ctrl+A mean is one symbol, and the expression bar names it. Whatever moves the cursor or the rows under it leads
    // here. `byUser`: he works with these rows. Else a symbol that he has typed or clicked elsewhere since stays in the bar.
    void NameCursorSymbol(bool byUser);
    bool TellsSlip() const;         // the symbol that he has typed since was refused, and what he enters now is meant for that
    bool HasLinkedWindows() const;  // others, that always show the bar's symbol
    void FollowLinkedWindows();     // after a workspace has been read
    int LineBeside(int step) const; // the cursor's. Just behind a live move a key means the neighbour that he has seen.
    virtual AlarmPreset SymbolAtCursor() const { return {}; }
    bool IsFramed(const std::string& symbol) const;                                      // and means no other contract of that name
    virtual bool GoesOnNaming(const std::string& typed) const { return !typed.empty(); } // in the bar, when he comes back
    virtual bool IsFramedMeant() const;                                                  // by commands; else its frame is grey
    virtual int EntryColumn() const { return -1; }                            // of the framed row's cell that F2 edits; -1: its symbol
    virtual bool AreSymbolsInSight() const { return m_columns.First() == 0; } // beside the rows
    // Before that symbol's row is deleted. Asks when in doubt, and when `entries` go with it.
    bool AgreesToDelete(const std::string& symbol, const std::string& entries, const char* verb = "Delete");
    bool AgreesToLose(const std::string& what, const char* verb = "Delete"); // "the position in IBM"
    const LastTouch& Touch() const { return m_touch; }
    void TakeTouchBack(const LastTouch& before) { m_touch = before; } // behind a key that may have been for an alert's dialog
    Doubt DoubtOfKey() const { return m_touch.DoubtOfKey(*this, m_hasReturned ? nullptr : GetParentFrame()); }
    void DeleteColumn(int column, const std::string& row); // asks who has chosen that row since he last changed the columns: he may mean it
    // For the clicked column, or -1. The menu bar's command asks: behind a click on a row nothing shows which one it means.
    void BindColumnLoss(const int& column, const char* verb, bool (ColumnStrip::*lose)(int), UINT ofMenuBar, UINT ofTitle);

    virtual void OnColumnsChanged() {} // their order, fields or widths
    virtual void OnLookChanged() {}    // font or grid lines
    bool IsAimedAt() const;            // the mouse moves over the lines, or did so just now; a click may follow
    void MoveRows(const std::function<void()>& move, bool isOwn = false); // a click that is on its way then means the row that stood there
    int HoveredColumn() const; // whose title the pointer was moved onto since the cursor last moved; -1: none, or the keys were elsewhere
    void ColumnsEdited(bool changed); // as ColumnsEdited(m_strip.Insert(3)); marks the workspace too

    // ---- Editing in place. Enter, Up and Down hand the text over; the window moves the cursor. What must outlast any other end, such as a
    // click, is stored while it is typed; Escape hands over the first text again.
    static constexpr UINT kMostTyped = 512;
    void BeginEdit(int line, int column, const std::string& text, bool selectAll, UINT mostTyped = kMostTyped);
    void EndEdit();
    void EndUntouchedEdit();                                                          // nothing has been typed or chosen in it
    virtual bool OnTyped(const std::string& /*text*/) { return false; }               // true: it is stored as it is typed
    virtual bool OnEdited(const std::string& /*text*/, UINT /*key*/) { return true; } // false: the user keeps what is there

    // ---- Dragging
    virtual std::string DragText(int /*line*/) const { return ""; }              // empty: it can't be dragged
    virtual int32_t LastDayOfDragged(int /*line*/) const { return 0; }           // of its contract, as LastDay keeps it
    virtual bool NamesSymbol(int line) const { return !DragText(line).empty(); } // and is no total or heading
    virtual bool AcceptsDrops() const { return false; }
    virtual bool OnDropText(int /*line*/, const std::string& /*text*/) { return false; }
    int DraggedLine() const { return m_draggedLine; } // -1 unless one of this window is under way

    // ---- While a menu or a dialog is about a row, no sort and no new list may put another in its place.
    class RowHold {
    public:
        explicit RowHold(GridView& view) : m_view(view), m_window(view.m_hWnd) { ++view.m_rowHolds; }
        ~RowHold() {
            if (FromWindowHandle(m_window)) --m_view.m_rowHolds;
        }
        RowHold(const RowHold&) = delete;
        RowHold& operator=(const RowHold&) = delete;

    private:
        GridView& m_view;
        const HWND m_window;
    };
    bool IsRowInUse() const { return m_rowHolds > 0 || IsEditing() || m_press || DraggedLine() >= 0; }

    // ---- Layout files. A load that fails leaves the window as it was.
    virtual void SaveLayout(StreamData&) const {}
    virtual bool LoadLayout(StreamData&) { return false; }

    void AutoSize(bool width, bool height);
    void Bind(UINT id, std::function<void()> run, std::function<bool()> enabled = {}); // a command, which ends an edit first

    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnSetFocus(CWnd* old) override;
    void OnKillFocus(CWnd* next) override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnPaint() override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void OnVScroll(UINT code, UINT position, CWnd* bar) override;
    void OnHScroll(UINT code, UINT position, CWnd* bar) override;
    BOOL OnMouseWheel(UINT flags, short delta, CPoint screen) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnRButtonUp(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnMouseLeave() override { m_hoveredColumn = m_clickedTitle = -1; }
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override; // its own menus ask its bindings for their state
    void OnCaptureChanged(CWnd* next) override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;
    BOOL OnHelpInfo(HELPINFO& info) override;

private:
    static constexpr UINT kEditorId = 500;
    struct ShownCell {
        GridCell cell;
        bool stale = false;
    };
    enum class LineState : uint8_t { Fresh, Stale, Damaged }; // damaged: a frame lies on it that must go
    struct Press {
        CPoint at;
        int line = 0;          // that is meant there
        bool isSecond = false; // of a double click, unless it becomes a pull
    };
    struct HeaderDrag {
        int column = 0, startColumn = 0, startX = 0, startWidth = 0;
        bool resizing = false, changed = false, givenUp = false;
    };
    struct BarSymbol {            // what the expression bar names, beside the rows
        std::string ofRow;        // that they have last brought there
        std::string named;        // when this window was last on top
        std::string told;         // another one, typed or clicked elsewhere since he chose the row
        bool wasToldAway = false; // while he was in another window
    };

    // GridView.cpp
    int TitleHeight() const { return m_textHeight + 4; }
    CRect GridArea() const;
    void Relayout();
    void HideBars();
    void UpdateBars();
    int LastTop() const;
    int LastFirst() const;
    int TopForCursor() const;
    void FillWithLines();
    void PutCursor(int line);
    bool AgreesToLoseColumn(int column, const char* verb, const std::string& keptRow = "");
    void TurnPage(UINT code);
    void OnFont();
    void OnLayoutCommand(UINT id);

    // GridMeaning.cpp
    void NoteHand();
    int PressedLine() const;
    Doubt DoubtNow() const;

    // GridPaint.cpp
    GridTile VisibleTile() const;
    class OnPaper; // while one lives, the columns have their widths there
    std::vector<int> PaperWidths();
    GridPages Pages() const;
    CRect InnerRect(const GridTile& tile, int line, int column, bool spansLine) const;
    void DrawHeader(CellPainter& painter, const GridTile& tile, const GridChrome& chrome);
    void DrawGridLines(CDC& dc, const GridTile& tile, int firstLine, int endLine);
    void DrawLine(CellPainter& painter, const GridTile& tile, int line, ShownCell* shown);
    void DrawTile(CDC& dc, const GridTile& tile, const GridChrome& chrome, ShownCell* shown);
    void DrawStaleCells(CellPainter& painter, const GridTile& tile, int line, ShownCell* shown);
    void DrawFrames(CDC& dc);
    bool MarkLine(int line, LineState state);

    // GridInput.cpp
    bool StoreEdit(UINT key);
    void ShowColumnsAgain();
    bool InHeader(CPoint point) const { return point.y >= m_gridTop && point.y < LinesTop(); }
    std::vector<const void*> RowsInSight() const;
    const void* RowSeenOn(int line, const std::vector<const void*>* seen) const; // null: none
    int LineOf(const void* row, int otherwise) const;
    int MeantLine(CPoint point) const;
    const void* RowJustCome(int line) const;    // in the place of another one, which a click there may mean; else null
    const void* RowInDoubt(CPoint point) const; // that a click there means, though it may be meant for the other one; else null
    void DragHeader(int x);
    void MoveDraggedTo(int target);
    bool IsDraggedOutOfSight(CPoint point) const;
    void GiveUpHeaderDrag();
    void DragLine();
    bool EndPress(const Press& press, CPoint end); // false: not on its line
    void SetDropLine(int line);
    void ScrollUnderDrop();

    ColumnStrip& m_columns;
    const GridHabits m_habits;
    int m_rowHolds = 0;
    GridColors m_colors = GridColors::Factory();
    std::optional<GridColors> m_paperColors; // while a page is drawn
    std::vector<int> m_paperWidths;          // of the used columns, as they were when the printing began
    LOGFONT m_logFont = FactoryGridFont();
    mutable CFont m_font;
    int m_textHeight = 1, m_gridTop = 0;
    bool m_gridLines = true, m_groupLine = false;
    std::string m_layoutPath;

    int m_topLine = 0, m_cursorLine = 0, m_wheelRest = 0;
    bool m_cursorPlaced = false;
    Doubt m_doubt = Doubt::None; // since the cursor was placed
    bool m_rowIsLatest = false;  // chosen since the columns last changed
    bool m_hasComeUp = false;
    LastTouch m_touch;          // of the rows
    bool m_hasReturned = false; // from another window since
    BarSymbol m_bar;
    bool m_wasLeft = false; // for another window, whose symbol the expression bar shows since

    // What the last paint has left on the screen, line by line. No lines while the next paint is awaited.
    std::vector<ShownCell> m_shown;
    std::vector<LineState> m_lineStates;
    int m_shownLines = 0, m_shownColumns = 0;
    bool m_refreshPosted = false, m_updatingBars = false;

    std::optional<HeaderDrag> m_headerDrag;
    std::optional<Press> m_press; // on a line, while the button is down
    int m_clickedLine = -1;       // while the cursor stays there
    CPoint m_pointer;             // over the lines
    uint64_t m_pointerMoved = 0;  // tick count
    RowsBeforeMove<const void*> m_seen;
    const void* m_rowJustCome = nullptr; // to its line when he clicked on it; only compared
    int m_hoveredColumn = -1, m_draggedLine = -1, m_dropLine = -1;
    int m_clickedTitle = -1, m_titleRelease = 0; // who has just sorted by it or changed it means the row with his next key
    std::optional<CPoint> m_menuPlace;           // where the mouse left a title's menu
    COleDropTarget m_dropTarget;
    CQuoteEdit m_editor;
    std::string m_textBeforeEdit;
    int m_topBeforeEdit = 0;
    int m_firstBeforeEdit = -1;     // column, when the field's had to be scrolled to
    bool m_editsCursorLine = false; // also while the editor is being made
};
