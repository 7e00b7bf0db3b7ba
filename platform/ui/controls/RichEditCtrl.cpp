#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/controls/RtfReader.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/SmallCtrls.h"

#include <QTextEdit>

#include <algorithm>

namespace {

constexpr size_t kMostText = 16 << 20;

class RichEditPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* around) override {
        auto* edit = new QTextEdit(around);
        edit->setReadOnly(style & ES_READONLY);
        edit->setTabChangesFocus(true);
        edit->setFrameShape((create.style & WS_BORDER) || (create.dwExStyle & WS_EX_CLIENTEDGE) ? QFrame::StyledPanel : QFrame::NoFrame);
        QObject::connect(edit, &QTextEdit::textChanged, [this] { Notify(EN_CHANGE); });
        return edit;
    }
    QTextEdit* Edit() const { return static_cast<QTextEdit*>(Widget()); }
    std::string Text() const override { return Edit() ? FromQt(Edit()->toPlainText()) : ""; }
    void SetText(const std::string& text) override {
        QuietChange quiet(*this);
        Edit()->setPlainText(ToQt(text));
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_GETDLGCODE)
            return Edit()->isReadOnly() || wParam == VK_ESCAPE ? DLGC_WANTARROWS : DLGC_WANTARROWS | DLGC_WANTALLKEYS;
        return ControlPeer::Default(message, wParam, lParam);
    }
};

RichEditPeer* RichOf(const CRichEditCtrl& edit) { return PeerOf<RichEditPeer>(edit); }

} // namespace

std::unique_ptr<WindowPeer> CRichEditCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<RichEditPeer>(*this); }
bool CRichEditCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("RichEdit20A", "", style | WS_CHILD, rect, parent, id);
}

long CRichEditCtrl::StreamIn(const ReadFn& read) {
    RichEditPeer* peer = RichOf(*this);
    if (!peer) return 0;
    std::string text;
    char piece[4096];
    for (int got; text.size() < kMostText && (got = read(piece, sizeof piece)) > 0;)
        text.append(piece, size_t(std::min(got, int(sizeof piece))));
    QuietChange quiet(*peer);
    ReadRtf(text, *peer->Edit()->document());
    peer->Edit()->moveCursor(QTextCursor::Start);
    return long(text.size());
}

void CRichEditCtrl::SetReadOnly(BOOL readOnly) {
    if (RichOf(*this)) RichOf(*this)->Edit()->setReadOnly(readOnly);
}
