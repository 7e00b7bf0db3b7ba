#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/style/Colors.h"

#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTreeWidget>

#include <algorithm>
#include <map>

struct TreeItem : QTreeWidgetItem {
    WPARAM data = 0;
    int image = -1, selectedImage = -1;
};

namespace {

// Pictures are drawn in the text's colour and the accent, and neither can be seen on a selected row.
QIcon RowIcon(const CBitmap& bitmap, const QPalette& palette) {
    const QPixmap picture = QPixmap::fromImage(bitmap.Image()->Header().copy());
    QPixmap selected = picture;
    QPainter painter(&selected);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(selected.rect(), palette.highlightedText());
    painter.end();
    QIcon icon(picture);
    icon.addPixmap(selected, QIcon::Selected);
    return icon;
}

class AirRows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        return {size.width(), std::max(size.height(), option.fontMetrics.height() + 5)};
    }
};

// One column as wide as its texts, so that long ones can be scrolled to, but never narrower than the window.
class TreeView : public QTreeWidget {
public:
    explicit TreeView(QWidget* parent) : QTreeWidget(parent) {
        header()->setStretchLastSection(false);
        header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        setHeaderHidden(true);
        setItemDelegate(new AirRows(this));
    }
    void SetHint(const QString& hint) {
        m_hint = hint;
        viewport()->update();
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        QTreeWidget::paintEvent(event);
        if (m_hint.isEmpty()) return;
        constexpr int kMargin = 12;
        constexpr double kGroundInInk = 0.32; // the tree may have colours of its own
        int bottom = 0;
        for (QTreeWidgetItemIterator item(this); *item; ++item) bottom = std::max(bottom, visualItemRect(*item).bottom());
        QPainter painter(viewport());
        painter.setPen(Mix(palette().color(QPalette::Text), palette().color(QPalette::Base), kGroundInInk));
        painter.drawText(viewport()->rect().adjusted(kMargin, bottom + kMargin, -kMargin, 0), Qt::TextWordWrap, m_hint);
    }
    void resizeEvent(QResizeEvent* event) override {
        QTreeWidget::resizeEvent(event);
        header()->setMinimumSectionSize(viewport()->width());
    }

private:
    QString m_hint;
};

HTREEITEM ItemOf(QTreeWidgetItem* item) { return static_cast<TreeItem*>(item); }

class TreePeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override {
        auto* tree = new TreeView(parent);
        tree->setColumnCount(1);
        tree->setUniformRowHeights(true);
        tree->setRootIsDecorated(create.style & TVS_LINESATROOT);
        tree->setExpandsOnDoubleClick(false); // only when nobody makes something else of it
        tree->setIndentation(18);
        tree->setFrameShape((create.style & WS_BORDER) || (create.dwExStyle & WS_EX_CLIENTEDGE) ? QFrame::StyledPanel : QFrame::NoFrame);
        tree->setEditTriggers(QAbstractItemView::NoEditTriggers);
        QObject::connect(tree, &QTreeWidget::currentItemChanged, [this](QTreeWidgetItem* now, QTreeWidgetItem* old) {
            ShowImage(ItemOf(old));
            ShowImage(ItemOf(now));
            Tell(TVN_SELCHANGED, ItemOf(now), ItemOf(old));
        });
        QObject::connect(tree, &QTreeWidget::itemExpanded,
                         [this](QTreeWidgetItem* item) { Tell(TVN_ITEMEXPANDED, ItemOf(item), nullptr, TVE_EXPAND); });
        QObject::connect(tree, &QTreeWidget::itemCollapsed,
                         [this](QTreeWidgetItem* item) { Tell(TVN_ITEMEXPANDED, ItemOf(item), nullptr, TVE_COLLAPSE); });
        QObject::connect(tree, &QTreeWidget::itemClicked, [this](QTreeWidgetItem*, int) { Told(NM_CLICK); });
        QObject::connect(tree, &QTreeWidget::itemDoubleClicked, [this, tree](QTreeWidgetItem* item, int) {
            const HWND self = m_handle;
            const bool taken = Told(NM_DBLCLK);
            if (!taken && Of(self) == this && tree->currentItem() == item) item->setExpanded(!item->isExpanded());
        });
        return tree;
    }
    void Created() override {
        menuAfterRelease = true;
        ControlPeer::Created();
    }
    QTreeWidget* Tree() const { return static_cast<QTreeWidget*>(Widget()); }

    void Tell(int code, HTREEITEM now, HTREEITEM old = nullptr, UINT action = 0) {
        NMTREEVIEW notice;
        notice.action = action;
        notice.itemNew = now;
        notice.itemOld = old;
        Notify(code, notice);
    }
    bool Told(int code) { // true when somebody has dealt with it
        NMHDR notice;
        LRESULT result = 0;
        return !Notify(code, notice, &result) || result;
    }

    void ShowImage(HTREEITEM item) {
        if (!item || !images) return;
        const int which = item == Tree()->currentItem() && item->selectedImage >= 0 ? item->selectedImage : item->image;
        QIcon& icon = icons[which];
        if (const CBitmap* picture = images->Image(which); picture && icon.isNull()) icon = RowIcon(*picture, Tree()->palette());
        item->setIcon(0, icon);
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        const HWND self = m_handle;
        switch (message) {
        case WM_GETDLGCODE: return DLGC_WANTARROWS;
        case WM_KEYDOWN: {
            NMKEYDOWN key;
            key.wVKey = UINT(wParam);
            key.flags = HIWORD(uintptr_t(lParam));
            LRESULT taken = 0;
            if (!Notify(TVN_KEYDOWN, key, &taken) || taken) return 0;
            break;
        }
        case WM_CHAR:
            if (wParam == VK_RETURN) return Told(NM_RETURN), 0;
            break;
        case WM_RBUTTONUP: {
            ControlPeer::Default(message, wParam, lParam);
            if (Of(self) != this || Told(NM_RCLICK)) return 0;
            const QPoint screen = Tree()->mapToGlobal({int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))});
            return ::SendMessage(self, WM_CONTEXTMENU, self, MAKELONG(WORD(screen.x()), WORD(screen.y())));
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            ControlPeer::Default(message, wParam, lParam);
            if (Of(self) == this) Told(message == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS);
            return 0;
        case WM_HSCROLL: // one page or line, as sent by programs
            if (!lParam) {
                constexpr int kSteps[] = {-20, 20, 0, 0};
                QScrollBar* bar = Tree()->horizontalScrollBar();
                const UINT code = LOWORD(wParam);
                bar->setValue(code == SB_TOP        ? 0
                              : code == SB_PAGEUP   ? bar->value() - bar->pageStep()
                              : code == SB_PAGEDOWN ? bar->value() + bar->pageStep()
                              : code < 4            ? bar->value() + kSteps[code]
                                                    : bar->value());
                return 0;
            }
            break;
        }
        return ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_LISTBOX; }

    CImageList* images = nullptr;
    std::map<int, QIcon> icons; // of its pictures, made when a row first shows them
};

TreePeer* TreeOf(const CTreeCtrl& tree) { return PeerOf<TreePeer>(tree); }

// Behind the last of the sorted siblings that `stand` before it.
int SortedPlace(const QTreeWidgetItem& parent, const std::function<bool(HTREEITEM)>& stands) {
    int low = 0, high = parent.childCount();
    while (low < high) {
        const int middle = (low + high) / 2;
        if (stands(ItemOf(parent.child(middle))))
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

} // namespace

std::unique_ptr<WindowPeer> CTreeCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<TreePeer>(*this); }

bool CTreeCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("SysTreeView32", "", style | WS_CHILD, rect, parent, id);
}

static QTreeWidgetItem* ParentOr(TreePeer& peer, HTREEITEM parent) { return parent ? parent : peer.Tree()->invisibleRootItem(); }

static HTREEITEM Insert(TreePeer* peer, const std::string& text, HTREEITEM parent, const std::function<bool(HTREEITEM)>& stands, int image,
                        int selectedImage) {
    if (!peer) return nullptr;
    QuietChange quiet(*peer);
    auto* item = new TreeItem;
    item->setText(0, ToQt(text));
    item->image = image;
    item->selectedImage = selectedImage;
    QTreeWidgetItem* above = ParentOr(*peer, parent);
    peer->ShowImage(item); // while it is outside: a change inside a visible tree measures its rows anew
    above->insertChild(stands ? SortedPlace(*above, stands) : above->childCount(), item);
    return item;
}

HTREEITEM CTreeCtrl::InsertItem(const std::string& text, HTREEITEM parent, bool sorted, int image, int selectedImage) {
    const auto byText = [&](HTREEITEM sibling) { return CompareNoCase(GetItemText(sibling), text) <= 0; };
    return Insert(TreeOf(*this), text, parent, sorted ? byText : std::function<bool(HTREEITEM)>(), image, selectedImage);
}

HTREEITEM CTreeCtrl::InsertBehind(const std::function<bool(HTREEITEM sibling)>& stands, const std::string& text, HTREEITEM parent,
                                  int image) {
    return Insert(TreeOf(*this), text, parent, stands, image, -1);
}

bool CTreeCtrl::DeleteItem(HTREEITEM item) {
    if (!item || !TreeOf(*this)) return false;
    QTreeWidgetItem* above = ParentOr(*TreeOf(*this), ItemOf(item->parent()));
    delete above->takeChild(above->indexOfChild(item)); // first out of the tree: a new selection tells of it while it is whole
    return true;
}

void CTreeCtrl::SetHint(const std::string& text) {
    if (TreePeer* peer = TreeOf(*this)) static_cast<TreeView*>(peer->Tree())->SetHint(ToQt(text));
}

void CTreeCtrl::DeleteAllItems() {
    if (TreePeer* peer = TreeOf(*this)) {
        QuietChange quiet(*peer);
        peer->Tree()->clear();
    }
}

int CTreeCtrl::GetCount() const {
    TreePeer* peer = TreeOf(*this);
    int count = 0;
    if (peer)
        for (QTreeWidgetItemIterator at(peer->Tree()); *at; ++at) ++count;
    return count;
}

HTREEITEM CTreeCtrl::GetRootItem() const { return TreeOf(*this) ? ItemOf(TreeOf(*this)->Tree()->topLevelItem(0)) : nullptr; }
HTREEITEM CTreeCtrl::GetParentItem(HTREEITEM item) const { return item ? ItemOf(item->parent()) : nullptr; }
HTREEITEM CTreeCtrl::GetChildItem(HTREEITEM item) const { return item ? ItemOf(item->child(0)) : GetRootItem(); }

static HTREEITEM Sibling(TreePeer* peer, HTREEITEM item, int by) {
    if (!peer || !item) return nullptr;
    QTreeWidgetItem* above = ParentOr(*peer, ItemOf(item->parent()));
    return ItemOf(above->child(above->indexOfChild(item) + by));
}

HTREEITEM CTreeCtrl::GetNextSiblingItem(HTREEITEM item) const { return Sibling(TreeOf(*this), item, 1); }
bool CTreeCtrl::ItemHasChildren(HTREEITEM item) const { return item && item->childCount(); }
HTREEITEM CTreeCtrl::GetSelectedItem() const {
    QTreeWidgetItem* item = TreeOf(*this) ? TreeOf(*this)->Tree()->currentItem() : nullptr;
    return item && item->isSelected() ? ItemOf(item) : nullptr; // the first one becomes current with the focus, and isn't marked
}

bool CTreeCtrl::SelectItem(HTREEITEM item) {
    if (!TreeOf(*this)) return false;
    TreeOf(*this)->Tree()->setCurrentItem(item);
    return true;
}

std::string CTreeCtrl::GetItemText(HTREEITEM item) const { return item ? FromQt(item->text(0)) : ""; }
bool CTreeCtrl::SetItemText(HTREEITEM item, const std::string& text) {
    if (item) item->setText(0, ToQt(text));
    return item;
}
WPARAM CTreeCtrl::GetItemData(HTREEITEM item) const { return item ? item->data : 0; }
bool CTreeCtrl::SetItemData(HTREEITEM item, WPARAM data) {
    if (item) item->data = data;
    return item;
}

void CTreeCtrl::SetImageList(CImageList* images) {
    TreePeer* peer = TreeOf(*this);
    if (!peer) return;
    peer->images = images;
    peer->icons.clear();
    if (images) peer->Tree()->setIconSize({images->ImageSize().cx, images->ImageSize().cy});
    for (QTreeWidgetItemIterator at(peer->Tree()); *at; ++at) peer->ShowImage(ItemOf(*at));
}

bool CTreeCtrl::Expand(HTREEITEM item, int how) {
    if (!item || !item->childCount()) return false;
    item->setExpanded(how == TVE_TOGGLE ? !item->isExpanded() : how == TVE_EXPAND);
    return true;
}

bool CTreeCtrl::IsExpanded(HTREEITEM item) const { return item && item->isExpanded(); }

bool CTreeCtrl::EnsureVisible(HTREEITEM item) {
    if (!item || !TreeOf(*this)) return false;
    for (QTreeWidgetItem* above = item->parent(); above; above = above->parent()) above->setExpanded(true);
    TreeOf(*this)->Tree()->scrollToItem(item);
    return true;
}

void CTreeCtrl::ScrollTo(HTREEITEM item, int top) {
    CRect place;
    if (!GetItemRect(item, place, FALSE)) return;
    QTreeWidget* tree = TreeOf(*this)->Tree();
    const QTreeWidgetItem* first = item;
    int rows = (top - tree->viewport()->y()) / place.Height();
    for (; rows > 0 && tree->itemAbove(first); --rows) first = tree->itemAbove(first);
    for (; rows < 0 && tree->itemBelow(first); ++rows) first = tree->itemBelow(first);
    tree->scrollToItem(first, QAbstractItemView::PositionAtTop);
}

HTREEITEM CTreeCtrl::HitTest(CPoint point) const {
    TreePeer* peer = TreeOf(*this);
    return peer ? ItemOf(peer->Tree()->itemAt(peer->Tree()->viewport()->mapFrom(peer->Tree(), QPoint(point.x, point.y)))) : nullptr;
}

bool CTreeCtrl::GetItemRect(HTREEITEM item, CRect& rect, BOOL textOnly) const {
    rect.SetRectEmpty();
    TreePeer* peer = TreeOf(*this);
    if (!peer || !item) return false;
    const QRect at = peer->Tree()->visualItemRect(item);
    if (at.isEmpty()) return false; // inside a closed one
    const QPoint offset = peer->Tree()->viewport()->pos();
    rect = {textOnly ? at.left() + offset.x() : offset.x(), at.top() + offset.y(),
            textOnly ? at.right() + 1 + offset.x() : peer->Tree()->viewport()->width(), at.bottom() + 1 + offset.y()};
    return true;
}
