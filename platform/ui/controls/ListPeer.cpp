#include "platform/ui/controls/ListPeer.h"

#include "platform/qt.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QPainter>
#include <QScrollBar>

#include <algorithm>

namespace {

class ListView : public QListView {
public:
    ListView(ListPeer& peer, QWidget* parent) : QListView(parent), m_peer(peer) {}

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override {
        return m_peer.Items().IsHeading(index.row()) ? QItemSelectionModel::NoUpdate : QListView::selectionCommand(index, event);
    }
    void focusInEvent(QFocusEvent* event) override { // as in tables
        QWidget::focusInEvent(event);
        viewport()->update();
    }
    void paintEvent(QPaintEvent* event) override {
        QListView::paintEvent(event);
        if (m_peer.Items().Count() || !hasFocus() || !m_peer.IsOwnerDrawn()) return;
        QPainter painter(viewport()); // nothing there: only the focus is to be drawn
        DRAWITEMSTRUCT item;
        item.CtlType = m_peer.Kind();
        item.itemAction = ODA_FOCUS;
        item.itemState = ODS_FOCUS;
        m_peer.Draw(painter, QRect(0, 0, viewport()->width(), m_peer.Measure(0)), item);
    }

private:
    ListPeer& m_peer;
};

} // namespace

void DrawItemText(QPainter& painter, const QRect& area, const ItemModel::Item& item, CImageList* images, const QColor& ink) {
    QRect rest = area.adjusted(6 + item.indent * 10, 0, -6, 0);
    if (images) {
        const CSize size = images->ImageSize();
        if (const CBitmap* picture = images->Image(item.image))
            painter.drawImage(rest.left(), rest.center().y() - size.cy / 2, picture->Image()->Header());
        rest.setLeft(rest.left() + size.cx + 6);
    }
    QFont font = painter.font();
    font.setBold(font.bold() || item.heading);
    painter.save();
    painter.setFont(font);
    painter.setPen(ink);
    const QString text = ToQt(item.text);
    painter.drawText(rest, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, rest.width()));
    painter.restore();
}

void ItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const ItemModel& items = m_peer.Items();
    if (!items.Has(index.row())) return;
    const bool selected = option.state & QStyle::State_Selected, enabled = option.state & QStyle::State_Enabled,
               focused = option.state & QStyle::State_HasFocus;
    if (m_peer.IsOwnerDrawn()) {
        DRAWITEMSTRUCT item;
        item.CtlType = m_peer.Kind();
        item.itemID = index.row();
        item.itemData = items.At(index.row()).data;
        item.itemState = (selected ? UINT(ODS_SELECTED) : 0) | (focused ? UINT(ODS_FOCUS) : 0) | (enabled ? 0 : UINT(ODS_DISABLED));
        m_peer.Draw(*painter, option.rect, item);
        return;
    }
    const RowMark mark = MarkIn(*m_peer.View());
    if (selected) painter->fillRect(option.rect, enabled ? mark.ground : Colors().controlBorder);
    DrawItemText(*painter, option.rect, items.At(index.row()), m_peer.Images(),
                 selected && enabled ? mark.text : option.palette.color(enabled ? QPalette::Active : QPalette::Disabled, QPalette::Text));
}

QSize ItemDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const {
    int width = 40;
    if (!m_peer.IsOwnerDrawn() && m_peer.View()->horizontalScrollBarPolicy() != Qt::ScrollBarAlwaysOff)
        width = option.fontMetrics.horizontalAdvance(ToQt(m_peer.Items().At(index.row()).text)) + 14;
    return {width, m_peer.Measure(index.row())};
}

ListPeer::~ListPeer() {
    if (m_items.use_count() == 1) m_items->disconnect(); // the view is halfway gone
}

bool ListPeer::IsOwnerDrawn() const { return style & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE); }
bool ListPeer::HasOwnHeights() const { return style & LBS_OWNERDRAWVARIABLE; }

int ListPeer::Measure(int index) {
    const bool single = HasOwnHeights();
    if (m_items->Has(index) && m_items->At(index).height) return m_items->At(index).height;
    if (itemHeight && !single) return itemHeight;
    const int usual = View() ? std::max(View()->fontMetrics().height() + 4, 20) : 20;
    if (!IsOwnerDrawn()) return itemHeight = usual;
    MEASUREITEMSTRUCT item;
    item.CtlType = Kind();
    item.itemID = index;
    item.itemHeight = UINT(usual);
    if (m_items->Has(index)) item.itemData = m_items->At(index).data;
    MeasureItem(item);
    const int height = std::clamp(int(item.itemHeight), 1, 1000);
    return single ? height : itemHeight = height;
}

QWidget* ListPeer::MakeWidget(const CREATESTRUCT& create, QWidget* parent) {
    auto* view = new ListView(*this, parent);
    view->setModel(m_items.get());
    view->setItemDelegate(new ItemDelegate(*this, view));
    view->setUniformItemSizes(!HasOwnHeights());
    view->setFrameShape((create.style & WS_BORDER) || (create.dwExStyle & WS_EX_CLIENTEDGE) ? QFrame::StyledPanel : QFrame::NoFrame);
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    view->setHorizontalScrollBarPolicy(create.style & WS_HSCROLL ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    view->setSelectionMode(create.style & LBS_NOSEL         ? QAbstractItemView::NoSelection
                           : create.style & LBS_EXTENDEDSEL ? QAbstractItemView::ExtendedSelection
                           : create.style & LBS_MULTIPLESEL ? QAbstractItemView::MultiSelection
                                                            : QAbstractItemView::SingleSelection);
    QObject::connect(view, &QAbstractItemView::doubleClicked, [this](const QModelIndex&) { Notify(LBN_DBLCLK); });
    QObject::connect(view, &QAbstractItemView::clicked, [this](const QModelIndex& index) { Chosen(index.row()); });
    return view;
}

void ListPeer::Created() {
    QObject::connect(View()->selectionModel(), &QItemSelectionModel::selectionChanged, [this] { Notify(LBN_SELCHANGE); });
    ControlPeer::Created();
}

void ListPeer::Chosen(int) {}

int ListPeer::Current() const {
    if (!View()) return -1;
    if (View()->selectionMode() != QAbstractItemView::SingleSelection) return View()->currentIndex().row();
    const QModelIndexList chosen = View()->selectionModel()->selectedIndexes(); // which an arrow key moves before the current index
    return chosen.isEmpty() ? -1 : chosen.front().row();
}

void ListPeer::Select(int index) {
    QuietChange quiet(*this);
    if (!m_items->Has(index)) {
        View()->clearSelection();
        View()->selectionModel()->clearCurrentIndex();
        return;
    }
    const QModelIndex at = m_items->index(index);
    View()->selectionModel()->setCurrentIndex(at, QItemSelectionModel::ClearAndSelect);
    View()->scrollTo(at);
}

LRESULT ListPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_GETDLGCODE) return DLGC_WANTARROWS;
    if (message == WM_SETFOCUS || message == WM_KILLFOCUS) {
        const HWND self = m_handle;
        ControlPeer::Default(message, wParam, lParam);
        if (Of(self) == this) Notify(message == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
        return 0;
    }
    return ControlPeer::Default(message, wParam, lParam);
}
