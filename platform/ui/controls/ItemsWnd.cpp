#include "platform/ui/controls/ItemModel.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/ListBox.h"

static ItemsPeer* PeerWith(const CItemsWnd& wnd, int index) { // null without such an entry
    auto* peer = PeerOf<ItemsPeer>(wnd);
    return peer && peer->Items().Has(index) ? peer : nullptr;
}

int CItemsWnd::GetCount() const {
    const auto* peer = PeerOf<ItemsPeer>(*this);
    return peer ? peer->Items().Count() : 0;
}

std::string CItemsWnd::ItemText(int index) const {
    const ItemsPeer* peer = PeerWith(*this, index);
    return peer ? peer->Items().At(index).text : "";
}

int CItemsWnd::GetCurSel() const {
    const auto* peer = PeerOf<ItemsPeer>(*this);
    return peer ? peer->Current() : -1;
}

int CItemsWnd::SetCurSel(int index) {
    auto* peer = PeerOf<ItemsPeer>(*this);
    if (!peer) return -1;
    peer->Select(index);
    return peer->Items().Has(index) ? index : -1;
}

int CItemsWnd::FindString(int after, const std::string& start) const {
    const auto* peer = PeerOf<ItemsPeer>(*this);
    return peer ? peer->Items().Find(after, start, false) : -1;
}

int CItemsWnd::FindStringExact(int after, const std::string& text) const {
    const auto* peer = PeerOf<ItemsPeer>(*this);
    return peer ? peer->Items().Find(after, text, true) : -1;
}

int CItemsWnd::SelectString(int after, const std::string& start) {
    const int found = FindString(after, start);
    return found < 0 ? -1 : SetCurSel(found);
}

WPARAM CItemsWnd::GetItemData(int index) const {
    const ItemsPeer* peer = PeerWith(*this, index);
    return peer ? peer->Items().At(index).data : WPARAM(-1);
}

int CItemsWnd::SetItemData(int index, WPARAM data) {
    const ItemsPeer* peer = PeerWith(*this, index);
    if (!peer) return -1;
    peer->Items().Change(index, [&](ItemModel::Item& item) { item.data = data; });
    return 0;
}
