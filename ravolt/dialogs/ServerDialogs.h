// Moving the Arkwell connection to another server.
#pragma once
#include "client/include/HostRecords.h"
#include "platform/ui/include/Dialog.h"

class CDlgServerList : public CDialog {
public:
    CDlgServerList(const std::vector<ServerEntry>& servers, CWnd* parent = nullptr);
    ServerChoice m_choice{}; // after OK

protected:
    BOOL OnInitDialog() override;
    void OnTimer(UINT id) override;
    BOOL OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) override;

private:
    struct Row {
        ServerEntry server;
        std::string host;
    };
    std::string Text(const Row& row, int column) const;
    void RefreshHostNames(); // they become known one by one
    void Sort(int column);
    std::vector<Row> m_rows_;
    int m_sortColumn = -1, m_sortDirection = 0;
};

class CDlgSwitchingServers : public CDialog { // closes itself
public:
    explicit CDlgSwitchingServers(CWnd* parent = nullptr);

protected:
    BOOL OnInitDialog() override;
};
