#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/WebView.h"
#include "platform/ui/include/WinApp.h"

namespace {

constexpr char kContents[] = "index.html";
constexpr UINT kDialog = 30100;
enum Control : UINT { kPage = 100, kBack, kShowContents, kPageCommand };
constexpr CSize kFirstSize{700, 680};

constexpr UINT CommandOf(WebCommand command) { return kPageCommand + UINT(command); }
constexpr AccelRow kKeys[] = {{CommandOf(WebCommand::Print), 'P', kCtrl},
                              {CommandOf(WebCommand::Find), 'F', kCtrl},
                              {CommandOf(WebCommand::Find), VK_F1 + 2},
                              {CommandOf(WebCommand::SelectAll), 'A', kCtrl}};

// map.txt: a number and a page a line
std::string PageOf(const std::string& folder, DWORD context) {
    std::string text;
    if (context && ReadWholeFile(PathJoin(folder, "map.txt"), text))
        for (const std::string& line : Split(text, '\n')) {
            const std::vector<std::string> words = Split(Trim(line), ' ', false);
            if (words.size() == 2 && DWORD(ParseInt(words[0])) == context && FileExists(PathJoin(folder, words[1]))) return words[1];
        }
    return kContents;
}

// The program has one at most. It belongs to the main window, so that it outlasts a dialog beside that, or to the question that blocks it.
class HelpViewer : public CDialog, private WebListener {
public:
    static void Show(const std::string& folder, const std::string& page) {
        if (s_open && s_open->IsBehindQuestion()) s_open->DestroyWindow(); // it opens anew over that
        CWnd* main = AfxGetMainWnd();
        if (!s_open && !(s_open = new HelpViewer(folder))->Create(main && main->IsWindowEnabled() ? main : nullptr)) return;
        s_open->ShowPage(page);
        s_open->ShowWindow(SW_SHOWNORMAL);
        s_open->SetForegroundWindow();
        s_open->Page().SetFocus();
    }

private:
    explicit HelpViewer(const std::string& folder)
        : CDialog(kDialog, "Help", {}), m_folder(folder), m_rows{WebPageRow(kPage, {.maker = WebMaker::Plain, .folder = folder}, this),
                                                                 dlg::Buttons(DlgRow::kBottom), dlg::Push(kBack, "&Back").Disabled(),
                                                                 dlg::Push(kShowContents, "&Contents"), dlg::Push(IDCANCEL, "Close")} {
        SetRows(m_rows, nullptr);
        m_sizeable = true;
        m_returnsKeys = m_isLookedUp = true;
        m_minSize = kFirstSize;
        OnCommand(kBack, &HelpViewer::OnBack);
        OnCommand(kShowContents, &HelpViewer::OnContents);
        OnCommandRange(kPageCommand, CommandOf(WebCommand::SelectAll), &HelpViewer::OnPageCommand);
    }

    bool IsBehindQuestion() const {
        const CWnd* owner = GetOwner();
        return owner && !owner->IsWindowEnabled() && GetActiveWindow() != this;
    }

    CWebView& Page() { return static_cast<CWebView&>(*GetDlgItem(kPage)); }
    void ShowPage(const std::string& page) { Page().Navigate(PathJoin(m_folder, page)); }
    void OnBack() { Page().GoBack(); }
    void OnContents() { ShowPage(kContents); }
    void OnPageCommand(UINT id) { Page().Exec(WebCommand(id - kPageCommand)); }

    // They mean this page, and not the main window's.
    BOOL PreTranslateMessage(MSG& message) override {
        return TranslateAccelerator(*this, kKeys, message) || CDialog::PreTranslateMessage(message);
    }

    void OnOK() override {}
    void OnCancel() override { EndDialog(IDCANCEL); }
    void PostNcDestroy() override { delete std::exchange(s_open, nullptr); }

    bool OnBeforeNavigate(const std::string& address, bool clicked) override { return !(clicked && ShellOpen(address)); }
    void OnTitleChange(const std::string& title) override { SetWindowText(title.empty() ? "Help" : "Help - " + title); }
    void OnCommandState(bool back, bool) override {
        Page().SetFocus(); // a button that is disabled would keep it
        GetDlgItem(kBack)->EnableWindow(back);
    }

    static inline HelpViewer* s_open = nullptr;
    const std::string m_folder;
    const std::vector<DlgRow> m_rows;
};

} // namespace

void HtmlHelp(DWORD context, UINT) {
    const std::string folder = ProgramPath() + ".chm/";
    if (FileExists(PathJoin(folder, kContents)))
        HelpViewer::Show(folder, PageOf(folder, context));
    else
        AfxMessageBox("The help pages are not installed.");
}
