// The Help menu: the links of the installation's list and the fixed items.
#pragma once
#include "ravolt/base/LinkList.h"
#include "ravolt/frame/FramePart.h"

class HelpLinks : public FramePart {
public:
    explicit HelpLinks(CMainFrame& frame);

private:
    void OnUpdateMenu(CCmdUI& ui); // puts the links in place of their placeholder
    void OnUpdateLink(CCmdUI& ui);
    void OnLink(UINT id);
    void OnWebPage(UINT id);
    void OnHelp();
    void OnTipOfTheDay();
    void OnAppAbout();

    LinkList m_links{kHelpLinks};
};
