// A web page about the window's symbol: the browser, the streaming headlines and the message board. Belongs to its window.
// The document's text is empty, an address, or a template, a blank and a symbol.
#pragma once
#include "platform/ui/include/WebView.h"
#include "ravolt/base/PageAddress.h"
#include "ravolt/base/QView.h"
#include "ravolt/browser/SymbolLookup.h"

#include <map>

class CMSBrowserView : public CQView, private WebListener {
public:
    explicit CMSBrowserView(ChildWindowKind kind = kBrowserWindow);

    CWebView& Web() { return m_web; }

    ChildWindowKind GetKind() const override;
    bool Initialize(bool restoring) override;
    bool FollowExpression(const std::string& expression) override { return FollowSymbol(expression), true; }
    ExprLink Link() const override { return {int16_t(m_link), kLinkNever}; } // an interval is meant for the charts
    void OnCaptionButton(CaptionBarControl& button) override;
    void SaveState(StreamData& stream) const override;
    bool LoadState(StreamData& stream) override;
    bool SkipState(StreamData& stream) override;
    bool RefreshView() override;
    bool OnTitleFormatChanged() override { return LoadPage(), true; }
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    BOOL PreTranslateMessage(MSG& message) override; // F5 loads the page again

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnDestroy() override;
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC& dc) override;
    void OnDraw(CDC& dc) override;
    void OnSetFocus(CWnd* old) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    BOOL OnHelpInfo(HELPINFO& info) override;

private:
    struct Kind;
    static Kind& RowOf(ChildWindowKind kind);

    void SetLink(int32_t link);
    void FollowSymbol(const std::string& expression);

    void ShowPage(PageAddress page);
    void LoadPage();
    void NavigateWithParameters();
    void UpdateCaption();
    std::string AskedSymbol() const; // in the page's address

    bool OnBeforeNavigate(const std::string& address, bool clicked) override;
    void OnWalkHistory() override { m_userLeads = m_walksHistory = true; }
    void OnNavigateComplete(const std::string& address) override;
    void OnNavigateError(const std::string& address) override;
    void OnStatusText(const std::string& text) override;
    void OnTitleChange(const std::string&) override { UpdateCaption(); }
    void OnCommandState(bool back, bool forward) override;
    void TakeListedPage(const PageAddress& page, const std::string& firstValue);
    void TakeSymbol(const std::string& symbol);

    void BindCommands();
    void OnBrowserBack();
    void OnBrowserForward();
    void OnBrowserRefresh();
    void OnHomePage();
    void OnBrokerPage();
    void OnPreferences();
    void OnPrintPage();
    void OnUpdateUrlList(CCmdUI& ui);
    void OnUrlListCommand(UINT id);

    Kind& m_kind;
    PageAddress m_page;
    std::string m_symbol;
    std::string m_serviceSymbol; // empty until the service has answered for the present symbol
    std::string m_symbolBefore;  // of the page that still stands while the service looks up the next
    bool m_isNewsSource = false;
    int32_t m_link = kLinkWhenActive;
    CaptionBarControl* m_linkButton = nullptr; // the frame's
    bool m_canGoBack = false, m_canGoForward = false;
    bool m_userLeads = false; // the page under way is not the one that this view has asked for
    bool m_walksHistory = false;
    std::map<std::string, std::string> m_symbolsOfStories; // by address
    SymbolLookup m_lookup;
    CWebView m_web{{}, this};
};

class CStreamingHeadlineView : public CMSBrowserView {
public:
    CStreamingHeadlineView() : CMSBrowserView(kHeadlinesWindow) {}
};

class CMessageBoardBrowserView : public CMSBrowserView {
public:
    CMessageBoardBrowserView() : CMSBrowserView(kMessageBoardWindow) {}
};
