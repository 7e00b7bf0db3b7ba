// Moving the Arkwell connection to another server.
#pragma once
#include "client/include/HostRecords.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Pictures.h"

class CListCtrl;

class CDlgServerList : public CDialog {
public:
    explicit CDlgServerList(std::vector<ServerEntry> servers, CWnd* parent = nullptr);
    ServerChoice m_choice{}; // after OK

protected:
    BOOL OnInitDialog() override;
    BOOL OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) override;

private:
    CListCtrl& List();
    void ShowHostNames(); // they become known one by one
    void Sort(int column);

    std::vector<ServerEntry> m_servers;
    CImageList m_images;
    int m_sortColumn = -1;
    bool m_ascending = false;
};

class CDlgSwitchingServers : public CDialog { // closes itself
public:
    explicit CDlgSwitchingServers(CWnd* parent = nullptr);

protected:
    BOOL OnInitDialog() override;
};
