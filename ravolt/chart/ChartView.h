// The window of one chart. Its files: ChartView (life and messages), ChartExpression, ChartLayout (panes and painting), ChartInput,
// ChartCursor, ChartCommands, ChartStudies, ChartMenus, ChartFiles.
#pragma once
#include "client/include/SnapshotSet.h"
#include "ravolt/base/BASFilterDialog.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/base/QView.h"
#include "ravolt/chart/CursorWnd.h"
#include "ravolt/panes/ChartHost.h"
#include "ravolt/statistics/RavoltStatistics.h"

#include <set>

class ESnapshot;
class CaptionBarControl;
class CStudy;
class PaneStudies;
struct StudyRow;
class MapSymbol_FindTagOrChain;
class PaneLines;
class StreamData;

class EChartView : public CQView, public ChartHost, private ISSSetSink {
public:
    EChartView();
    ~EChartView() override;
    EDocument* GetDocument() const { return static_cast<EDocument*>(CQView::GetDocument()); }

    // Host of the panes
    CWnd* GetWnd() override { return m_hWnd ? this : nullptr; }
    void InvalidateArea(const CRect& client) override;
    void ShortenPriceText(std::string& text) const override; // two decimals for shares, when wanted
    void RecordsChanged(TRecSetCurve& curve, int32_t first, int32_t last) override;
    void RecordsReset(TRecSetCurve& curve) override;
    void StudyChanged(CDataPane& pane, int32_t first, int32_t last) override;
    void SetCursorRecordAll(int32_t record) override;
    void OnCursorRecordChanged(int32_t record) override;
    void BroadcastTime(int32_t record) override;
    bool IsMouseInside() const override { return !m_bTrackLeave; }
    void RefreshCursorWindow() override;
    int GetCoveredHeight() const override;

    // Expression (ChartExpression.cpp)
    bool SetExpression(const std::string& text, bool forced, bool linkOnly); // as far as the link modes allow
    bool ChangeExpr(const std::string& text, bool tellUnknown);              // false: it is pending, or unknown
    void UpdateCaption();
    const std::string& Notice() const { return m_strNotice; } // what it waits for, or why it is empty

    // Panes and painting (ChartLayout.cpp)
    void LayoutPanes(int width, int height);
    void LayoutPanes();
    bool AddPane(int curve, bool studyPane, int studyType = 0);
    void RemovePane(CDataPane& pane);
    void RemovePaneAt(int index); // never the price pane
    void RemoveStudyPanes(bool relayout);
    void MeasureLabels();
    CSize LayoutForPaper(const CDC& dc); // answers the chart's size there
    void ApplyFont();
    void DrawChart(CDC& dc);

    // Studies (ChartStudies.cpp)
    void EditStudy(CStudy& study);
    void RemoveStudy(CStudy& study); // a pane goes with its study
    void RemoveAllStudies();
    bool ChangeStudies(int pane, const std::function<bool(PaneStudies&)>& change); // true when `change` says that it has changed them

    // Layouts and workspaces (ChartFiles.cpp)
    void SaveLayout(StreamData& stream, bool withLines) const;
    bool LoadLayout(StreamData& stream); // false: it is none, and nothing has changed
    void SaveState(StreamData& stream) const;
    void LoadState(StreamData& stream);
    bool LoadDefaultLayout();

    // Cursor and linked charts (ChartCursor.cpp)
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels);
    void OnCursorLabelClick(int line, int y);
    void UpdateCursorWindow(int32_t record);
    void KeepChildVisible(CWnd* child);
    void SetCursorTracking(int on);
    void ShowDataWindow(int show);
    bool IsDataWindowVisible() const { return m_pCursorWnd && m_pCursorWnd->IsVisible(); }
    void ResetCursorWindow();
    void ShowSnapshotBar(int show);
    bool IsSnapshotBarShown() const;
    ESnapshot* GetSnapshotBar() const { return m_pSnapshotBar.get(); }
    void SetTimeSync(bool on);
    void ScrollRecords(int records); // by the wheel and the keys
    void ScrollPages(int pages);
    void ScrollPrice(int percent); // the price scale, which then stays where the user puts it
    void ScrollToNewest();

    // Setters of the chart commands (ChartCommands.cpp); each tells the workspace
    void SetChartStyle(int style);
    void SetLogScale(int on);
    void SetAutoScale(int on);
    void SetAutoScalePrice(int on);
    void SetGrid(int on);
    void SetLeadingZeros(int on);
    void SetShowPriceLabel(int on);
    void SetShowStudyLabels(int on);
    void SetShowCursorPriceLabel(int on);
    void SetShowClickPriceLabel(int on);
    void SetExtCursorSend(int on);
    void SetExtCursorReceive(int on);
    void SetRememberVScale(int on);
    void ApplyScaleModes(bool log, bool autoScale);
    void ChangeBars(bool (CHScalePane::*change)()); // their spacing or width
    void ResetSpacing();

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

protected:
    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; } // the panes cover everything
    BOOL OnHelpInfo(HELPINFO& info) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnKeyUp(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnMouseLeave() override;
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnRButtonUp(UINT flags, CPoint point) override;
    BOOL OnMouseWheel(UINT flags, short delta, CPoint screen) override;
    BOOL OnSetCursor(CWnd* window, UINT hit, UINT message) override;

private:
    enum Timer : UINT { kTimerBlink = 3, kTimerHover = 6, kTimerUpdate = 7, kTimerAnswer = 9 };
    void StartTimer(Timer id, int ms, void (EChartView::*tick)()); // nothing while it runs
    bool StopTimer(Timer id);                                      // did it run?

    void BindMessages();
    void BindCommands(); // ChartCommands.cpp, from its tables
    void Initialize(bool fromWorkspace);
    void AddLinkButtons();
    void ShowLinkModes();
    LRESULT OnInitialize(WPARAM, LPARAM fromWorkspace);
    LRESULT OnWindowRequest(WPARAM code, LPARAM lParam);
    LRESULT OnBroadcastCommand(WPARAM command, LPARAM argument);
    LRESULT OnViewNotice(WPARAM what, LPARAM);
    LRESULT OnCaptionButton(WPARAM, LPARAM button);
    LRESULT OnToggleMaximized(WPARAM, LPARAM);

    // Expression
    LRESULT OnSetExpressionText(WPARAM, LPARAM text);
    LRESULT OnPairRequest(WPARAM text, LPARAM);
    bool ChangeExprByUser(const std::string& text, bool tellUnknown);
    void OnRefused(const std::string& text, bool tellUnknown);
    void Retry();
    void AwaitAnswer();
    void CheckAnswer();
    std::string NoPricesNotice() const;
    void ShowNotice();
    std::string AskedExpression() const; // the pending one, else that of the bars, as the service writes it
    std::string KeptExpression() const;  // the same as the user knows it
    void ShowInToolbar() const;
    void RequestSnapshot(const std::string& symbol);
    std::string ShownExpression() const; // as the user knows it
    void FlushChanges();                 // changed records to the panes
    void OnFilter();

    // Layout
    void DeriveSymbolFont();
    void OnFont();
    void DrawSeparator(CDC& dc, const CRect& rect) const;
    void NarrowScales(CDC& dc);
    int SeparatorAt(CPoint point) const; // the pane below it, 0: none
    void BeginSeparatorDrag(int pane, CPoint point);
    void InvalidateSeparatorBar();
    void MoveSeparatorBar(int y);
    void EndSeparatorDrag();

    // Input
    void TrackMouse();
    void FlushMouseMove();
    int PaneAt(CPoint point) const; // -1: none
    bool ExchangePanes(UINT flags, CPoint point);
    void SelectRecords(UINT flags);
    void Blink();
    void StoreVScale();
    bool MoveSelectedLine(UINT key);
    void RemovePaneUnderCursor();
    void ReleaseSelectedLines(const CDataPane* except = nullptr);
    void OnGoToDateCommand();
    LRESULT OnGoToDate(WPARAM date, LPARAM position);

    // Drawings (ChartLines.cpp)
    void BindLineCommands();
    bool MayRemoveAllLines(); // asks
    void OnEditLines();
    bool AskLines(const std::function<bool(PaneLines&)>& question); // of each pane, up to the first yes
    bool OfferToLines(CPoint point, const std::function<bool(PaneLines&)>& offer);
    bool DisplayLineMenu(CPoint point); // false when no line is there
    void ShowHitLineMenu(CPoint point); // of the active pane

    // Cursor
    LRESULT OnCursorTime(WPARAM next, LPARAM time);
    LRESULT OnSyncTime(WPARAM, LPARAM);
    int32_t IndexOfTime(uint32_t time) const; // the next record when there is none of that time
    void CreateCursorWindow();

    // Studies
    void BindStudyCommands();
    CDataPane* PaneFor(const StudyRow& row) const; // null for a study that makes its own
    void OnStudyCommand(const StudyRow& row);
    LRESULT OnEditToggledStudy(WPARAM button, LPARAM);
    void OnStudiesChanged(CDataPane& pane); // a study pane that is empty goes
    bool HasStudies() const;
    void OnEditStudies();
    CStudy* SelectedStudy() const;
    void ReleaseSelectedStudies(const CDataPane& except);
    void EditSelectedStudy(bool immediate);
    bool DeleteSelectedStudy();                 // false: none is selected
    void DisplayMenuOf(int pane, CPoint point); // or of its selected study
    void DisplayStudyMenu(CPoint point);

    // Commands, menus, files
    void ChangeDisplay(int& setting, int on);
    void OnRememberVScale();
    void OnColors();
    void OnSymbolWindow(UINT id);
    void OnChartURL(UINT id);
    void OnLockCursor();
    void OnTimeSync();
    void OnEmitTick();
    void OnLayoutSave();
    void OnLayoutLoad();
    void OnLayoutSetDefault();
    void OnLayoutLoadDefault();
    void ShowMenu(UINT resource, CPoint point);
    void DisplayBarPaneMenu(CPoint point);
    void DisplayPaneMenu(CPoint point);
    void SavePanes(StreamData& stream, bool allLines) const;
    void SaveAppearance(StreamData& stream) const;
    void LoadPanes(StreamData& stream, int version);
    void LoadOldPanes(StreamData& stream);
    void LoadOldCurve(StreamData& stream, bool withAverages);
    void LoadAppearance(StreamData& stream, bool layout);
    void FitColorsToGround();
    void ApplyLoaded();

    std::set<Timer> m_timers; // running
    DlgBASFilter m_tickFilter;
    SnapshotSet* m_pSnapshotSet = nullptr; // keeps the symbol's quote subscribed
    std::string m_strSnapshotSymbol;
    std::string m_strExpr;      // as last applied
    bool m_allSessions = false; // of its bars of minutes, also while it shows others
    PendingExpression m_pending{[this] { Retry(); }};
    std::string m_strNotice;   // as it is drawn
    std::string m_strWhyEmpty; // of a record set without prices
    bool m_bTellUnknown = false;
    int m_nPairMode = 0;
    ExprLink m_link;
    CaptionBarControl *m_pSymbolLinkButton = nullptr, *m_pIntervalLinkButton = nullptr; // the frame's
    std::unique_ptr<MapSymbol_FindTagOrChain> m_pSymbolMap;                             // of an expression that has other names
    std::string m_strLayoutFile;
    CFont m_font; // m_lfChart

    std::unique_ptr<ECursorWnd> m_pCursorWnd;
    std::unique_ptr<ESnapshot> m_pSnapshotBar;
    COleDropTarget m_dropTarget;
    ChartChange m_change; // that the panes don't know of yet
    bool m_bWasMinimized = false;
    bool m_bTimeSync = false;
    bool m_bTrackLeave = true; // ask to be told when the mouse leaves
    int m_nActivePane = 0, m_nPressedPane = -1, m_nMenuPane = 0;
    bool m_bDragSeparator = false;
    int m_nDragY = 0;
    UINT m_nMouseFlags = 0;
    CPoint m_ptMouse;
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::Chart};
};
