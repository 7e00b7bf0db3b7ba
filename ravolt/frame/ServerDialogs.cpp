#include "ravolt/frame/ServerDialogs.h"

#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListCtrl.h"

#include <tuple>

using namespace dlg;

constexpr UINT kList = 1071;

static const DlgRow s_listRows[] = {
    Label(0xFFFF, "Double-click on a router to suggest using it.  Or, press <esc> to exit without changes."),
    Table(kList, {"IP", "Server", "Ping"}).Size(450, 380),
};

static std::string HostOf(const ServerEntry& server) {
    DNS* names = Globals().m_pDnsCache;
    return names ? names->GetHostName(server.ip) : FormatIpAddress(server.ip);
}
static uint16_t PingOf(const ServerEntry& server) { return uint16_t(server.ping); }

CDlgServerList::CDlgServerList(std::vector<ServerEntry> servers, CWnd* parent)
    : CDialog(625, "Router List", s_listRows, nullptr, parent), m_servers(std::move(servers)) {}

CListCtrl& CDlgServerList::List() { return static_cast<CListCtrl&>(*GetDlgItem(kList)); }

BOOL CDlgServerList::OnInitDialog() {
    CDialog::OnInitDialog();
    CListCtrl& list = List();
    constexpr int kIconSize = 16;
    if (const CBitmap* icon = LoadBitmap("server", kIconSize); icon && m_images.Create(kIconSize, kIconSize)) m_images.Add(*icon);
    list.SetImageList(&m_images);
    list.SetColumnWidth(0, 170);
    list.SetColumnWidth(1, 180);
    list.SetColumnWidth(2, 60);
    for (int i = 0; i < int(m_servers.size()); ++i) {
        const ServerEntry& server = m_servers[size_t(i)];
        list.InsertItem(i, Format("%s:%d", FormatIpAddress(server.ip), server.port), 0);
        list.SetItemText(i, 2, Format("%d", PingOf(server)));
        list.SetItemData(i, i);
    }
    ShowHostNames();
    SetTimer(1, 1000, [this] { ShowHostNames(); });
    return TRUE;
}

void CDlgServerList::ShowHostNames() {
    CListCtrl& list = List();
    for (int i = 0; i < list.GetItemCount(); ++i) {
        const ServerEntry& server = m_servers[size_t(list.GetItemData(i))];
        const std::string text = Format("%s:%d", HostOf(server), server.port);
        if (list.GetItemText(i, 1) != text) list.SetItemText(i, 1, text);
    }
}

// The first click puts the largest on top.
void CDlgServerList::Sort(int column) {
    m_ascending = column == m_sortColumn && !m_ascending;
    m_sortColumn = column;
    const auto key = [column](const ServerEntry& server) {
        return std::make_tuple(column == 2 ? int(PingOf(server)) : 0, column == 1 ? HostOf(server) : FormatIpAddress(server.ip, true),
                               server.port);
    };
    List().SortItems([&](LPARAM a, LPARAM b) {
        const auto left = key(m_servers[size_t(a)]), right = key(m_servers[size_t(b)]);
        return left == right ? 0 : (left < right) == m_ascending ? -1 : 1;
    });
}

BOOL CDlgServerList::OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result) {
    if (id != kList) return CDialog::OnNotifyNotice(id, notice, result);
    const int item = static_cast<const NMLISTVIEW&>(notice).iItem;
    if (notice.code == LVN_COLUMNCLICK) {
        Sort(static_cast<const NMLISTVIEW&>(notice).iSubItem);
        return TRUE;
    }
    if (notice.code != NM_DBLCLK || item < 0) return CDialog::OnNotifyNotice(id, notice, result);
    const ServerEntry& server = m_servers[size_t(List().GetItemData(item))];
    m_choice = {server.ip, server.port};
    EndDialog(IDOK);
    return TRUE;
}

// ---- Switching

static const DlgRow s_switchingRows[] = {Label(1142, "Switching Servers...").Style(SS_CENTER).Size(180)};

CDlgSwitchingServers::CDlgSwitchingServers(CWnd* parent) : CDialog(1590, "Ravolt", s_switchingRows, nullptr, parent) {}

BOOL CDlgSwitchingServers::OnInitDialog() {
    SetTimer(1, 1400, [this] { EndDialog(IDOK); });
    return CDialog::OnInitDialog();
}
