#include "platform/ui/controls/ComboPeer.h"

#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/controls/EditPeer.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/input/ClickSeries.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionComboBox>

#include <algorithm>

// ---- The field that can be typed into

namespace {

class ComboEditPeer : public EditPeer {
public:
    ComboEditPeer(CWnd& wnd, ComboPeer& combo) : EditPeer(wnd), m_combo(combo) {}
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_GETDLGCODE) return m_combo.IsOpen() ? DLGC_WANTALLKEYS | DLGC_WANTARROWS : DLGC_WANTARROWS;
        if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && m_combo.TakeKey(UINT(wParam))) return 0;
        if (message == WM_CHAR && m_combo.IsOpen() && (wParam == VK_RETURN || wParam == VK_ESCAPE)) return 0; // its key was for the list
        const HWND self = m_handle;
        const LRESULT result = EditPeer::Default(message, wParam, lParam);
        if (Of(self) != this || !Line()) return result;
        if (message == WM_SETFOCUS) m_clickedInto = QGuiApplication::mouseButtons() && Line()->underMouse();
        if (message == WM_LBUTTONUP && std::exchange(m_clickedInto, false) && !Line()->hasSelectedText()) Line()->selectAll();
        return result;
    }

private:
    bool m_clickedInto = false; // the click that brings the keys selects the text, so that the next one replaces it
    ComboPeer& m_combo;
};

class ComboEdit : public CEdit {
public:
    explicit ComboEdit(ComboPeer& combo) : m_combo(combo) {}

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT&) override { return std::make_unique<ComboEditPeer>(*this, m_combo); }

private:
    ComboPeer& m_combo;
};

// ---- The list

class ComboListPeer : public ListPeer {
public:
    ComboListPeer(CWnd& wnd, ComboPeer& combo) : ListPeer(wnd, combo.SharedItems()), m_combo(combo) { HoldNotices(true); }
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override {
        QWidget* view = ListPeer::MakeWidget(create, parent);
        view->setFocusPolicy(Qt::NoFocus);
        if (m_combo.IsSimple()) return view;
        view->setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint);
        view->setAttribute(Qt::WA_ShowWithoutActivating);
        QObject::connect(static_cast<QListView*>(view), &QAbstractItemView::entered, [this](const QModelIndex& index) {
            const CPoint mouse = GetCursorPos(); // which rests while the list opens or scrolls
            if (std::exchange(m_combo.mouse, mouse) != mouse && !Items().IsHeading(index.row())) Select(index.row());
        });
        return view;
    }
    WindowPeer* Listener() const override { return &m_combo; }
    bool IsOwnerDrawn() const override { return m_combo.IsOwnerDrawn(); }
    bool HasOwnHeights() const override { return m_combo.style & CBS_OWNERDRAWVARIABLE; }
    void Draw(QPainter& painter, const QRect& area, DRAWITEMSTRUCT& item) override { m_combo.DrawItem(painter, area, item); }
    UINT Kind() const override { return ODT_COMBOBOX; }
    CImageList* Images() const override { return m_combo.images; }
    int Measure(int index) override {
        if (m_combo.itemHeight) return m_combo.itemHeight;
        return ListPeer::Measure(index);
    }
    void Chosen(int index) override {
        if (Items().IsHeading(index)) return;
        NoteGone(PressPlace());
        m_combo.Close(index);
    }
    ComboPeer& Combo() const { return m_combo; }

private:
    ComboPeer& m_combo;
};

} // namespace

class ComboList : public CListBox {
public:
    explicit ComboList(ComboPeer& combo) : m_combo(combo) {}

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT&) override { return std::make_unique<ComboListPeer>(*this, m_combo); }

private:
    ComboPeer& m_combo;
};

// The open list goes as soon as the user turns to something else.
class ComboPeer::OutsideWatch : public QObject {
public:
    explicit OutsideWatch(ComboPeer& combo) : m_combo(combo) {}
    bool eventFilter(QObject* object, QEvent* event) override {
        if (!object->isWidgetType() || !m_combo.Widget()) return false;
        auto* widget = static_cast<QWidget*>(object);
        const QWidget* field = m_combo.Widget();
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::Wheel: {
            const WindowPeer* list = m_combo.m_list ? m_combo.m_list->Peer() : nullptr;
            if (widget == field || field->isAncestorOf(widget)
                || (list && (widget == list->Widget() || list->Widget()->isAncestorOf(widget))))
                return false;
            break;
        }
        case QEvent::WindowDeactivate:
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::Hide:
            if (widget != field->window()) return false;
            break;
        default: return false;
        }
        m_combo.Close(-1);
        return false;
    }

private:
    ComboPeer& m_combo;
};

// ---- The widget

namespace {

class ComboWidget : public QWidget {
public:
    ComboWidget(ComboPeer& peer, QWidget* parent) : QWidget(parent), m_peer(peer) {
        setAttribute(Qt::WA_Hover);
        setFocusPolicy(Qt::StrongFocus);
    }
    QSize sizeHint() const override {
        if (maximumWidth() < QWIDGETSIZE_MAX) return {maximumWidth(), m_peer.FieldHeight()};
        int width = 0;
        const ItemModel& items = m_peer.Items();
        if (!m_peer.IsOwnerDrawn())
            for (int i = 0; i < std::min(items.Count(), 200); ++i)
                width = std::max(width, fontMetrics().horizontalAdvance(ToQt(items.At(i).text)));
        return {std::clamp(width + 36 + (m_peer.images ? m_peer.images->ImageSize().cx + 6 : 0), 60, 320), m_peer.FieldHeight()};
    }
    QSize minimumSizeHint() const override { return {60, m_peer.FieldHeight()}; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        m_peer.PaintField(painter);
    }
    void resizeEvent(QResizeEvent*) override { m_peer.LayOut(); }
    void mousePressEvent(QMouseEvent* event) override {
        if (event->button() == Qt::LeftButton) m_peer.Pressed();
    }
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // a page that scrolls must not change values on its way

private:
    ComboPeer& m_peer;
};

} // namespace

ComboPeer::ComboPeer(CWnd& wnd) : ControlPeer(wnd) {}
ComboPeer::~ComboPeer() = default;

QWidget* ComboPeer::MakeWidget(const CREATESTRUCT&, QWidget* parent) { return new ComboWidget(*this, parent); }

void ComboPeer::Created() {
    if (IsEditable()) {
        m_edit = std::make_unique<ComboEdit>(*this);
        m_edit->Create(WS_VISIBLE | WS_CHILD | ES_AUTOHSCROLL | ES_DROPREPLACES | (style & CBS_UPPERCASE ? DWORD(ES_UPPERCASE) : 0), {},
                       &Wnd(), 1001);
        if (limit) m_edit->SetLimitText(UINT(limit));
        if (auto* line = PeerOf<EditPeer>(*m_edit)) {
            line->Line()->setContextMenuPolicy(Qt::DefaultContextMenu);
            Widget()->setFocusProxy(line->Line());
        }
    }
    if (IsSimple()) List();
    LayOut();
    ControlPeer::Created();
}

int ComboPeer::FieldHeight() const {
    if (fieldHeight) return fieldHeight + 6;
    return std::max(look::kFieldHeight, Widget() ? Widget()->fontMetrics().height() + 8 : 0);
}

// Callers give the height of the open list too.
void ComboPeer::MoveTo(const CRect& rect) {
    CRect place = rect;
    if (!IsSimple()) place.bottom = std::min(place.bottom, place.top + FieldHeight());
    ControlPeer::MoveTo(place);
}

void ComboPeer::LayOut() {
    if (!Widget()) return;
    const int width = Widget()->width(), height = IsSimple() ? std::min(FieldHeight(), Widget()->height()) : Widget()->height();
    if (m_edit && m_edit->Peer()) m_edit->Peer()->Widget()->setGeometry(6, 2, width - (IsSimple() ? 12 : 29), height - 4);
    if (IsSimple() && m_list && m_list->Peer())
        m_list->Peer()->Widget()->setGeometry(0, height + 2, width, Widget()->height() - height - 2);
}

void ComboPeer::PaintField(QPainter& painter) {
    QWidget* widget = Widget();
    QStyleOptionComboBox option;
    option.initFrom(widget);
    option.editable = IsEditable();
    if (IsSimple()) option.rect.setHeight(std::min(FieldHeight(), widget->height()));
    if ((m_edit && m_edit->Peer() && m_edit->Peer()->Widget()->hasFocus()) || m_open) option.state |= QStyle::State_HasFocus;
    if (IsSimple()) return DrawField(painter, option.rect, Colors().base, option.state & QStyle::State_HasFocus, widget->isEnabled());
    widget->style()->drawComplexControl(QStyle::CC_ComboBox, &option, &painter, widget);
    if (IsEditable()) return;
    const QRect area = widget->style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, widget);
    const int current = Current();
    if (IsOwnerDrawn()) {
        DRAWITEMSTRUCT item;
        item.CtlType = ODT_COMBOBOX;
        item.itemID = current;
        item.itemState = ODS_COMBOBOXEDIT | (widget->isEnabled() ? 0 : UINT(ODS_DISABLED));
        if (m_items->Has(current)) item.itemData = m_items->At(current).data;
        DrawItem(painter, area, item,
                 widget->property("ownColors").toBool() ? widget->palette().color(QPalette::Base) : ButtonFill(&option));
        return;
    }
    if (!m_items->Has(current)) return;
    const ItemModel::Item& item = m_items->At(current);
    DrawItemText(painter, area.adjusted(-5, 0, 5, 0), {.text = item.text, .image = item.image}, images,
                 option.palette.color(QPalette::Text));
}

// ---- Text and choice

std::string ComboPeer::Text() const {
    if (m_edit) return m_edit->GetWindowText();
    const int current = Current();
    return m_items->Has(current) ? m_items->At(current).text : "";
}

void ComboPeer::SetText(const std::string& text) {
    if (!m_edit || !m_edit->Peer()) return;
    QuietChange quiet(*static_cast<ControlPeer*>(m_edit->Peer()));
    m_edit->SetWindowText(text);
}

void ComboPeer::SetFont(CFont* newFont) {
    ControlPeer::SetFont(newFont);
    if (m_edit) m_edit->SetFont(newFont);
    if (m_list) m_list->SetFont(newFont);
    LayOut();
}

void ComboPeer::Enabled(bool enabled) {
    ControlPeer::Enabled(enabled);
    if (!enabled) Close(-1);
    if (m_edit) m_edit->EnableWindow(enabled);
}

int ComboPeer::Current() const { return m_items->IsHeading(Marked()) ? m_current : Marked(); }

int ComboPeer::Marked() const {
    if (!m_open && !IsSimple()) return m_current;
    auto* list = m_list ? PeerOf<ListPeer>(*m_list) : nullptr;
    return list ? list->Current() : m_current;
}

void ComboPeer::Select(int index) {
    m_current = m_items->Has(index) ? index : -1;
    if (m_list && (m_open || IsSimple()))
        if (auto* list = PeerOf<ListPeer>(*m_list)) list->Select(m_current);
    ShowCurrent();
}

void ComboPeer::Removed(int index) {
    if (m_current == index)
        m_current = -1;
    else if (m_current > index)
        --m_current;
    if (Widget()) Widget()->update();
}

void ComboPeer::ShowCurrent() {
    if (m_edit) SetText(m_items->Has(m_current) ? m_items->At(m_current).text : "");
    if (Widget()) Widget()->update();
}

void ComboPeer::FindCurrent() {
    if (m_edit && (!m_items->Has(m_current) || m_items->At(m_current).text != Text())) m_current = m_items->Find(-1, Text(), true);
}

void ComboPeer::Choose(int index) {
    Select(index);
    if (Notify(CBN_SELENDOK)) Notify(CBN_SELCHANGE);
}

// ---- The open list

CListBox* ComboPeer::List() {
    if (m_list && m_list->m_hWnd && m_list->Peer()->Widget()) return m_list.get(); // it goes with the window that the box was in then
    m_list = std::make_unique<ComboList>(*this);
    const DWORD common = WS_BORDER | LBS_NOTIFY | (style & CBS_OWNERDRAWVARIABLE ? DWORD(LBS_OWNERDRAWVARIABLE) : 0);
    static_cast<CWnd&>(*m_list).Create("ComboLBox", "", common | (IsSimple() ? WS_CHILD | WS_VISIBLE : WS_POPUP), {0, 0, 10, 10}, &Wnd());
    if (font) m_list->SetFont(font);
    return m_list.get();
}

void ComboPeer::PlaceList() {
    auto* list = PeerOf<ListPeer>(*m_list);
    int height = 2;
    const int most = keepOpen ? 20 : 12; // one in which several are ticked shows what has been
    for (int i = 0; i < std::clamp(m_items->Count(), 1, most); ++i) height += list->Measure(i);
    const QPoint under = Widget()->mapToGlobal(QPoint(0, Widget()->height() + 1));
    const CRect screen = GetMonitorRect({under.x(), under.y() - 2});
    const int width = std::max(droppedWidth, Widget()->width());
    int top = under.y();
    if (top + height > screen.bottom && under.y() - Widget()->height() - 2 - height >= screen.top)
        top = under.y() - Widget()->height() - 2 - height;
    const int left = std::clamp(under.x(), screen.left, std::max(screen.left, screen.right - width));
    list->MoveTo({CPoint{left, top}, CSize{width, height}});
}

void ComboPeer::Open() {
    if (m_open || IsSimple() || IsBlocked() || !Widget() || !Widget()->isVisible()) return;
    if (!Notify(CBN_DROPDOWN) || m_open || !Widget()) return;
    auto* list = PeerOf<ListPeer>(*List());
    if (!list) return;
    FindCurrent();
    if (m_current < 0 && m_edit && !Text().empty()) m_current = m_items->Find(-1, Text(), false); // W is Weekly
    list->Select(m_current);
    PlaceList();
    mouse = GetCursorPos();
    m_open = true;
    list->Wnd().ShowWindow(SW_SHOWNA);
    if (m_items->Has(m_current)) list->View()->scrollTo(m_items->index(m_current));
    if (!m_watch) m_watch = std::make_unique<OutsideWatch>(*this);
    qApp->installEventFilter(m_watch.get());
    Widget()->update();
}

void ComboPeer::Close(int chosen) {
    if (m_items->IsHeading(chosen)) MessageBeep();
    const bool taken = m_items->Has(chosen) && !m_items->IsHeading(chosen);
    if (IsSimple() && taken) return Choose(chosen);
    if (!m_open) return;
    if (keepOpen && taken) {
        m_current = chosen;
        ShowCurrent();
        Notify(CBN_SELCHANGE);
        return;
    }
    m_open = false;
    qApp->removeEventFilter(m_watch.get());
    if (m_list) m_list->ShowWindow(SW_HIDE);
    if (taken)
        m_current = chosen, ShowCurrent();
    else
        FindCurrent();
    if (Widget()) Widget()->update();
    if (!Notify(taken ? CBN_SELENDOK : CBN_SELENDCANCEL) || !Notify(CBN_CLOSEUP)) return;
    if (taken) Notify(CBN_SELCHANGE);
}

// Tab takes what is marked there, but a typed text isn't replaced by an entry that only begins like it.
void ComboPeer::CloseBehindFocus() {
    const bool takesMarked = m_open && !keepOpen && IsKeyPressed(VK_TAB) && Marked() != m_current;
    Close(takesMarked ? Marked() : -1);
}

void ComboPeer::Pressed() {
    if (m_open) return Close(-1);
    Widget()->setFocus(Qt::MouseFocusReason);
    Open();
}

bool ComboPeer::TakeKey(UINT key) {
    const bool alt = IsKeyPressed(VK_MENU);
    if (alt ? key == VK_DOWN || key == VK_UP : key == VK_F1 + 3) { // Alt+F4 ends the program
        if (m_open)
            Close(Marked());
        else
            Open();
        return true;
    }
    if (m_open && (key == VK_RETURN || key == VK_ESCAPE)) {
        Close(key == VK_RETURN ? Marked() : -1);
        return true;
    }
    if (!m_open && !IsSimple()) FindCurrent();
    const int count = m_items->Count(), now = Marked();
    const bool isTyped = !m_open && m_edit && now < 0 && !Text().empty(); // an arrow only ends that, as in a table
    if (isTyped && (key == VK_UP || key == VK_DOWN)) return true;
    int next = now;
    switch (key) {
    case VK_UP: next = std::max(now - 1, 0); break;
    case VK_DOWN: next = now + 1; break;
    case VK_PRIOR: next = std::max(now - 10, 0); break;
    case VK_NEXT: next = now + 10; break;
    case VK_HOME:
        if (IsEditable()) return false;
        next = 0;
        break;
    case VK_END:
        if (IsEditable()) return false;
        next = count - 1;
        break;
    default: return false;
    }
    next = std::min(next, count - 1);
    const int step = next < now && key != VK_HOME ? -1 : 1;
    while (!m_open && m_items->IsHeading(next)) next += step;
    if (next == now || !m_items->Has(next)) return true;
    if (m_open)
        PeerOf<ListPeer>(*m_list)->Select(next);
    else
        Choose(next);
    return true;
}

// The first entry that begins with what was typed within a second, or the one that is called so; the same letter again goes on to the next.
bool ComboPeer::TypeToFind(UINT character) {
    if (IsEditable() || character < 32 || (character == ' ' && m_typed.empty())) return false;
    if (!m_typedAt.isValid() || m_typedAt.elapsed() > CComboBox::kTypedInARowMs) m_typed.clear();
    m_typedAt.start();
    const bool again = m_typed.size() == 1 && CompareNoCase(m_typed, LetterOf(character)) == 0;
    if (!again) m_typed += LetterOf(character);
    const int now = Marked(), after = m_typed.size() == 1 ? now : now - 1;
    const int whole = m_typed.size() == 1 ? -1 : m_items->Find(after, m_typed, true);
    const int found = whole >= 0 ? whole : m_items->Find(after, m_typed, false);
    if (found < 0 || found == now || (!m_open && m_items->IsHeading(found))) return true;
    if (m_open)
        PeerOf<ListPeer>(*m_list)->Select(found);
    else
        Choose(found);
    return true;
}

LRESULT ComboPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND self = m_handle;
    switch (message) {
    case WM_GETDLGCODE: return m_open ? DLGC_WANTALLKEYS | DLGC_WANTARROWS : DLGC_WANTARROWS;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        if (TakeKey(UINT(wParam))) return 0;
        break;
    case WM_CHAR:
        if (TypeToFind(UINT(wParam))) return 0;
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        ControlPeer::Default(message, wParam, lParam);
        if (Of(self) != this) return 0;
        if (message == WM_KILLFOCUS) CloseBehindFocus();
        if (Of(self) == this) Notify(message == WM_SETFOCUS ? CBN_SETFOCUS : CBN_KILLFOCUS);
        return 0;
    case WM_COMMAND: { // from the field
        if (!m_edit || HWND(lParam) != m_edit->m_hWnd) break;
        switch (HIWORD(wParam)) {
        case EN_UPDATE:
            m_current = m_open ? m_items->Find(-1, Text(), false) : -1;
            if (m_open && m_list) PeerOf<ListPeer>(*m_list)->Select(m_current);
            Notify(CBN_EDITUPDATE);
            break;
        case EN_CHANGE: Notify(CBN_EDITCHANGE); break;
        case EN_SETFOCUS:
            Widget()->update();
            Notify(CBN_SETFOCUS);
            break;
        case EN_KILLFOCUS:
            CloseBehindFocus();
            if (Of(self) != this) return 0;
            Widget()->update();
            Notify(CBN_KILLFOCUS);
            break;
        }
        return 0;
    }
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORSTATIC: // the window around decides for the parts too
        return parent ? ::SendMessage(parent->Handle(), message, wParam, lParam) : 0;
    }
    return ControlPeer::Default(message, wParam, lParam);
}
