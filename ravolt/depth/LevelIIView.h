// The window of a symbol's order book, or of its regional quotes: a quote pane and a meter above the rows of both sides.
#pragma once
#include "platform/ui/include/DragDrop.h"
#include "platform/ui/include/SmallCtrls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/depth/DepthPainter.h"
#include "ravolt/depth/LevelIISetSorter.h"
#include "ravolt/quotes/SingleQuotePane.h"

class CaptionBarControl;
class CMenu;

class CLevelIIView : public CQView, private PaneHost {
public:
    CLevelIIView();

    bool ChangeExpr(const std::string& text, int32_t storedLastDay = 0); // an interval behind the symbol is dropped
    const LevelIISetSorter& Book() const { return m_book; }
    const DepthSettings& Settings() const { return m_settings; }
    const DepthLayout& Layout() const { return m_layout; }
    const std::string& Notice() const { return m_notice; }

    void Save(StreamData& stream, bool layoutOnly) const;
    [[nodiscard]] bool Load(StreamData& stream, bool layoutOnly); // false: it is cut or foreign
    void SaveLayoutFile(const std::string& path) const;
    [[nodiscard]] bool LoadLayoutFile(const std::string& path);

    ChildWindowKind GetKind() const override { return m_kind; }
    bool Initialize(bool restoring) override;
    bool FollowExpression(const std::string& expression) override { return ChangeLinkedExpr(expression, false), true; }
    ExprLink Link() const override { return {m_settings.link.m_nSymbolLink, kLinkNever}; } // an interval is meant for the charts
    bool FollowOption(const std::string& symbol, SymbolLink side) override;
    void FollowPair(const std::string& request) override;
    void SetSymbolLink(SymbolLink link) override;
    void OnCaptionButton(CaptionBarControl& button) override;
    void SaveState(StreamData& stream) const override { Save(stream, false); }
    bool LoadState(StreamData& stream) override { return Load(stream, false); }
    bool RefreshView() override { return ApplySettings(), true; }
    bool OnTitleFormatChanged() override { return UpdateTitle(), true; }
    bool SetCaption(const std::string& text) override;

    void FillContextMenu(CMenu& menu, CPoint client); // the row at that point becomes the one that commands act on

    void OnDraw(CDC& dc) override;
    void OnPrint(CDC& dc, CPrintInfo& info) override;
    BOOL OnPreparePrinting(CPrintInfo& info) override;
    void OnInitialUpdate() override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    DROPEFFECT OnDragEnter(CDataObject& data, DWORD keys, CPoint point) override { return OnDragOver(data, keys, point); }
    DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point) override;
    BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point) override;

private:
    struct Hit {
        BookSide side = BookSide::Bid;
        LevelIIFooer row;
    };

    // Life and symbol (LevelIIView.cpp)
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    CWnd* GetWnd() override { return m_hWnd ? this : nullptr; }
    void InvalidateArea(const CRect& client) override;
    void FillDefaultPane();
    void ChangeLinkedExpr(const std::string& text, bool direct);
    bool OpenSymbol(const std::string& symbol, int32_t storedLastDay = 0);
    bool LeaveUnknownSymbol(); // false: there is no reason
    void OnNews(LevelIISetSorter::News news);
    void OnSecond();
    void UpdateTitle();
    void UpdateToolbar();

    // What is on the screen (LevelIIPaint.cpp)
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void ApplySettings();
    void Relayout();
    void ScrollTo(int position);
    void ScrollByBar(UINT code, UINT position);
    void TellScrolled(); // where the first row isn't the best one
    void UpdateScrollBar();
    void RepaintRows();
    void ShowNews();
    void DrawChanges();
    void Emphasize(DepthEmphasis emphasis);
    PerSide<int> Counts() const { return {m_book.Side(BookSide::Bid).Count(), m_book.Side(BookSide::Ask).Count()}; }
    PerSide<DepthSide::LevelSizes> Sizes() const { return {m_book.Side(BookSide::Bid).Sizes(), m_book.Side(BookSide::Ask).Sizes()}; }

    // Mouse and keys (LevelIIInput.cpp)
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    BOOL OnMouseWheel(UINT flags, short delta, CPoint screen) override;
    void OnVScroll(UINT code, UINT position, CWnd* bar) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    BOOL OnHelpInfo(HELPINFO& info) override;
    bool HitTestRow(CPoint point);
    std::string HintAt(CPoint point) const;

    // Commands (LevelIICommands.cpp)
    void BindCommands();
    void BindSettings();
    void Bind(UINT id, std::function<void()> action);
    void BindSetting(UINT id, std::function<void()> change, std::function<bool()> isChecked);
    void OnSettingsChanged();
    void OnFont();
    void OnColors();
    void OnTracker();
    void OnRemoveTrackers();
    void OnToggleStaleness();
    void OnStalenessInfo();
    void OnLoadLayout();
    MakerQuote HitQuote(const std::string& expression) const;

    const ChildWindowKind m_kind = GetLastOpenedKind() == kRegionalsWindow ? kRegionalsWindow : kMarketDepthWindow;
    DepthSettings m_settings;
    LevelIISetSorter m_book{m_kind == kRegionalsWindow, [this](LevelIISetSorter::News news) { OnNews(news); }};
    CSingleQuotePane m_pane{*this};
    CScrollBar m_scrollBar;
    COleDropTarget m_dropTarget;
    CaptionBarControl* m_linkButton = nullptr; // the frame's
    std::string m_layoutPath;
    std::string m_symbolBefore; // the one to stay with when another window's next one is unknown
    bool m_isNew = false;       // not out of a workspace, and not yet sized

    std::unique_ptr<CFont> m_font;
    DepthLayout m_layout;
    DepthEmphasis m_emphasis;
    std::string m_notice;
    PerSide<std::vector<std::optional<LevelIIFooer>>> m_shownRows; // at the visible positions
    PerSide<DepthSide::LevelSizes> m_shownSizes;
    bool m_newsPosted = false, m_wasReady = false;

    Hit m_hit;
    std::optional<DepthLayout::Place> m_draggedColumn;
    PerSide<DepthColumns> m_columnsBeforeDrag;
    CDragTracker m_drag{1, 1};
    int m_wheelRest = 0;
    RavoltStatistics::Counter m_usage{RavoltStatistics::Window::MarketDepth};

    static inline LOGFONT s_lastChosenFont = FactoryGridFont();
    static constexpr LayoutKind kLayoutKind{"Market Depth Layout", "MD"};
};
