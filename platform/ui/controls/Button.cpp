#include "platform/ui/include/Button.h"
#include "platform/qt.h"
#include "platform/ui/controls/GroupBox.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/window/LayerMessages.h"

#include <QApplication>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QStyleOptionButton>
#include <QStylePainter>

#include <algorithm>

namespace {

class ButtonPeer;

// The program may keep the state to itself: then a click only tells.
template <class Base> class ButtonWidget : public Base {
public:
    ButtonWidget(ButtonPeer& peer, QWidget* parent) : Base(parent), m_peer(peer) {}

protected:
    void nextCheckState() override;
    void paintEvent(QPaintEvent* event) override;

private:
    ButtonPeer& m_peer;
};

class ButtonPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;

    UINT Kind() const { return style & BS_TYPEMASK; }
    bool IsPush() const { return Kind() <= BS_DEFPUSHBUTTON || Kind() == BS_OWNERDRAW; }
    bool IsRadio() const { return Kind() == BS_RADIOBUTTON || Kind() == BS_AUTORADIOBUTTON; }
    bool KeepsState() const { return Kind() == BS_AUTOCHECKBOX || Kind() == BS_AUTO3STATE || Kind() == BS_AUTORADIOBUTTON; }
    QAbstractButton* Button() const { return qobject_cast<QAbstractButton*>(Widget()); }

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override {
        if (Kind() == BS_GROUPBOX) {
            clicksPassThrough = true;
            return new GroupBox(ToQt(create.lpszName), true, parent);
        }
        QAbstractButton* button;
        if (IsPush() || (style & BS_PUSHLIKE)) {
            auto* push = new ButtonWidget<QPushButton>(*this, parent);
            push->setCheckable(!IsPush());
            push->setAutoDefault(false);
            push->setFlat(style & BS_FLAT);
            QObject::connect(qApp, &QApplication::focusChanged, push, [this, push] {
                if (Kind() <= BS_DEFPUSHBUTTON) push->update(); // it may have lost Enter, or have it again
            });
            button = push;
        } else if (IsRadio()) {
            button = new ButtonWidget<QRadioButton>(*this, parent);
            button->setAutoExclusive(false); // groups are made of control styles, not of parents
        } else {
            auto* check = new ButtonWidget<QCheckBox>(*this, parent);
            check->setTristate(Kind() == BS_3STATE || Kind() == BS_AUTO3STATE);
            button = check;
        }
        QObject::connect(button, &QAbstractButton::clicked, [this] { Clicked(); });
        return button;
    }

    void Created() override {
        if (Kind() == BS_DEFPUSHBUTTON) SetDefault(true);
        ControlPeer::Created();
    }

    void SetText(const std::string& text) override {
        ControlPeer::SetText(text);
        if (auto* group = dynamic_cast<GroupBox*>(Widget())) return group->SetHeading(ToQt(text));
        Button()->setText(ToQt(text));
        Button()->setShortcut(QKeySequence()); // the dialog looks after underlined letters
    }

    void Clicked() {
        if (Kind() == BS_AUTORADIOBUTTON) UncheckOthers();
        Notify(BN_CLICKED);
    }

    // All buttons from one with the group style up to the next.
    std::vector<ButtonPeer*> Group() const {
        std::vector<ButtonPeer*> group;
        if (!parent) return group;
        bool found = false;
        for (auto at = parent->children.rbegin(); at != parent->children.rend(); ++at) { // in the order of their making
            if ((*at)->style & WS_GROUP) {
                if (found) break;
                group.clear();
            }
            auto* button = dynamic_cast<ButtonPeer*>(*at);
            if (button && button->IsRadio()) group.push_back(button);
            found |= *at == this;
        }
        return group;
    }
    void UncheckOthers() {
        for (ButtonPeer* other : Group())
            if (other != this) other->SetCheck(BST_UNCHECKED);
    }
    void StepInGroup(int by) {
        std::vector<ButtonPeer*> group = Group();
        std::erase_if(group, [this](ButtonPeer* b) { return b != this && (b->IsBlocked() || !b->IsShown()); });
        const auto at = std::find(group.begin(), group.end(), this);
        if (group.size() < 2 || at == group.end()) return;
        ButtonPeer* next = group[size_t(at - group.begin() + by + int(group.size())) % group.size()];
        const HWND window = next->Handle();
        next->Wnd().SetFocus();
        if (Of(window) == next) next->Button()->click();
    }

    int GetCheck() const {
        if (auto* check = qobject_cast<QCheckBox*>(Widget()))
            return check->checkState() == Qt::PartiallyChecked ? int(BST_INDETERMINATE) : check->isChecked();
        return Button() && Button()->isChecked();
    }
    void SetCheck(int state) {
        if (auto* check = qobject_cast<QCheckBox*>(Widget()))
            check->setCheckState(state == BST_INDETERMINATE ? Qt::PartiallyChecked : state ? Qt::Checked : Qt::Unchecked);
        else if (Button())
            Button()->setChecked(state != BST_UNCHECKED);
    }
    void SetDefault(bool on) {
        if (auto* push = qobject_cast<QPushButton*>(Widget())) push->setDefault(on);
        if (IsPush() && Kind() != BS_OWNERDRAW) style = (style & ~DWORD(BS_TYPEMASK)) | (on ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON);
    }
    // Whether Enter presses it now, or would if its toolkit window had the keys.
    bool HasEnter() const {
        const QWidget* window = Widget()->window();
        const WindowPeer* keys = Of(window->focusWidget() ? window->focusWidget() : window);
        const bool beginsLine = keys && dynamic_cast<CEdit*>(&keys->Wnd()) && (keys->style & ES_MULTILINE);
        if (!keys || beginsLine) return false;
        bool isBeside = false; // in the same dialog or bar
        for (const WindowPeer* around = keys; around; around = around->parent) {
            if (const auto* page = dynamic_cast<CPropertyPage*>(&around->Wnd()); page && page->m_keepsEnter) return false;
            isBeside |= around == parent;
        }
        const auto* focused = dynamic_cast<const ButtonPeer*>(keys);
        return focused && focused->IsPush() ? focused == this : isBeside && Kind() == BS_DEFPUSHBUTTON;
    }
    void SetPicture(const CBitmap& bitmap) {
        if (!Button()) return;
        Button()->setIcon(bitmap.IsValid() ? QIcon(QPixmap::fromImage(bitmap.Image()->Header().copy())) : QIcon());
        Button()->setIconSize({bitmap.Size().cx, bitmap.Size().cy});
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
        case BM_GETCHECK: return GetCheck();
        case BM_SETCHECK: SetCheck(int(wParam)); return 0;
        case BM_GETSTATE: return GetCheck() | (Button() && Button()->isDown() ? 4 : 0);
        case BM_SETSTATE:
            if (Button()) Button()->setDown(wParam != 0);
            return 0;
        case BM_SETSTYLE: SetDefault((wParam & BS_TYPEMASK) == BS_DEFPUSHBUTTON); return 0;
        case BM_CLICK:
            if (Button() && !IsBlocked()) Button()->click();
            return 0;
        case WM_GETDLGCODE:
            return IsPush()    ? Kind() == BS_DEFPUSHBUTTON ? DLGC_DEFPUSHBUTTON : DLGC_UNDEFPUSHBUTTON
                   : IsRadio() ? DLGC_RADIOBUTTON | DLGC_WANTARROWS
                               : 0;
        case WM_KEYDOWN:
            if (!IsRadio() || wParam < VK_LEFT || wParam > VK_DOWN) break;
            StepInGroup(wParam == VK_LEFT || wParam == VK_UP ? -1 : 1);
            return 0;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: {
            const HWND self = m_handle;
            ControlPeer::Default(message, wParam, lParam);
            if (Of(self) == this) Notify(message == WM_SETFOCUS ? BN_SETFOCUS : BN_KILLFOCUS);
            return 0;
        }
        }
        return ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return IsPush() ? CTLCOLOR_BTN : CTLCOLOR_STATIC; }
};

template <class Base> void ButtonWidget<Base>::nextCheckState() {
    if (!m_peer.KeepsState()) return;
    if (m_peer.IsRadio())
        this->setChecked(true);
    else
        Base::nextCheckState();
}

template <class Base> void ButtonWidget<Base>::paintEvent(QPaintEvent* event) {
    if (m_peer.Kind() != BS_OWNERDRAW) {
        if constexpr (std::is_same_v<Base, QPushButton>) {
            QStyleOptionButton option;
            this->initStyleOption(&option);
            option.features.setFlag(QStyleOptionButton::DefaultButton, m_peer.HasEnter());
            QStylePainter(this).drawControl(QStyle::CE_PushButton, option);
        } else {
            Base::paintEvent(event);
        }
        return;
    }
    QPainter painter(this);
    DRAWITEMSTRUCT item;
    item.CtlType = ODT_BUTTON;
    item.itemID = 0;
    item.itemState =
        (this->isDown() ? UINT(ODS_SELECTED) : 0) | (this->hasFocus() ? UINT(ODS_FOCUS) : 0) | (this->isEnabled() ? 0 : UINT(ODS_DISABLED));
    m_peer.DrawItem(painter, this->rect(), item, Colors().window);
}

} // namespace

std::unique_ptr<WindowPeer> CButton::MakePeer(const CREATESTRUCT&) { return std::make_unique<ButtonPeer>(*this); }

bool CButton::Create(const std::string& text, DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("Button", text, style | WS_CHILD, rect, parent, id);
}

int CButton::GetCheck() const { return int(const_cast<CButton*>(this)->SendMessage(BM_GETCHECK)); }
void CButton::SetCheck(int state) { SendMessage(BM_SETCHECK, WPARAM(state)); }
void CButton::SetButtonStyle(UINT style, BOOL redraw) { SendMessage(BM_SETSTYLE, style, redraw); }
void CButton::Click() { SendMessage(BM_CLICK); }

void CButton::SetBitmap(const CBitmap& bitmap) {
    if (auto* peer = PeerOf<ButtonPeer>(*this)) peer->SetPicture(bitmap);
}
