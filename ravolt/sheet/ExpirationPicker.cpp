#include "ravolt/sheet/ExpirationPicker.h"

#include "platform/core/include/Calendar.h"
#include "platform/ui/include/DC.h"

enum Item : size_t { kLeaps, kListed, kJanuary, kClosest = kJanuary + kMonthsPerYear, kSecondClosest, kItemCount };
using Flags = decltype(COptionExpirationData::m_flags);
constexpr Flags kAllMonths{((1u << kMonthsPerYear) - 1) << kJanuary}, kBothClosest{3u << kClosest};
constexpr int kItemHeight = 22, kCheckSize = 20, kGap = 4;

using Picker = COptionExpirationCheckedComboBox;

Picker::COptionExpirationCheckedComboBox() { OnReflect(CBN_SELCHANGE, &Picker::OnItemClicked); }

BOOL Picker::PreCreateWindow(CREATESTRUCT& create) {
    create.style &= ~DWORD(CBS_OWNERDRAWVARIABLE | CBS_SORT);
    create.style |= CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED | CBS_HASSTRINGS;
    return CComboBox::PreCreateWindow(create);
}

void Picker::InsertItems() {
    for (const char* text : {"All Leaps", "All Listed"}) AddString(text);
    for (int month = 1; month <= kMonthsPerYear; ++month) AddString(std::string(MonthName(month)));
    for (const char* text : {"Closest #1", "Closest #2"}) AddString(text);
    SetCurSel(kLeaps);
    KeepOpen(true);
}

// ---- The choice

void Picker::SetData(const COptionExpirationData& data) {
    if (std::exchange(m_data, data) != data) ShowChecks();
}

// Months by name and the closest ones exclude each other; "All Listed" stands for the twelve names.
void Picker::Toggle(int item) {
    const auto index = size_t(item);
    if (index >= kItemCount) return;
    Flags& flags = m_data.m_flags;
    const bool on = flags.flip(index)[index];
    if (index == kListed) flags = on ? flags | kAllMonths : flags & ~kAllMonths;
    if (index >= kListed && index < kClosest) flags &= ~kBothClosest;
    if (index >= kClosest && on) flags &= ~kAllMonths;
    if (index != kLeaps) flags[kListed] = (flags & kAllMonths) == kAllMonths;
    ShowChecks();
}

const char* Picker::SummaryText() const {
    const Flags& flags = m_data.m_flags;
    const bool some = (flags & (kAllMonths | kBothClosest)).any();
    if (flags[kLeaps] && flags[kListed]) return "Leaps; Listed";
    if (flags[kLeaps]) return some ? "Leaps; Some Listed" : "Leaps";
    if (!some) return "-- Expiration --";
    return flags[kListed] ? "Listed" : "Some Listed";
}

void Picker::ShowChecks() {
    if (!m_hWnd) return;
    Invalidate();
    if (GetDroppedState()) GetListWnd()->Invalidate();
}

// ---- Mouse and keys

void Picker::OnItemClicked() {
    if (GetDroppedState()) Toggle(GetCurSel());
}

// To a list that is kept open, Enter and the keys that drop it would be one more click.
void Picker::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF4 = VK_F1 + 3;
    const bool open = GetDroppedState();
    if (open && key == VK_SPACE)
        Toggle(GetCurSel());
    else if (open && (key == VK_RETURN || key == kF4))
        ShowDropDown(FALSE);
    else if (!open && (key == VK_SPACE || key == VK_DOWN || key == VK_UP))
        ShowDropDown();
    else
        CComboBox::OnKeyDown(key, repeat, flags);
}

void Picker::OnSysKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key == VK_DOWN || key == VK_UP)
        ShowDropDown(!GetDroppedState());
    else
        CComboBox::OnSysKeyDown(key, repeat, flags);
}

// ---- Drawing

BOOL Picker::MeasureItem(MEASUREITEMSTRUCT& item) {
    item.itemHeight = kItemHeight;
    return TRUE;
}

BOOL Picker::DrawItem(DRAWITEMSTRUCT& item) {
    CDC& dc = *item.hDC;
    CRect rect = item.rcItem;
    const bool field = item.itemState & ODS_COMBOBOXEDIT;
    if (!field && size_t(item.itemID) >= kItemCount) return TRUE;
    if (!field) {
        const CBitmap* check = LoadBitmap(m_data.m_flags[size_t(item.itemID)] ? "check-on" : "check-off");
        if (check) dc.DrawBitmap(rect.left + kGap, rect.CenterPoint().y - kCheckSize / 2, *check);
        rect.left += kCheckSize + 2 * kGap;
    }
    dc.SetBkMode(TRANSPARENT);
    if (item.itemState & ODS_DISABLED) dc.SetTextColor(GetSysColor(COLOR_GRAYTEXT));
    dc.DrawText(field ? SummaryText() : GetLBText(item.itemID), rect, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    return TRUE;
}
