// Edits the addresses of the home page and the broker's page. Its opener stores them.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgBrowserProperties : public CDialog {
public:
    explicit CDlgBrowserProperties(CWnd* parent);

    struct Pages {
        std::string home, broker;
    } m_pages;

private:
    void OnLoadDefault();
};
