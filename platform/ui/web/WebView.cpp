#include "platform/ui/include/WebView.h"

#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/DlgRows.h"
#include "platform/ui/web/WebPeer.h"

static WebPeer* WebOf(const CWebView& view) { return PeerOf<WebPeer>(view); }

CWebView::CWebView(WebOptions options, WebListener* listener) : m_options(std::move(options)), m_listener(listener) {}

std::unique_ptr<WindowPeer> CWebView::MakePeer(const CREATESTRUCT&) { return std::make_unique<WebPeer>(*this, m_options, m_listener); }

bool CWebView::Create(const CRect& rect, CWnd* parent, UINT id) { return Create("WebView", "", WS_CHILD | WS_VISIBLE, rect, parent, id); }

BOOL CWebView::PreTranslateMessage(MSG& message) {
    const bool copies = message.message == WM_KEYDOWN && message.wParam == 'C' && IsKeyPressed(VK_CONTROL) && !IsKeyPressed(VK_SHIFT);
    if (copies && WebOf(*this)) WebOf(*this)->Page().Copy();
    const bool back = message.wParam == VK_LEFT, walks = message.message == WM_SYSKEYDOWN && (back || message.wParam == VK_RIGHT);
    if (walks) back ? GoBack() : GoForward();
    return copies || walks;
}

void CWebView::Navigate(const std::string& address) {
    if (WebPeer* peer = WebOf(*this)) peer->Navigate(address);
}

void CWebView::GoBack() {
    if (WebPeer* peer = WebOf(*this)) peer->WalkHistory(-1);
}

void CWebView::GoForward() {
    if (WebPeer* peer = WebOf(*this)) peer->WalkHistory(1);
}

void CWebView::Refresh() {
    if (WebPeer* peer = WebOf(*this)) peer->Page().Go(0);
}

void CWebView::Stop() {
    if (WebPeer* peer = WebOf(*this)) peer->Page().Stop();
}

void CWebView::SetHtml(const std::string& html) {
    if (WebPeer* peer = WebOf(*this)) peer->SetHtml(html);
}

void CWebView::SetElementHtml(const std::string& id, const std::string& html) {
    if (WebPeer* peer = WebOf(*this)) peer->Page().SetElementHtml(ToQt(id), ToQt(html));
}

void CWebView::Exec(WebCommand command, const std::string& name) {
    if (WebPeer* peer = WebOf(*this)) peer->Exec(command, name);
}

void CWebView::Find(const CFindReplaceDialog& dialog) {
    if (WebPeer* peer = WebOf(*this)) peer->Find(dialog);
}

std::string CWebView::GetLocationURL() const { return WebOf(*this) ? WebOf(*this)->Location() : ""; }
std::string CWebView::GetTitle() const { return WebOf(*this) ? WebOf(*this)->Title() : ""; }
WebState CWebView::GetReadyState() const { return WebOf(*this) ? WebOf(*this)->State() : WebState::Empty; }
std::string CWebView::GetFailure() const { return WebOf(*this) ? WebOf(*this)->Failure() : ""; }
int CWebView::GetContentHeight() const { return WebOf(*this) ? WebOf(*this)->Page().ContentHeight() : 0; }
std::vector<WebLink> CWebView::GetLinks() const { return WebOf(*this) ? WebOf(*this)->Page().Links() : std::vector<WebLink>(); }
WebRecorder* CWebView::Recorder() const { return WebOf(*this) ? dynamic_cast<WebRecorder*>(&WebOf(*this)->Page()) : nullptr; }

DlgRow WebPageRow(UINT id, WebOptions options, WebListener* listener) {
    DlgRow row = dlg::Custom(id, [options, listener] { return std::make_unique<CWebView>(options, listener); });
    row.kind = DlgRow::kList; // laid out like one
    return row;
}
