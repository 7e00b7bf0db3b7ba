// The entries of a list box on the screen. The open list of a combo box is one too, as a window of its own.
#pragma once
#include "platform/ui/controls/ItemModel.h"
#include "platform/ui/controls/PeerOf.h"

#include <QListView>
#include <QStyledItemDelegate>

#include <memory>

class CImageList;

class ListPeer : public ControlPeer, public ItemsPeer {
public:
    explicit ListPeer(CWnd& wnd, std::shared_ptr<ItemModel> items = std::make_shared<ItemModel>())
        : ControlPeer(wnd), m_items(std::move(items)) {}
    ~ListPeer() override;

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    UINT ColorKind() const override { return CTLCOLOR_LISTBOX; }

    QListView* View() const { return static_cast<QListView*>(Widget()); }
    ItemModel& Items() const override { return *m_items; }
    int Current() const override;
    void Select(int index) override;

    // Owner-drawn entries; a combo box draws those of its list.
    virtual bool IsOwnerDrawn() const;
    virtual bool HasOwnHeights() const;
    virtual void Draw(QPainter& painter, const QRect& area, DRAWITEMSTRUCT& item) { DrawItem(painter, area, item); }
    virtual int Measure(int index);
    virtual UINT Kind() const { return ODT_LISTBOX; }
    virtual CImageList* Images() const { return nullptr; }
    virtual void Chosen(int index); // the user has clicked it
    int itemHeight = 0;

protected:
    std::shared_ptr<ItemModel> m_items;
};

// Draws one entry: text and picture, or what its owner makes of it.
class ItemDelegate : public QStyledItemDelegate {
public:
    ItemDelegate(ListPeer& peer, QObject* parent) : QStyledItemDelegate(parent), m_peer(peer) {}
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    ListPeer& m_peer;
};

void DrawItemText(QPainter& painter, const QRect& area, const ItemModel::Item& item, CImageList* images, const QColor& ink);
