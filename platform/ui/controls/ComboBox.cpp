#include "platform/core/include/Text.h"
#include "platform/ui/controls/ComboPeer.h"
#include "platform/ui/include/Edit.h"

std::unique_ptr<WindowPeer> CComboBox::MakePeer(const CREATESTRUCT&) { return std::make_unique<ComboPeer>(*this); }

bool CComboBox::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("ComboBox", "", style | WS_CHILD, rect, parent, id);
}

static ComboPeer* BoxOf(const CComboBox& box) { return PeerOf<ComboPeer>(box); }

static int Insert(ComboPeer* peer, int index, ItemModel::Item item, bool sorted) {
    if (!peer || index < -1 || index > peer->Items().Count()) return -1;
    const int current = peer->Current();
    const int at = peer->Items().Insert(
        index, std::move(item),
        sorted ? [](const ItemModel::Item& a, const ItemModel::Item& b) { return CompareNoCase(a.text, b.text) < 0; } : ItemModel::Less());
    if (current >= at && !peer->IsOpen()) {
        const std::string typed = peer->Text();
        peer->Select(current + 1);
        if (peer->IsEditable()) peer->SetText(typed);
    }
    return at;
}

int CComboBox::AddString(const std::string& text) { return Insert(BoxOf(*this), -1, {text}, GetStyle() & CBS_SORT); }
int CComboBox::InsertString(int index, const std::string& text) { return Insert(BoxOf(*this), index, {text}, false); }

int CComboBox::DeleteString(int index) {
    ComboPeer* peer = BoxOf(*this);
    if (!peer || !peer->Items().Has(index)) return -1;
    peer->Items().Remove(index);
    peer->Removed(index);
    return GetCount();
}

void CComboBox::ResetContent() {
    if (ComboPeer* peer = BoxOf(*this)) {
        peer->Items().Clear();
        peer->Select(-1);
    }
}

CEdit* CComboBox::GetEditCtrl() { return BoxOf(*this) ? BoxOf(*this)->Edit() : nullptr; }
CWnd* CComboBox::GetListWnd() { return BoxOf(*this) ? FromWindowHandle(BoxOf(*this)->List()->m_hWnd) : nullptr; }

void CComboBox::SetEditSel(int start, int end) {
    if (CEdit* edit = GetEditCtrl()) edit->SetSel(start, end);
}
void CComboBox::GetEditSel(int& start, int& end) const {
    start = end = 0;
    if (BoxOf(*this) && BoxOf(*this)->Edit()) BoxOf(*this)->Edit()->GetSel(start, end);
}
void CComboBox::LimitText(int max) {
    if (CEdit* edit = GetEditCtrl()) edit->SetLimitText(UINT(max));
}

void CComboBox::ShowDropDown(BOOL show) {
    if (ComboPeer* peer = BoxOf(*this)) show ? peer->Open() : peer->Close(-1);
}
bool CComboBox::GetDroppedState() const { return BoxOf(*this) && BoxOf(*this)->IsOpen(); }
void CComboBox::KeepOpen(bool keep) {
    if (ComboPeer* peer = BoxOf(*this)) peer->keepOpen = keep;
}
void CComboBox::SetDroppedWidth(int width) {
    if (ComboPeer* peer = BoxOf(*this)) peer->droppedWidth = width;
}

// ---- With pictures

void CComboBoxEx::SetImageList(CImageList* images) {
    if (ComboPeer* peer = BoxOf(*this)) {
        peer->images = images;
        peer->Widget()->update();
    }
}

int CComboBoxEx::InsertItem(int index, const std::string& text, int image, WPARAM data, int indent) {
    return Insert(BoxOf(*this), index, {text, data, image, indent}, false);
}
void CComboBoxEx::SetHeading(int index) {
    if (ComboPeer* peer = BoxOf(*this)) peer->Items().Change(index, [](ItemModel::Item& item) { item.heading = true; });
}
