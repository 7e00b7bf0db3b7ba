// The window of one chart. Its parts do the work; here are its panes, how it is painted, and what the frame, the panes and the user tell
// it. Its files: ChartView (life, messages and notices), ChartLayout (panes and painting), ChartInput (keys, and text that is dropped).
#pragma once
#include "platform/ui/include/RowsBeforeMove.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/QView.h"
#include "ravolt/chart/ChartCommands.h"
#include "ravolt/chart/ChartCursor.h"
#include "ravolt/chart/ChartExpression.h"
#include "ravolt/chart/ChartFiles.h"
#include "ravolt/chart/ChartLines.h"
#include "ravolt/chart/ChartMenus.h"
#include "ravolt/chart/ChartMouse.h"
#include "ravolt/chart/ChartScroll.h"
#include "ravolt/chart/ChartStudies.h"
#include "ravolt/panes/ChartHost.h"
#include "ravolt/statistics/RavoltStatistics.h"

#include <map>

class ESnapshot;

class EChartView : public CQView, public ChartHost {
public:
    EChartView();
    ~EChartView() override;
    EDocument* GetDocument() const { return static_cast<EDocument*>(CQView::GetDocument()); }

    // Host of the panes
    CWnd* GetWnd() override { return m_hWnd ? this : nullptr; }
    void InvalidateArea(const CRect& client) override;
    void ShortenPriceText(std::string& text) const override { m_expression.ShortenPriceText(text); }
    std::string WithDecimals(std::string price, uint8_t priceType) const override { return m_expression.WithDecimals(price, priceType); }
    void RecordsChanged(TRecSetCurve& curve, int32_t first, int32_t last) override;
    void RecordsReset(TRecSetCurve& curve) override;
    void StudyChanged(CDataPane& pane, int32_t first, int32_t last) override;
    void SetCursorRecordAll(int32_t record) override;
    void OnCursorRecordChanged(int32_t record) override;
    int32_t DataWindowRecord() const; // under the cursor, or the newest one until the mouse has been on a chart
    void OnPulled(int32_t records) override { m_scroll.BroadcastTime(MiddleIndex(), records); }
    void OnSpacingChanged() override;
    bool IsMouseInside() const override { return m_mouse.IsInside(); }
    bool LeavesOutTrades() const override { return m_bTickChart && m_expression.LeavesOutTrades(); }
    bool HasSplitSince(ETime day) const override;
    void RefreshCursorWindow() override { m_cursor.RefreshCursorWindow(); }
    int GetCoveredHeight() const override;

    bool SetExpression(const std::string& text, bool forced, bool linkOnly) { return m_expression.SetExpression(text, forced, linkOnly); }
    bool ChangeExpr(const std::string& text, bool tellUnknown) { return m_expression.ChangeExpr(text, tellUnknown); }
    void OnExpressionChanged(const std::string& expression, const std::string& symbol, bool ticks);
    void ShowLinkModes();

    // Panes and painting
    void LayoutPanes(int width, int height);
    void LayoutPanes();
    bool AddPane(int curve, bool studyPane, int studyType = 0);
    void RemovePane(CDataPane& pane);
    void RemovePaneAt(int index); // never the price pane
    void RemoveStudyPanes(bool relayout);
    void ApplyScaleModes(bool log, bool autoScale);
    void MeasureLabels();
    CSize LayoutForPaper(const CDC& dc); // answers the chart's size there
    void DeriveSymbolFont();
    void ApplyFont();
    void DrawChart(CDC& dc);

    void ShowSnapshotBar(int show);
    bool IsSnapshotBarShown() const;
    ESnapshot* GetSnapshotBar() const { return m_pSnapshotBar.get(); }
    void KeepChildVisible(CWnd* child);
    void ForgetOtherPlaces() { m_otherPlaces.clear(); }

    // What every kind of window may be told
    ChildWindowKind GetKind() const override { return kChartWindow; }
    bool Initialize(bool fromWorkspace) override;
    bool FollowExpression(const std::string& expression) override;
    ExprLink Link() const override { return m_link; }
    std::string Interval() const override { return m_expression.Interval(); }
    bool FollowOption(const std::string& symbol, SymbolLink side) override;
    void FollowPair(const std::string& request) override;
    void SetSymbolLink(SymbolLink link) override;
    bool DeletesUnderMouse(CPoint client) const override;
    void ReleaseSelection() override;
    void OnCaptionButton(CaptionBarControl& button) override;
    void SaveState(StreamData& stream) const override { m_files.SaveState(stream); }
    bool LoadState(StreamData& stream) override { return m_files.LoadState(stream); }
    bool RefreshView() override;
    bool OnTitleFormatChanged() override;
    void OnChartDisplayChanged() override;
    void OnRightMarginChanged() override;

    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    DROPEFFECT OnDragEnter(CDataObject& data, DWORD keys, CPoint point) override;
    DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point) override;
    BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    void OnDraw(CDC& dc) override;
    void OnBeginPrinting(CDC& dc, CPrintInfo& info) override;
    void OnPrint(CDC& dc, CPrintInfo& info) override;
    void OnEndPrinting(CDC& dc, CPrintInfo& info) override;
    void OnFrameSizeChanged(const WINDOWPOS& pos) override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;

    ExprLink m_link;
    int m_nPairMode = 0;
    int m_nActivePane = 0; // that the user works with

    ChartExpression m_expression{*this};
    ChartScroll m_scroll{*this};
    ChartCursor m_cursor{*this};
    ChartMouse m_mouse{*this};
    ChartMenus m_menus{*this};
    ChartLines m_lines{*this};
    ChartStudies m_studies{*this};
    ChartCommands m_commands{*this};
    ChartFiles m_files{*this};

protected:
    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; } // the panes cover everything
    BOOL OnHelpInfo(HELPINFO& info) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnKeyUp(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnMouseMove(UINT flags, CPoint point) override { m_mouse.OnMouseMove(flags, point); }
    void OnMouseLeave() override { m_mouse.OnMouseLeave(); }
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnSetFocus(CWnd* old) override;
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override { m_mouse.OnLButtonUp(flags, point); }
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnRButtonDown(UINT, CPoint) override { TakePress(); }
    void OnRButtonUp(UINT, CPoint point) override { m_mouse.OnRButtonUp(point); }
    BOOL OnMouseWheel(UINT flags, short delta, CPoint screen) override;

private:
    void BindMessages();
    void AddLinkButtons();
    LRESULT OnToggleMaximized(WPARAM, LPARAM);
    void FlushChanges(); // to the panes
    void FlushSoon();
    void ExchangePlaces();
    void NarrowScales(CDC& dc);
    void TakePress(); // of any button
    int PaneInSight();
    bool HasSelectionOutside(const CDataPane& pane) const;
    bool HasClickOutside(const CDataPane& pane) const; // as his last, anywhere on the screen
    bool AgreesToRemovePane(const CDataPane& pane);
    bool AgreesToRemoveChosen();

    CaptionBarControl *m_pSymbolLinkButton = nullptr, *m_pIntervalLinkButton = nullptr; // the frame's
    std::unique_ptr<ESnapshot> m_pSnapshotBar;
    COleDropTarget m_dropTarget;
    CFont m_font;         // m_lfChart
    ChartChange m_change; // that the panes don't know of yet
    ChartTimer m_updateTimer;
    bool m_bWasMinimized = false, m_isMaximized = false;
    std::map<HWND, CPoint> m_otherPlaces; // of the Data Window and the snapshot bar: in the small chart while it is maximized, and back
    bool m_deletes = false;               // when the key is released
    bool m_comesByPress = false;          // to the front, by the mouse; that press is still to come
    struct SeenPane {
        CRect place;
        const CDataPane* pane;
    };
    RowsBeforeMove<SeenPane> m_seenPanes;
    std::optional<CPoint> m_restingMouse; // since the keys came by themselves, or since he deleted something: he doesn't think of it
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::Chart};
};
