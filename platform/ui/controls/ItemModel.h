// The entries of a list box or combo box.
#pragma once
#include "platform/core/include/Types.h"

#include <QAbstractListModel>

#include <functional>
#include <string>
#include <vector>

class ItemModel : public QAbstractListModel {
public:
    struct Item {
        std::string text;
        WPARAM data = 0;
        int image = -1, indent = 0;
        int height = 0;       // 0: as all
        bool heading = false; // can't be chosen
    };
    using Less = std::function<bool(const Item&, const Item&)>; // empty: entries stay where they are put

    int Count() const { return int(m_items.size()); }
    bool Has(int index) const { return index >= 0 && index < Count(); }
    bool IsHeading(int index) const { return Has(index) && At(index).heading; }
    const Item& At(int index) const { return m_items[size_t(index)]; }
    void Change(int index, const std::function<void(Item&)>& change);
    int Insert(int index, Item item, const Less& less = {}); // sorted when there is an order; answers the place
    void Remove(int index);
    void Clear();
    int Find(int after, const std::string& start, bool whole) const; // round the end, without regard to case

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    QVariant data(const QModelIndex& index, int role) const override;
    QModelIndexList match(const QModelIndex& start, int role, const QVariant& value, int hits, Qt::MatchFlags flags) const override;

private:
    std::vector<Item> m_items;
};

// What the peers of list boxes and combo boxes have in common.
class ItemsPeer {
public:
    virtual ~ItemsPeer() = default;
    virtual ItemModel& Items() const = 0;
    virtual int Current() const = 0;    // -1: none
    virtual void Select(int index) = 0; // by the program: no notice
};
