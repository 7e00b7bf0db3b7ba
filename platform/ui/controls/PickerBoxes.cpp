// Choices that are seen rather than read: colours and pen styles.
#include "platform/core/include/Services.h"
#include "platform/ui/controls/ComboPeer.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/style/Colors.h"

#include <algorithm>

constexpr WPARAM kAutomatic = kNoColor, kMore = 0xFF000000;

// A sample with rounded corners, so that it differs from the ground even when the colours are alike.
static void DrawSample(CDC& dc, const CRect& rect, COLORREF color, COLORREF ground) {
    const auto mix = [](COLORREF a, COLORREF b, double share) { return ToColorRef(Mix(ToQColor(a), ToQColor(b), share)); };
    const COLORREF edge = mix(color, Colors().dark ? RGB(255, 255, 255) : RGB(0, 0, 0), 0.28);
    dc.FillSolidRect(rect, color);
    const CBrush border(edge);
    dc.FrameRect(rect, &border);
    for (const bool right : {false, true})
        for (const bool bottom : {false, true}) {
            const int x = right ? rect.right - 1 : rect.left, y = bottom ? rect.bottom - 1 : rect.top, inX = right ? -1 : 1,
                      inY = bottom ? -1 : 1;
            dc.SetPixel(x, y, ground);
            dc.SetPixel(x + inX, y, mix(edge, ground, 0.45));
            dc.SetPixel(x, y + inY, mix(edge, ground, 0.45));
            dc.SetPixel(x + inX, y + inY, mix(edge, color, 0.4));
        }
}

// ---- Colours

CColorListBox::CColorListBox() { OnReflect(CBN_SELCHANGE, &CColorListBox::OnSelectionChanged); }

BOOL CColorListBox::PreCreateWindow(CREATESTRUCT& create) {
    create.style = (create.style & ~DWORD(CBS_SORT | CBS_HASSTRINGS | CBS_OWNERDRAWVARIABLE)) | CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED;
    return CComboBox::PreCreateWindow(create);
}

COLORREF* CColorListBox::CustomColors() {
    static COLORREF colors[16] = {0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF,
                                  0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF};
    return colors;
}

void CColorListBox::AddStandardColors(BOOL withAutomatic) {
    if (withAutomatic) AddItem("", kAutomatic);
    for (int i = 0; i < 20; ++i) AddItem("", DefaultPaletteColor(i));
    AddItem("", kMore);
}

void CColorListBox::SelectColor(COLORREF color) {
    m_color = color;
    const int count = GetCount();
    for (int i = 0; i < count; ++i)
        if (GetItemData(i) == color) {
            SetCurSel(i);
            return;
        }
    const int at = InsertString(std::max(count - 1, 0), "");
    SetItemData(at, color);
    SetCurSel(at);
}

BOOL CColorListBox::OnSelectionChanged() {
    const int selected = GetCurSel();
    if (selected < 0) return FALSE;
    const WPARAM value = GetItemData(selected);
    if (value != kMore) {
        m_color = COLORREF(value);
        return FALSE;
    }
    const HWND self = m_hWnd;
    CColorDialog dialog(m_color, CustomColors(), GetParent());
    const bool chosen = dialog.DoModal() == IDOK;
    if (!FromWindowHandle(self)) return TRUE;
    SelectColor(chosen ? dialog.GetColor() : m_color);
    return FALSE;
}

BOOL CColorListBox::MeasureItem(MEASUREITEMSTRUCT& item) {
    item.itemHeight = 20;
    return TRUE;
}

BOOL CColorListBox::DrawItem(DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return TRUE;
    CDC& dc = *item.hDC;
    const bool field = item.itemState & ODS_COMBOBOXEDIT, disabled = item.itemState & ODS_DISABLED;
    const COLORREF ground = dc.GetBkColor();
    if (item.itemData == kMore || item.itemData == kAutomatic) {
        CRect rect = item.rcItem;
        rect.left += field ? 0 : 6;
        dc.SetBkMode(TRANSPARENT);
        if (disabled) dc.SetTextColor(GetSysColor(COLOR_GRAYTEXT));
        dc.DrawText(item.itemData == kMore ? "More..." : m_autoText, rect, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        return TRUE;
    }
    CRect sample = item.rcItem;
    const int height = std::min(12, sample.Height() - 4);
    sample.DeflateRect(field ? 0 : 6, (sample.Height() - height) / 2, field ? 3 : 6, 0);
    sample.bottom = sample.top + height;
    const auto color = COLORREF(item.itemData);
    DrawSample(dc, sample, disabled ? ToColorRef(Mix(ToQColor(color), ToQColor(ground), 0.65)) : color, ground);
    return TRUE;
}

// ---- Pen styles

BOOL CPenStyleComboBox::PreCreateWindow(CREATESTRUCT& create) {
    create.style = (create.style & ~DWORD(CBS_SORT | CBS_OWNERDRAWVARIABLE)) | CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED | CBS_HASSTRINGS;
    return CComboBox::PreCreateWindow(create);
}

void CPenStyleComboBox::FillStyles() {
    for (const char* name : {"Solid", "Dash", "Dot", "DashDot", "DashDotDot"}) AddString(name);
}

void CPenStyleComboBox::SetSelectedStyle(int style) { SetCurSel(style); }

int CPenStyleComboBox::GetSelectedStyle() const {
    const int style = GetCurSel();
    if (style >= 0) return style;
    ReportCheck(__FILE__, __LINE__, "CPenStyleComboBox::GetSelectedStyle", "0");
    return PS_SOLID;
}

BOOL CPenStyleComboBox::DrawItem(DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return TRUE;
    CDC& dc = *item.hDC;
    const bool field = item.itemState & ODS_COMBOBOXEDIT;
    CPen pen(item.itemID, 1, item.itemState & ODS_DISABLED ? GetSysColor(COLOR_GRAYTEXT) : dc.GetTextColor());
    CSelect select(dc, pen);
    dc.SetBkMode(TRANSPARENT);
    const int y = item.rcItem.CenterPoint().y;
    dc.MoveTo(item.rcItem.left + (field ? 2 : 8), y);
    dc.LineTo(item.rcItem.right - (field ? 4 : 8), y);
    return TRUE;
}
