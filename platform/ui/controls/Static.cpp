#include "platform/core/include/Process.h"
#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/controls/TextWidget.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QPainter>
#include <QStyle>

namespace {

class StaticPeer;

class StaticWidget : public TextWidget {
public:
    StaticWidget(StaticPeer& peer, QWidget* parent) : TextWidget(QString(), parent), m_peer(peer) {}

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    StaticPeer& m_peer;
};

class StaticPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;

    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* parent) override { return new StaticWidget(*this, parent); }
    void Created() override {
        StyleChanged(0);
        ControlPeer::Created();
    }
    void StyleChanged(DWORD) override {
        clicksPassThrough = !(style & SS_NOTIFY);
        auto* text = static_cast<TextWidget*>(Widget());
        if (!text) return;
        const DWORD kind = Kind();
        text->SetPrefix(!(style & SS_NOPREFIX));
        text->SetAlignment((kind == SS_CENTER ? Qt::AlignHCenter : kind == SS_RIGHT ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    }
    DWORD Kind() const { return style & 31; }
    void SetText(const std::string& text) override {
        ControlPeer::SetText(text);
        static_cast<TextWidget*>(Widget())->SetText(ToQt(text));
    }
    void SetPicture(const CBitmap& bitmap) {
        static_cast<TextWidget*>(Widget())->SetPicture(bitmap.IsValid() ? QPixmap::fromImage(bitmap.Image()->Header().copy()) : QPixmap());
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_GETDLGCODE) return DLGC_STATIC;
        if (style & SS_NOTIFY) {
            if (message == WM_LBUTTONDOWN) return Notify(STN_CLICKED), 0;
            if (message == WM_LBUTTONDBLCLK) return Notify(STN_DBLCLK), 0;
        }
        return ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_STATIC; }
};

void StaticWidget::paintEvent(QPaintEvent* event) {
    switch (m_peer.Kind()) {
    case SS_ETCHEDHORZ: {
        QPainter painter(this);
        painter.fillRect(0, height() / 2, width(), 1, Colors().line);
        return;
    }
    case SS_OWNERDRAW: {
        QPainter painter(this);
        DRAWITEMSTRUCT item;
        item.CtlType = ODT_STATIC;
        item.itemID = 0;
        if (!isEnabled()) item.itemState = ODS_DISABLED;
        m_peer.DrawItem(painter, rect(), item, palette().color(QPalette::Window));
        return;
    }
    }
    TextWidget::paintEvent(event);
}

// Its address opens in the user's browser.
class LinkPeer : public StaticPeer {
public:
    using StaticPeer::StaticPeer;
    void Created() override {
        style |= SS_NOTIFY;
        StaticPeer::Created();
        Widget()->setCursor(Qt::PointingHandCursor);
        ColorsChanged();
    }
    void ColorsChanged() override {
        StaticPeer::ColorsChanged();
        if (!Widget()) return;
        QPalette palette = Widget()->palette();
        constexpr int kLighterPercent = 140; // the accent itself is hard to read on a dark ground
        palette.setColor(QPalette::WindowText, Colors().dark ? Colors().accent.lighter(kLighterPercent) : Colors().accent);
        Widget()->setPalette(palette);
        QFont font = Widget()->font();
        font.setUnderline(true);
        Widget()->setFont(font);
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_LBUTTONUP) {
            const auto* link = dynamic_cast<CHyperLink*>(&Wnd());
            const std::string address = link && !link->GetURL().empty() ? link->GetURL() : Text();
            ShellOpen(address);
            return 0;
        }
        return StaticPeer::Default(message, wParam, lParam);
    }
};

} // namespace

std::unique_ptr<WindowPeer> CStatic::MakePeer(const CREATESTRUCT&) { return std::make_unique<StaticPeer>(*this); }
std::unique_ptr<WindowPeer> CHyperLink::MakePeer(const CREATESTRUCT&) { return std::make_unique<LinkPeer>(*this); }

bool CStatic::Create(const std::string& text, DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("Static", text, style | WS_CHILD, rect, parent, id);
}

CIcon* CStatic::SetIcon(CIcon* icon) {
    auto* peer = PeerOf<StaticPeer>(*this);
    if (!peer) return nullptr;
    peer->SetPicture(icon ? icon->bitmap : CBitmap());
    return std::exchange(peer->icons[1], icon);
}

void CStatic::SetBitmap(const CBitmap& bitmap) {
    if (auto* peer = PeerOf<StaticPeer>(*this)) peer->SetPicture(bitmap);
}
