#include "platform/ui/dialogs/DialogKeys.h"
#include "platform/ui/dialogs/DlgPanel.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/window/ControlPeer.h"

#include <QLayout>

#include <algorithm>
#include <climits>

CDialogBar::CDialogBar() = default;
CDialogBar::~CDialogBar() {
    if (m_hWnd) DestroyWindow(); // before the controls' objects go
}

bool CDialogBar::Create(CWnd* parent, std::span<const DlgRow> rows, void* record, DWORD style, UINT id) {
    if (!CWnd::Create("AfxControlBar42", "", style, {}, parent, id, WS_EX_CONTROLPARENT)) return false;
    m_panel = std::make_unique<DlgPanel>(*this, rows, record);
    m_panel->MakeBar();
    Peer()->Widget()->layout()->setContentsMargins(m_borders.left + 8, m_borders.top, m_borders.right, m_borders.bottom);
    return UpdateData(FALSE);
}

// It is never wider than the window around it.
CSize CDialogBar::CalcFixedLayout(BOOL stretch, BOOL horizontal) {
    const int around = GetParent() && !IsFloating() ? GetParent()->GetClientRect().Width() : 0, room = around > 0 ? around : INT_MAX;
    if (m_panel) m_panel->WrapBar(room);
    CSize size = m_panel ? m_panel->NaturalSize() : CSize();
    size.cx = std::min(size.cx, room);
    return {stretch && horizontal ? 32767 : std::max(size.cx, m_sizeDefault.cx), std::max(size.cy, m_sizeDefault.cy)};
}

BOOL CDialogBar::UpdateData(BOOL save) {
    if (!m_panel || !m_hWnd) return FALSE;
    CDataExchange dx(*this, save);
    HoldNoticesOf(*this, true);
    m_panel->Exchange(dx);
    HoldNoticesOf(*this, false);
    if (!save) m_panel->UpdateEnabled();
    return !dx.failed;
}

// The frame's own keys come before Tab, Enter and Escape.
BOOL CDialogBar::PreTranslateMessage(MSG& message) {
    const HWND self = m_hWnd;
    if (CControlBar::PreTranslateMessage(message) || (m_frame && m_frame->PreTranslateMessage(message))) return TRUE;
    return FromWindowHandle(self) == this && m_panel && TranslateDialogKey(*this, message, m_panel->DefaultButton());
}

BOOL CDialogBar::OnCommandNotice(UINT id, int code, CWnd* control) {
    if (m_panel && control) m_panel->Changed(id);
    return CControlBar::OnCommandNotice(id, code, control);
}
