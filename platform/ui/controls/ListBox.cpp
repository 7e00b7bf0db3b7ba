#include "platform/ui/include/ListBox.h"

#include "platform/core/include/Text.h"
#include "platform/ui/controls/ListPeer.h"

#include <algorithm>

std::unique_ptr<WindowPeer> CListBox::MakePeer(const CREATESTRUCT&) { return std::make_unique<ListPeer>(*this); }

bool CListBox::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("ListBox", "", style | WS_CHILD, rect, parent, id);
}

static ListPeer* BoxOf(const CListBox& box) { return PeerOf<ListPeer>(box); }

// By text, or as the window around says when the texts are its own business.
static ItemModel::Less Order(ListPeer& peer) {
    if (!(peer.style & LBS_SORT)) return {};
    if (!peer.IsOwnerDrawn() || (peer.style & LBS_HASSTRINGS))
        return [](const ItemModel::Item& a, const ItemModel::Item& b) { return CompareNoCase(a.text, b.text) < 0; };
    return [&peer](const ItemModel::Item& a, const ItemModel::Item& b) {
        COMPAREITEMSTRUCT items{peer.Kind(), peer.id, peer.Handle(), -1, a.data, -1, b.data};
        return peer.parent && int(::SendMessage(peer.parent->Handle(), WM_COMPAREITEM, peer.id, LPARAM(&items))) < 0;
    };
}

int CListBox::AddString(const std::string& text) {
    ListPeer* peer = BoxOf(*this);
    if (!peer) return -1;
    QuietChange quiet(*peer);
    return peer->Items().Insert(-1, {text}, Order(*peer));
}

int CListBox::InsertString(int index, const std::string& text) {
    ListPeer* peer = BoxOf(*this);
    if (!peer || index < -1 || index > GetCount()) return -1;
    QuietChange quiet(*peer);
    return peer->Items().Insert(index, {text});
}

int CListBox::DeleteString(int index) {
    ListPeer* peer = BoxOf(*this);
    if (!peer || !peer->Items().Has(index)) return -1;
    QuietChange quiet(*peer);
    const int current = peer->Current();
    if (current == index) peer->Select(-1); // the toolkit would go on to a neighbour
    peer->Items().Remove(index);
    return GetCount();
}

bool CListBox::ReplaceString(int index, const std::string& text) {
    ListPeer* peer = BoxOf(*this);
    if (!peer || !peer->Items().Has(index)) return false;
    peer->Items().Change(index, [&](ItemModel::Item& item) { item.text = text; });
    return true;
}

void CListBox::ResetContent() {
    if (ListPeer* peer = BoxOf(*this)) {
        QuietChange quiet(*peer);
        peer->Items().Clear();
    }
}

int CListBox::GetItemRect(int index, CRect& rect) const {
    rect.SetRectEmpty();
    ListPeer* peer = BoxOf(*this);
    if (!peer || !peer->Items().Has(index)) return -1;
    const QRect at = peer->View()->visualRect(peer->Items().index(index)).translated(peer->View()->viewport()->pos());
    rect = {at.left(), at.top(), at.left() + peer->View()->viewport()->width(), at.bottom() + 1};
    return 0;
}

int CListBox::ItemFromPoint(CPoint point, bool& outside) const {
    outside = true;
    ListPeer* peer = BoxOf(*this);
    if (!peer || !GetCount()) return -1;
    const QWidget* area = peer->View()->viewport();
    const QPoint at = area->mapFrom(peer->Widget(), QPoint(point.x, point.y));
    const QModelIndex found = peer->View()->indexAt({1, std::clamp(at.y(), 0, std::max(area->height() - 1, 0))});
    outside = !area->rect().contains(at) || !found.isValid();
    return found.isValid() ? found.row() : GetCount() - 1;
}
