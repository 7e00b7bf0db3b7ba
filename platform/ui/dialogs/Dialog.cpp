#include "platform/ui/include/Dialog.h"

#include "platform/core/include/Services.h"
#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/dialogs/DialogKeys.h"
#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/window/ControlPeer.h"

#include <algorithm>

constexpr DWORD kDialogStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU;
constexpr UINT kUseDefault = 1847, kUseFactoryDefault = 1909, kSaveAsDefault = 1910;

CDialog::CDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent)
    : m_parent(parent), m_number(number), m_title(title), m_rows(rows), m_record(record) {}

CDialog::~CDialog() {
    if (m_hWnd) DestroyWindow();
    DialogEngine::Release(std::move(m_engine));
}

void CDialog::SetRows(std::span<const DlgRow> rows, void* record) {
    m_rows = rows;
    m_record = record;
}

std::unique_ptr<WindowPeer> CDialog::MakePeer(const CREATESTRUCT&) { return std::make_unique<DialogPeer>(*this, *m_engine); }

static CWnd* OwnerOf(const CDialog& dialog, CWnd* parent) {
    CWnd* owner = parent && parent->m_hWnd ? parent->GetTopLevelParent() : DefaultDialogOwner();
    return owner == &dialog ? nullptr : owner;
}

int CDialog::DoModal() {
    if (m_hWnd || IsQuitting()) return IDCANCEL;
    CancelCapture();
    CWnd* owner = OwnerOf(*this, m_parent);
    const HWND above = owner ? owner->m_hWnd : 0;
    const bool hidden = m_hidden;
    m_result = IDCANCEL;
    if (!DialogEngine::Open(*this, kDialogStyle, 0, owner)) {
        if (m_hWnd) DestroyWindow();
        return m_result;
    }
    const int result = m_engine->RunModal(FromWindowHandle(above));
    m_hidden = hidden; // one object may run many times
    return result;
}

bool CDialog::Create(CWnd* parent) {
    if (m_hWnd) return false;
    if (!DialogEngine::Open(*this, kDialogStyle, 0, OwnerOf(*this, parent ? parent : m_parent))) {
        if (m_hWnd) DestroyWindow();
        return false;
    }
    const HWND window = m_hWnd;
    m_engine->RunBeside();
    return FromWindowHandle(window) == this;
}

void CDialog::EndDialog(int code) {
    if (m_engine) m_engine->End(code);
}

void CDialog::TakeKeys() {
    if (m_engine) m_engine->TakeKeys();
}

void CDialog::StepAside() {
    if (m_engine) m_engine->StepAside();
}

// ---- Values

namespace {
struct Held { // also when a handler throws
    explicit Held(const CWnd& dialog) : m_dialog(dialog) { HoldNoticesOf(dialog, true); }
    ~Held() { HoldNoticesOf(m_dialog, false); }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;

private:
    const CWnd& m_dialog;
};
} // namespace

BOOL CDialog::UpdateData(BOOL save) {
    if (!m_hWnd) return FALSE;
    CDataExchange dx(*this, save);
    {
        const Held held(*this);
        DoDataExchange(dx);
    }
    if (!save && m_hWnd) UpdateEnabled();
    return !dx.failed;
}

void CDialog::DoDataExchange(CDataExchange& dx) {
    if (m_engine) m_engine->panel.Exchange(dx);
}

void CDialog::LoadRecordFrom(const void* values) {
    if (m_engine) m_engine->panel.TakeOver(values);
    UpdateData(FALSE);
}

void CDialog::FitContent() {
    if (m_engine) m_engine->Refit();
}

void CDialog::UpdateEnabled() {
    if (m_engine) m_engine->panel.UpdateEnabled();
}

// ---- What happens to it

BOOL CDialog::OnInitDialog() {
    UpdateData(FALSE);
    return TRUE;
}

void CDialog::OnOK() {
    if (UpdateData(TRUE)) EndDialog(IDOK);
}
void CDialog::OnCancel() { EndDialog(IDCANCEL); }

void CDialog::OnClose() {
    const CWnd* cancel = GetDlgItem(IDCANCEL);
    if (!cancel || cancel->IsWindowEnabled()) SendMessage(WM_COMMAND, IDCANCEL);
}

BOOL CDialog::OnCommandNotice(UINT id, int code, CWnd* control) {
    if (m_engine && control) m_engine->panel.Changed(id);
    if (CWnd::OnCommandNotice(id, code, control)) return TRUE;
    if (code != CN_COMMAND || (id != IDOK && id != IDCANCEL)) return FALSE;
    if (id == IDOK)
        OnOK();
    else
        OnCancel();
    return TRUE;
}

LRESULT CDialog::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if ((message == WM_HSCROLL || message == WM_VSCROLL) && lParam && m_engine)
        if (const CWnd* control = FromWindowHandle(HWND(lParam))) m_engine->panel.Changed(control->GetDlgCtrlID());
    if (message == WM_HELP && m_helpContext) {
        HtmlHelp(m_helpContext);
        return TRUE;
    }
    return CWnd::DefWindowProc(message, wParam, lParam);
}

// ---- Keys and focus

BOOL CDialog::PreTranslateMessage(MSG& message) {
    if (GetStyle() & WS_CHILD) return CWnd::PreTranslateMessage(message); // the keys of a page are its sheet's
    if (TranslateDialogKey(*this, message, GetDefID()) || CWnd::PreTranslateMessage(message)) return TRUE;
    // One that stays open beside the main window leaves it the keys of its commands, such as Ctrl+S.
    CWnd* main = AfxGetMainWnd();
    CFrameWnd* frame = main && main->IsWindowEnabled() ? main->AsFrameWnd() : nullptr;
    return frame && frame->TranslateCommandKey(message);
}

void CDialog::SetDefID(UINT id) {
    if (!m_engine) return;
    if (auto* old = dynamic_cast<CButton*>(GetDlgItem(m_engine->defaultButton))) old->SetButtonStyle(BS_PUSHBUTTON);
    m_engine->defaultButton = id;
    if (auto* now = dynamic_cast<CButton*>(GetDlgItem(id))) now->SetButtonStyle(BS_DEFPUSHBUTTON);
}

UINT CDialog::GetDefID() const { return m_engine ? m_engine->defaultButton : 0; }
void CDialog::GotoDlgCtrl(CWnd* control) {
    if (control) FocusByKey(*control);
}
void CDialog::GotoFirstField() { GotoDlgCtrl(DialogEngine::FirstFocus(*this)); }

// ---- Rows of pages

std::vector<DlgRow> PageRows(std::span<const DlgRow> rows) {
    std::vector<DlgRow> page;
    const DlgRow* factory = nullptr;
    for (const DlgRow& row : rows) {
        if (row.kind == DlgRow::kPush && (row.id == IDOK || row.id == IDCANCEL || row.id == kUseDefault || row.id == kSaveAsDefault))
            continue;
        if (row.kind == DlgRow::kPush && row.id == kUseFactoryDefault)
            factory = &row;
        else
            page.push_back(row);
    }
    if (factory) page.push_back(*factory);
    return page;
}
