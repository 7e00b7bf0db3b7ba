// A child window that shows a web page. Owned by whoever makes it; its listener outlives it.
// Only http and https are fetched, also for what a page loads, and nothing is stored on disk. A link to a new window opens in the same
// view; downloads and mail links go to ShellOpen, and only after a click. A page that can't be loaded says so in the window.
// Characters that the page has no use for go to the parent as WM_CHAR, and so does WM_CONTEXTMENU when the view has no menu of its own.
#pragma once
#include "platform/ui/include/Wnd.h"

class CFindReplaceDialog;
class WebRecorder;
struct DlgRow;

// A load is told in this order, also for "about:blank". Only OnBeforeNavigate can come from inside a call to the view.
class WebListener {
public:
    // False cancels. Asked for each redirect too, and for a clicked link of any scheme, so that a page of the program's own can
    // have links like "symbol:2" that its listener answers.
    virtual bool OnBeforeNavigate(const std::string& /*address*/, bool /*clicked*/) { return true; }
    virtual void OnWalkHistory() {} // the load that follows, if there is one, is the user's going back or forward
    virtual void OnNavigateComplete(const std::string& /*address*/) {} // the one reached, after redirects
    virtual void OnDocumentComplete(const std::string& /*address*/) {}
    virtual void OnNavigateError(const std::string& /*address*/) {} // in place of those two

    virtual void OnStatusText(const std::string& /*text*/) {}   // the link under the mouse, or empty
    virtual void OnTitleChange(const std::string& /*title*/) {} // empty for a page without one
    virtual void OnCommandState(bool /*back*/, bool /*forward*/) {}

protected:
    ~WebListener() = default;
};

enum class WebMaker {
    Engine, // a full browser, loaded at the first page; plain HTML stands in when its module is missing
    Plain   // text, tables and links in the palette's colours; no scripts, no pictures from the network
};

struct WebOptions {
    WebMaker maker = WebMaker::Engine;
    bool scripts = true;
    bool contextMenu = true;
    bool scrollBars = true;
    bool history = true; // else nobody goes back: what it shows belongs to another choice
    std::string folder;  // plain HTML only: the files in it may be shown, by their path or by a link
};

struct WebLink {
    std::string address;
    int bottom = 0; // of its paragraph, in the window
};

enum class WebCommand { Print, PrintPreview, SaveAs, Find, SelectAll };
enum class WebState { Empty = 0, Loading = 1, Complete = 4 };

class CWebView : public CWnd {
public:
    static constexpr char kBlank[] = "about:blank";

    explicit CWebView(WebOptions options = {}, WebListener* listener = nullptr);
    using CWnd::Create;
    [[nodiscard]] bool Create(const CRect& rect, CWnd* parent, UINT id); // visible; a `Custom` dialog row makes its window itself

    // Without a window all of these do nothing.
    void Navigate(const std::string& address);
    void GoBack();
    void GoForward();
    void Refresh();
    void Stop();
    // A page of the program's own, under the address "about:blank". OnBeforeNavigate isn't asked.
    void SetHtml(const std::string& html);
    void SetElementHtml(const std::string& id, const std::string& html); // what lies inside that element of the loaded page
    void Exec(WebCommand command, const std::string& name = "");         // SaveAs suggests that name for the file
    void Find(const CFindReplaceDialog& dialog); // what a dialog of the owner's asks for; WebCommand::Find opens one of the view's own

    std::string GetLocationURL() const;
    std::string GetTitle() const;
    WebState GetReadyState() const;        // a failed load is complete too
    std::string GetFailure() const;        // what the window says in place of a page; empty while it shows one
    int GetContentHeight() const;          // plain HTML only: what the page needs at the present width
    std::vector<WebLink> GetLinks() const; // plain HTML only: as they stand now, from top to bottom

    WebRecorder* Recorder() const; // null unless RAVOLT_WEB=record

    // Ctrl+C copies from the page, whatever the frame uses it for; Alt+Left and Alt+Right walk its history.
    BOOL PreTranslateMessage(MSG& message) override;

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;

private:
    WebOptions m_options;
    WebListener* m_listener;
};

// A page in a dialog. It takes the room that the dialog gains when it is sized.
DlgRow WebPageRow(UINT id, WebOptions options, WebListener* listener);

// With RAVOLT_WEB=record, views fetch nothing and keep here what they were asked. Each load ends well in the next turn of the loop.
class WebRecorder {
public:
    std::vector<std::string> addresses; // of every load, also by back, forward and refresh
    std::string html;                   // of SetHtml, with what SetElementHtml put in
    std::vector<std::pair<WebCommand, std::string>> commands;

    // What a user or a server would do.
    virtual void Click(const std::string& address) = 0;
    virtual void Redirect(const std::string& address) = 0; // the page goes there by itself
    virtual void Hover(const std::string& address) = 0;
    virtual void SetTitle(const std::string& title) = 0;
    virtual void FailLoad() = 0; // the one under way

protected:
    ~WebRecorder() = default;
};
