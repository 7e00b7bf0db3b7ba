#include "platform/ui/include/DC.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/window/WindowPeer.h"

#include <QWidget>

enum PrintCommand : UINT { kPrint = 57607, kPrintPreview = 57609 };

CView::CView() {
    OnCommand(kPrint, &CView::OnFilePrint);
    OnCommand(kPrintPreview, &CView::OnFilePrintPreview);
}

CView::~CView() {
    if (m_document) m_document->RemoveView(this);
}

BOOL CView::PreCreateWindow(CREATESTRUCT& create) {
    if (create.lpszClass.empty()) create.lpszClass = "AfxFrameOrView42";
    return (create.style & WS_CHILD) != 0;
}

int CView::OnCreate(CREATESTRUCT& create) {
    if (CWnd::OnCreate(create) == -1) return -1;
    if (auto* context = static_cast<CCreateContext*>(create.lpCreateParams); context && context->document) context->document->AddView(this);
    return 0;
}

void CView::OnDestroy() {
    if (CFrameWnd* frame = GetParentFrame(); frame && frame->GetActiveView() == this) frame->SetActiveView(nullptr);
    CWnd::OnDestroy();
}

void CView::PostNcDestroy() { delete this; }

void CView::OnInitialUpdate() { OnUpdate(nullptr, 0, nullptr); }
void CView::OnUpdate(CView*, LPARAM, void*) { Invalidate(); }

void CView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CWnd* top = activate ? GetTopLevelParent() : nullptr;
    if (!top || !IsWindowVisible() || (GetActiveWindow() && GetActiveWindow() != top)) return;
    const CWnd* last = top->GetFocusInside();
    if (active && active == inactive && last && top->IsChild(last)) return; // who had the keys keeps them
    CWnd* focus = GetFocus();
    if (focus != this && !IsChild(focus)) SetFocus();
}

void CView::OnPrepareDC(CDC&, CPrintInfo*) {}

void CView::OnPaint() {
    CPaintDC dc(this);
    OnPrepareDC(dc);
    OnDraw(dc);
}

int CView::OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) {
    const HWND self = m_hWnd;
    const int answer = CWnd::OnMouseActivate(desktopWindow, hit, message);
    if (answer == MA_NOACTIVATE || answer == MA_NOACTIVATEANDEAT || FromWindowHandle(self) != this) return answer;
    CFrameWnd* frame = GetParentFrame();
    if (!frame) return answer;
    if (frame->GetActiveView() != this)
        frame->SetActiveView(this);
    else if (CWnd* focus = GetFocus(); focus != this && !IsChild(focus)) {
        SetFocus(); // whoever has the keys: the click asks for them
        if (FromWindowHandle(self) == this) OnActivateView(TRUE, this, this);
    }
    return answer;
}

// Its own handlers come first, then its document's.
BOOL CView::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    return CWnd::OnCmdMsg(id, code, extra, info) || (m_document && m_document->OnCmdMsg(id, code, extra, info));
}

DROPEFFECT CView::OnDragEnter(CDataObject&, DWORD, CPoint) { return DROPEFFECT_NONE; }
DROPEFFECT CView::OnDragOver(CDataObject&, DWORD, CPoint) { return DROPEFFECT_NONE; }
BOOL CView::OnDrop(CDataObject&, DROPEFFECT, CPoint) { return FALSE; }
