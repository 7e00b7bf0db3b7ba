// Time and sales, or tabular bars: the records of one expression as a table, the newest on top. Belongs to its window.
#pragma once
#include "ravolt/base/PendingExpression.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/grid/GridView.h"
#include "ravolt/panes/HitTester.h"
#include "ravolt/quotes/ExpressionQuote.h"
#include "ravolt/statistics/RavoltStatistics.h"
#include "ravolt/table/TableLayout.h"
#include "ravolt/table/TableRecords.h"

class CaptionBarControl;
class MapSymbol_FindTagOrChain;

class EBASView : public GridView {
public:
    explicit EBASView(ChildWindowKind kind = GetLastOpenedKind());
    ~EBASView() override;

    // False when nothing was asked for, or the symbol is not known yet.
    bool SetExpression(const std::string& text, bool forced, bool linkOnly);
    bool ChangeExpr(const std::string& text, bool tellUnknown);
    std::string GetExprNoParams() const; // as the service writes it
    bool IsBidAskSales2() const;
    const TableRecords& Records() const { return m_records; }
    const std::string& Notice() const { return m_notice; } // why the table is empty

    void ScrollRecords(int count); // positive: to newer ones
    bool GoToTime(ETime time);

    TableLayout GetLayout() const;
    void SetLayout(const TableLayout& layout); // all but its expression
    void SaveState(StreamData& stream) const override;
    [[nodiscard]] bool LoadState(StreamData& stream) override;

    ChildWindowKind GetKind() const override { return IsTape() ? kTimeAndSalesWindow : kBarDataWindow; }
    bool Initialize(bool restoring) override;
    bool FollowExpression(const std::string& expression) override { return SetExpression(expression, false, false), true; }
    ExprLink Link() const override { return {m_link.m_nSymbolLink, IsTape() ? int16_t(kLinkNever) : m_link.m_nIntervalLink}; }
    std::string Interval() const override;
    bool FollowOption(const std::string& symbol, SymbolLink side) override;
    void FollowPair(const std::string& request) override;
    void OnCaptionButton(CaptionBarControl& button) override;
    bool RefreshView() override;
    bool OnTitleFormatChanged() override { return UpdateTitle(), true; }

    int LineCount() const override { return VisibleLines(); }
    std::string ColumnTitle(int column) const override;
    std::string TitleHint(int column) const override;
    GridCell Cell(int line, int column) const override;
    void OnDraw(CDC& dc) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point) override;
    BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point) override;

private:
    enum Timer : UINT { kTimerDragScroll = 51, kTimerRepaint = 52 };
    struct DragScroll {
        int anchorY = 0;
        UINT keys = 0;    // that were held at the press; a late release comes with those of the next word
        double speed = 0; // records a step
        bool scrolled = false;
    };
    struct CursorTimes {
        ETime begin, end;
    };

    // BASView.cpp
    bool IsTape() const { return m_mode == TableMode::TimeAndSales; }
    void BindMessages();
    void OnRecordsChanged();
    void ShowRecords();
    void FitRows();
    std::string EmptyReason() const;
    void BeginCells() override;
    bool PrintsWhite() const override;
    void UpdateVerticalBar() override;
    void OnColumnsChanged() override;
    void OnLookChanged() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void SaveLayout(StreamData& stream) const override;
    bool LoadLayout(StreamData& stream) override;
    bool LoadDefaultLook();
    void OnLoadDefaultLook();

    // BASExpression.cpp
    std::string RequestFor(const std::string& text, std::unique_ptr<MapSymbol_FindTagOrChain>& map) const;
    void OnRefused(const std::string& text, bool tellUnknown);
    bool TakeParts(ExprLink::Wanted wanted, const std::string& text, bool tellUnknown); // as a chart does
    void End(const std::string& text);                                                  // an option is over
    void Refresh();
    void ReturnToLiveEnd();
    std::string AskedExpression() const; // the pending one, else that of the records, as the service writes it
    std::string ShownExpression() const; // as the user knows it
    std::string KeptExpression() const;  // the pending one, else that
    void UpdateTitle();
    void ShowInToolbar(const std::string& expression, bool topViewOnly = false) const;

    // BASCommands.cpp
    void BindCommands();
    void SetOptions(const TableRequestOptions& options);
    void OnFilter();
    void OnColors();
    void OnGoToDate();
    void OnScrollToEnd(UINT id);
    void OnCursorSwitch(UINT id);
    void OnHeaderCommand(UINT id);
    void OnHeaderMenu(int column, CPoint screen) override;
    void OnLineMenu(int line, int column, CPoint screen) override;

    // BASInput.cpp
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnVScroll(UINT code, UINT position, CWnd* bar) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override { OnLButtonDown(flags, point); }
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnCaptureChanged(CWnd* next) override;
    void StepDragScroll();
    void SendCursorTime(int32_t record);
    void Select(int32_t record, bool range);
    LRESULT OnCursorTime(WPARAM end, LPARAM begin);
    void MarkCursorTimes();
    void ClearHighlight();

    const TableMode m_mode;
    ColumnStrip m_strip;
    TableColors m_tableColors = TableColors::TintsOf(GridColors::Factory());
    TableColors m_cellColors = m_tableColors; // the same, but on paper
    TableRequestOptions m_options;
    TableTracking m_tracking;
    ExprLink m_link;
    CaptionBarControl *m_symbolButton = nullptr, *m_intervalButton = nullptr; // the frame's

    std::string m_expression; // as it was given, before mapping and parameters
    std::unique_ptr<MapSymbol_FindTagOrChain> m_symbolMap;
    PendingExpression m_pending{[this] { ChangeExpr(std::string(m_pending.Text()), m_tellUnknown); }};
    bool m_tellUnknown = false, m_endsInPast = false;
    bool m_standsStill = false; // and the title says so
    std::string m_notice;
    ExpressionQuote m_quote{[this] { End(KeptExpression()); }};
    TableRecords m_records{m_mode, [this] { OnRecordsChanged(); }};
    bool m_repaintDue = false;

    CSelectionSet m_selection;
    std::optional<int32_t> m_selectAnchor;
    CHighlightRange m_highlight;
    std::optional<CursorTimes> m_awaitedTimes; // another window's cursor lies before the ticks that have come
    bool m_sending = false;
    std::optional<DragScroll> m_drag;
    int m_menuColumn = 0;
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::TimeAndSales};
};
