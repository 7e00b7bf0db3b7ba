#include "brimlet/list/GlimberView.h"

#include "brimlet/list/HeaderView.h"
#include "brimlet/story/PreviewPane.h"

int CGlimberView::OnCreate(CREATESTRUCT& create) {
    auto* context = static_cast<CCreateContext*>(create.lpCreateParams);
    if (CViewEx::OnCreate(create) == -1 || !m_splitter.CreateStatic(this, kRowCount)
        || !m_splitter.CreateView(kListRow, new CHeaderView, context) || !m_splitter.CreateView(kPreviewRow, new CPreviewPane, context))
        return -1;
    constexpr int kListHeight = 150; // more in a high window
    m_splitter.SetRowInfo(kListRow, {.ideal = std::max(kListHeight, GetParentFrame()->GetClientRect().Height() * 2 / 5), .least = 40});
    m_splitter.KeepLayoutIn("Splitter");
    m_splitter.ShowRow(kListRow, true); // whatever a damaged profile says
    m_splitter.ShowRow(kPreviewRow, !Setting(SettingId::SinglePreview));
    return 0;
}

void CGlimberView::OnInitialUpdate() { GetParentFrame()->SetActiveView(Pane(kListRow), FALSE); }

void CGlimberView::OnUpdate(CView*, LPARAM hint, void* object) {
    if (hint == kSettingChanged && *static_cast<SettingId*>(object) == SettingId::SinglePreview)
        m_splitter.ShowRow(kPreviewRow, !Setting(SettingId::SinglePreview));
}

void CGlimberView::OnSize(UINT kind, int cx, int cy) {
    CViewEx::OnSize(kind, cx, cy);
    if (m_splitter.m_hWnd) m_splitter.MoveWindow(0, 0, cx, cy);
}

// One of the panes is always the active view, also after a click on the bar between them.
int CGlimberView::OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) {
    return CWnd::OnMouseActivate(desktopWindow, hit, message);
}

void CGlimberView::OnSetFocus(CWnd*) {
    GetParentFrame()->SetActiveView(Pane(kListRow), FALSE); // whom the commands reach
    Pane(kListRow)->SetFocus();
}

BOOL CGlimberView::PreTranslateMessage(MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_TAB || IsKeyPressed(VK_CONTROL)) return FALSE;
    CFrameWnd* frame = GetParentFrame();
    CView* other = Pane(frame->GetActiveView() == Pane(kListRow) ? kPreviewRow : kListRow);
    if (other->IsWindowVisible()) frame->SetActiveView(other);
    return TRUE;
}
