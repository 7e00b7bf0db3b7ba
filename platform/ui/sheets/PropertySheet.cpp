#include "platform/ui/include/PropertySheet.h"

#include "platform/core/include/Services.h"
#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/window/Gallery.h"

#include <algorithm>

using namespace dlg;

constexpr int kAbove = 8;                                           // the tabs
constexpr int kMostTabs = 8, kListPadding = 20, kUsualHeight = 460; // a longer list scrolls when no page is higher
constexpr int kLeastWidth = 420;
constexpr UINT kChoiceRefused = 12322;

static const DlgRow s_buttons[] = {
    Buttons(DlgRow::kBottom),
    Push(IDOK, "OK"),
    Push(IDCANCEL, "Cancel"),
    Push(CPropertySheet::kApply, "&Apply").Hidden().Disabled(),
    Push(CPropertySheet::kHelp, "Help").Hidden(),
};

CPropertySheet::CPropertySheet(const std::string& caption, CWnd* parent, int startPage)
    : CDialog(0, caption, s_buttons, nullptr, parent), m_start(startPage) {
    OnNotify(kTabs, TCN_SELCHANGING, &CPropertySheet::OnTabChanging);
    OnNotify(kTabs, TCN_SELCHANGE, &CPropertySheet::OnTabChanged);
    OnControl(kTabs, LBN_SELCHANGE, &CPropertySheet::OnEntryChosen);
    OnCommand(kChoiceRefused, &CPropertySheet::MarkActivePage);
    OnCommand(kApply, &CPropertySheet::OnApplyButton);
    OnCommand(kHelp, &CPropertySheet::OnHelpButton);
}

void CPropertySheet::AddPage(CPropertyPage& page, std::string menuItem) {
    std::erase(menuItem, '&');
    page.m_sheet = this;
    page.m_name = menuItem.empty() ? page.Title() : menuItem;
    m_pages.push_back(&page);
}

CPropertyPage* CPropertySheet::GetPage(int index) const { return index >= 0 && index < GetPageCount() ? m_pages[size_t(index)] : nullptr; }

// ---- Opening

BOOL CPropertySheet::OnInitDialog() {
    CDialog::OnInitDialog();
    m_active = -1;
    MakeChoice();
    if (m_applyButton) GetDlgItem(kApply)->ShowWindow(SW_SHOW);
    if (m_helpButton) GetDlgItem(kHelp)->ShowWindow(SW_SHOW);
    m_minSize = ChooseSize(); // which it gets when this is over
    if (m_pages.empty()) return TRUE;
    Show(GetPage(m_start) ? m_start : 0);
    if (HasList())
        GotoDlgCtrl(&m_list);
    else
        FocusPage();
    return FALSE;
}

bool CPropertySheet::HasList() const { return GetPageCount() > kMostTabs; }

void CPropertySheet::MakeChoice() {
    if (HasList())
        m_list.Create(WS_VISIBLE | WS_TABSTOP | WS_BORDER | WS_VSCROLL | LBS_NOTIFY, {}, this, kTabs);
    else
        m_tabs.Create(WS_VISIBLE | WS_TABSTOP, {}, this, kTabs);
    GetDlgItem(kTabs)->SetWindowPos(wndBottom, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE); // the Tab key begins there
    const CClientDC dc(this);
    for (const CPropertyPage* page : m_pages)
        m_listWidth = std::max(m_listWidth, dc.GetTextExtent(page->m_name).cx + GetSystemMetrics(SM_CXVSCROLL) + kListPadding);
    for (const CPropertyPage* page : m_pages)
        HasList() ? m_list.AddString(page->m_name) : m_tabs.InsertItem(m_tabs.GetItemCount(), page->Title());
}

void CPropertySheet::MarkActivePage() { HasList() ? m_list.SetCurSel(m_active) : m_tabs.SetCurSel(m_active); }

// Room for the largest page.
CSize CPropertySheet::ChooseSize() {
    CSize page{HasList() ? 0 : kLeastWidth, HasList() ? kUsualHeight : 0};
    for (const CPropertyPage* each : m_pages) {
        const CSize size = DialogEngine::Measure(*this, each->Rows(), PagePlace({}).left);
        page = {std::max({page.cx, size.cx, each->m_minSize.cx}), std::max({page.cy, size.cy, each->m_minSize.cy})};
    }
    const CRect place = PagePlace(page);
    const int most = GetMonitorRect(GetWindowRect().CenterPoint()).Height() * 9 / 10;
    const CSize size{place.left + page.cx, place.top + page.cy + look::kButtonHeight + look::kDialogMargin};
    return size.cy <= most ? size : CSize{size.cx + GetSystemMetrics(SM_CXVSCROLL) + 4, most};
}

CRect CPropertySheet::PagePlace(CSize client) const {
    const int left = HasList() ? look::kDialogMargin + m_listWidth : 0;
    const int top = HasList() ? 0 : kAbove + m_tabs.GetRowsHeight(client.cx - 2 * look::kDialogMargin);
    return {left, top, client.cx, std::max(top, client.cy - look::kDialogMargin - look::kButtonHeight)};
}

void CPropertySheet::OnSize(UINT kind, int cx, int cy) {
    CDialog::OnSize(kind, cx, cy);
    if (!GetDlgItem(kTabs)) return;
    const CRect place = PagePlace({cx, cy});
    if (HasList())
        m_list.MoveWindow(look::kDialogMargin, look::kDialogMargin, m_listWidth, place.bottom - 2 * look::kDialogMargin);
    else
        m_tabs.MoveWindow(look::kDialogMargin, kAbove, cx - 2 * look::kDialogMargin, place.top - kAbove);
    for (CPropertyPage* page : m_pages)
        if (page->m_hWnd) page->MoveWindow(place);
}

// ---- Pages

void CPropertySheet::Show(int index) {
    if (GetActivePage()) {
        MarkActivePage(); // a click has moved it on already
        gallery::KeepDialog(*this);
    }
    CPropertyPage& page = *m_pages[size_t(index)];
    if (!page.m_hWnd) {
        const CSize client = GetClientRect().Size();
        DialogEngine::Open(page, WS_CHILD, WS_EX_CONTROLPARENT, this, PagePlace(m_active < 0 ? m_minSize : client));
        if (!page.m_hWnd) return;
        page.SetWindowPos(GetDlgItem(IDOK), 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE); // the Tab key leads to the buttons last
    }
    CPropertyPage* old = GetActivePage();
    m_active = index;
    MarkActivePage();
    page.ShowWindow(SW_SHOW);
    if (old && old != &page) {
        const bool focused = old->IsChild(GetFocus());
        old->ShowWindow(SW_HIDE);
        if (focused) FocusPage();
    }
    page.OnSetActive();
}

void CPropertySheet::FocusPage() {
    CWnd* first = DialogEngine::FirstFocus(*GetActivePage());
    GotoDlgCtrl(first ? first : GetDlgItem(kTabs));
}

bool CPropertySheet::SetActivePage(int index) {
    if (!GetPage(index)) return false;
    if (!m_hWnd) {
        m_start = index;
        return true;
    }
    if (index == m_active) return true;
    if (CPropertyPage* old = GetActivePage(); old && !old->OnKillActive()) return false;
    Show(index);
    return true;
}

bool CPropertySheet::SetActivePage(CPropertyPage& page) {
    return SetActivePage(int(std::find(m_pages.begin(), m_pages.end(), &page) - m_pages.begin()));
}

void CPropertySheet::OnTabChanging(NMHDR&, LRESULT& refused) { refused = GetActivePage() && !GetActivePage()->OnKillActive(); }
void CPropertySheet::OnTabChanged(NMHDR&, LRESULT&) { Show(m_tabs.GetCurSel()); }

void CPropertySheet::OnEntryChosen() {
    if (!SetActivePage(m_list.GetCurSel())) PostMessage(WM_COMMAND, kChoiceRefused); // the list is still about to move its cursor
}

BOOL CPropertySheet::PreTranslateMessage(MSG& message) {
    if (message.message == WM_KEYDOWN && IsKeyPressed(VK_CONTROL) && GetPageCount() > 1) {
        const bool back = message.wParam == VK_PRIOR || (message.wParam == VK_TAB && IsKeyPressed(VK_SHIFT));
        if (back || message.wParam == VK_NEXT || message.wParam == VK_TAB) {
            SetActivePage((m_active + (back ? GetPageCount() - 1 : 1)) % GetPageCount());
            return TRUE;
        }
    }
    return CDialog::PreTranslateMessage(message);
}

// ---- Buttons

bool CPropertySheet::Apply() {
    if (GetActivePage() && !GetActivePage()->OnKillActive()) return false;
    for (size_t i = 0; i < m_pages.size(); ++i) {
        if (!m_pages[i]->m_hWnd || m_pages[i]->OnApply()) continue;
        if (m_hWnd && int(i) != m_active) Show(int(i));
        return false;
    }
    if (CWnd* apply = GetDlgItem(kApply)) apply->EnableWindow(FALSE);
    return true;
}

void CPropertySheet::OnOK() {
    if (Apply()) EndDialog(IDOK);
}

void CPropertySheet::OnCancel() {
    for (CPropertyPage* page : m_pages)
        if (page->m_hWnd) page->OnCancel();
    EndDialog(IDCANCEL);
}

void CPropertySheet::OnHelpButton() {
    HELPINFO info;
    info.MousePos = GetCursorPos();
    CWnd* page = GetActivePage(); // its own help comes first
    (page ? page : this)->SendMessage(WM_HELP, 0, LPARAM(&info));
}

void CPropertySheet::PressButton(UINT id) { SendMessage(WM_COMMAND, id); }

void CPropertySheet::OnDestroy() {
    m_active = -1;
    CDialog::OnDestroy();
}
