#include "ravolt/frame/HelpLinks.h"

#include "platform/core/include/Process.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/PageAddress.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/about/AboutDialog.h"
#include "ravolt/frame/about/TipOfTheDay.h"

static constexpr struct {
    UINT command;
    const char* address; // its name
} kPages[] = {{32979, "FAQ"},
              {32980, "SYMBOLS"},
              {32981, "GETTING_HELP"},
              {32982, "PRODUCT_INDEX"},
              {32983, "WHATS_NEW"},
              {32984, "DOWNLOAD_INDEX"},
              {32985, "RAVOLT_SUBSCRIBE"},
              {32986, "SUPPORT_REQUEST"},
              {32988, "ENHANCEMENT_REQUEST"},
              {32989, "BUG_REPORT"},
              {32990, "DATA_PROBLEM"},
              {32991, "ACCOUNT_HELP"}};

HelpLinks::HelpLinks(CMainFrame& frame) : FramePart(frame) {
    OnUpdateCommand(ID_HELP_LINKS_PLACEHOLDER, &HelpLinks::OnUpdateMenu);
    OnCommandRange(ID_HELP_LINK_FIRST, ID_HELP_LINK_LAST, &HelpLinks::OnLink);
    OnUpdateCommandRange(ID_HELP_LINK_FIRST, ID_HELP_LINK_LAST, &HelpLinks::OnUpdateLink);
    for (const auto& page : kPages) OnCommand(page.command, &HelpLinks::OnWebPage);
    for (const UINT id : {ID_HELP, ID_HELP_INDEX}) OnCommand(id, &HelpLinks::OnHelp);
    OnCommand(ID_TIP_OF_THE_DAY, &HelpLinks::OnTipOfTheDay);
    OnCommand(ID_APP_ABOUT, &HelpLinks::OnAppAbout);
}

void HelpLinks::OnUpdateMenu(CCmdUI& ui) {
    CMenu* menu = MenuOf(ui);
    if (!menu) return;
    menu->DeleteMenu(ID_HELP_LINKS_PLACEHOLDER);
    m_links.AppendTo(*menu, ID_HELP_LINK_FIRST);
    for (const UINT id : {ID_TIP_OF_THE_DAY, ID_VIEW_PROGRAM_FOLDER, ID_APP_ABOUT}) menu->AppendMenu(MF_STRING, id, CommandCaption(id));
}

void HelpLinks::OnUpdateLink(CCmdUI& ui) { ui.Enable(OpenedKind(kBrowserWindow) != kNoWindow); }

void HelpLinks::OnLink(UINT id) {
    const std::vector<Link>& links = m_links.Links();
    const size_t index = id - ID_HELP_LINK_FIRST;
    if (index >= links.size()) return;
    std::string symbol;
    Frame().GetToolbarExpression(symbol, false, false);
    OpenBrowserWindow(LinkList::Address(links[index], symbol));
}

void HelpLinks::OnWebPage(UINT id) {
    for (const auto& page : kPages)
        if (page.command == id) ShellOpen(RequestAddress(NamedUrl(page.address)));
}

void HelpLinks::OnHelp() { WinHelp(0); }
void HelpLinks::OnTipOfTheDay() { CTipOfTheDay(&m_frame).DoModal(); }
void HelpLinks::OnAppAbout() { CDlgAbout(&m_frame).DoModal(); }
