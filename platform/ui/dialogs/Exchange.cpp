// Between controls and values: one function a kind of control, and the walk over the rows.
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/dialogs/DlgPanel.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/SmallCtrls.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

void CDataExchange::Fail(const std::string& message) {
    if (failed) return;
    failed = true;
    const HWND dialog = m_dialog.m_hWnd;
    if (!message.empty()) ShowRefusal(message); // he may be typing the next entry already
    if (!CWnd::FromWindowHandle(dialog)) return;
    CWnd* control = m_dialog.GetDlgItem(m_lastControl);
    if (!control) return;
    control->SetFocus();
    if (auto* edit = dynamic_cast<CEdit*>(control)) edit->SetSel(0, -1);
    if (auto* choice = dynamic_cast<CComboBox*>(control)) choice->SetEditSel(0, -1);
}

static std::string Between(const char* kind, const std::string& low, const std::string& high) {
    return std::string("Enter ") + kind + " between " + low + " and " + high + ".";
}

// A field that is kept as a float holds seven digits; further ones are not what the user typed.
static std::string RealText(double value) {
    std::string text = Format("%.7g", value);
    return double(float(ParseDouble(text))) == value ? text : ShortestDouble(value);
}

// The whole text is a number; one too large for any field counts as the largest.
static bool ReadWhole(const std::string& typed, int64_t& value) {
    const std::optional<std::string> text = PlainNumber(typed, NumberMarks::Whole);
    if (!text) return false;
    std::string_view digits = *text;
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (error == std::errc::result_out_of_range)
        value = digits[0] == '-' ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max();
    else if (error != std::errc())
        return false;
    return end == digits.data() + digits.size();
}

namespace {

struct Limits {
    bool given = false;
    double low = 0, high = 0;
};

// What stands in a greyed field can't be corrected there, so it is only left aside.
bool Refuse(CDataExchange& dx, UINT id, const std::string& message) {
    if (dx.m_dialog.GetDlgItem(id)->IsWindowEnabled()) dx.Fail(message);
    return false;
}

bool TakeWhole(CDataExchange& dx, UINT id, bool isUnsigned, const Limits& limits, int64_t& value) {
    int64_t typed = 0;
    const std::string text = Trim(dx.m_dialog.GetDlgItemText(id));
    const bool number = ReadWhole(text, typed);
    const int64_t least = isUnsigned ? 0 : std::numeric_limits<int32_t>::min(),
                  most = isUnsigned ? std::numeric_limits<uint32_t>::max() : std::numeric_limits<int32_t>::max();
    if (number && limits.given && (double(typed) < limits.low || double(typed) > limits.high))
        return Refuse(dx, id, Between("an integer", ShortestDouble(limits.low), ShortestDouble(limits.high)));
    if (!number || typed < least || typed > most)
        return Refuse(dx, id, (isUnsigned ? "Enter a positive integer." : "Enter an integer.") + MarksHint(text, NumberMarks::Whole));
    value = typed;
    return true;
}

bool TakeReal(CDataExchange& dx, UINT id, const Limits& limits, double& value) {
    const std::string text = Trim(dx.m_dialog.GetDlgItemText(id)), plain = PlainNumber(text).value_or("");
    const double typed = ParseDouble(plain);
    if (!IsNumber(plain) || !std::isfinite(typed)) return Refuse(dx, id, "Enter a number." + MarksHint(text));
    if (limits.given && (typed < limits.low || typed > limits.high))
        return Refuse(dx, id, Between("a number", ShortestDouble(limits.low), ShortestDouble(limits.high)));
    const double asThousands = typed * 1000;
    if (!limits.given || (asThousands >= limits.low && asThousands <= limits.high)) DDV_NoThousands(dx, id);
    value = typed;
    return !dx.failed;
}

bool Begin(CDataExchange& dx, UINT id) {
    if (dx.failed || !dx.m_dialog.GetDlgItem(id)) return false;
    dx.m_lastControl = id;
    return true;
}

void Show(CDataExchange& dx, UINT id, const std::string& text) {
    CWnd* control = dx.m_dialog.GetDlgItem(id);
    if (control->GetWindowText() != text) control->SetWindowText(text); // else caret and selection stay
}

} // namespace

void DDX_Text(CDataExchange& dx, UINT id, std::string& value) {
    if (!Begin(dx, id)) return;
    if (dx.m_bSaveAndValidate)
        value = dx.m_dialog.GetDlgItemText(id);
    else
        Show(dx, id, value);
}

void DDX_Check(CDataExchange& dx, UINT id, int32_t& value) {
    if (!Begin(dx, id)) return;
    if (dx.m_bSaveAndValidate)
        value = int32_t(dx.m_dialog.IsDlgButtonChecked(id));
    else
        dx.m_dialog.CheckDlgButton(id, value < 0 || value > BST_INDETERMINATE ? UINT(BST_CHECKED) : UINT(value));
}

// The buttons from the first id up to the next one that begins a group, in the order of their making.
void DDX_Radio(CDataExchange& dx, UINT firstId, int32_t& value) {
    if (!Begin(dx, firstId)) return;
    std::vector<CWnd*> controls = dx.m_dialog.GetChildren();
    std::reverse(controls.begin(), controls.end());
    const auto first = std::find(controls.begin(), controls.end(), dx.m_dialog.GetDlgItem(firstId));
    if (dx.m_bSaveAndValidate) value = -1;
    int index = 0;
    for (auto at = first; at != controls.end() && (at == first || !((*at)->GetStyle() & WS_GROUP)); ++at) {
        auto* button = dynamic_cast<CButton*>(*at);
        if (!button || ((button->GetStyle() & BS_TYPEMASK) != BS_AUTORADIOBUTTON && (button->GetStyle() & BS_TYPEMASK) != BS_RADIOBUTTON))
            continue;
        if (!dx.m_bSaveAndValidate)
            button->SetCheck(index == value);
        else if (button->GetCheck())
            value = index;
        ++index;
    }
}

void DDX_CBIndex(CDataExchange& dx, UINT id, int32_t& value) {
    if (!Begin(dx, id)) return;
    auto* choice = dynamic_cast<CComboBox*>(dx.m_dialog.GetDlgItem(id));
    if (!choice) return;
    if (dx.m_bSaveAndValidate)
        value = choice->GetCurSel();
    else if (choice->GetCurSel() != value)
        choice->SetCurSel(value);
}

void DDX_CBString(CDataExchange& dx, UINT id, std::string& value) {
    if (!Begin(dx, id)) return;
    auto* choice = dynamic_cast<CComboBox*>(dx.m_dialog.GetDlgItem(id));
    if (!choice) return;
    if (dx.m_bSaveAndValidate)
        value = choice->GetWindowText();
    else if (const int index = choice->FindStringExact(-1, value); index >= 0 || !choice->GetEditCtrl())
        choice->SetCurSel(index);
    else
        Show(dx, id, value);
}

void DDX_LBIndex(CDataExchange& dx, UINT id, int32_t& value) {
    if (!Begin(dx, id)) return;
    auto* list = dynamic_cast<CListBox*>(dx.m_dialog.GetDlgItem(id));
    if (!list) return;
    if (dx.m_bSaveAndValidate)
        value = list->GetCurSel();
    else
        list->SetCurSel(value);
}

void DDX_Color(CDataExchange& dx, UINT id, int32_t& value) {
    if (!Begin(dx, id)) return;
    auto* colours = dynamic_cast<CColorListBox*>(dx.m_dialog.GetDlgItem(id));
    if (!colours) return;
    if (dx.m_bSaveAndValidate)
        value = int32_t(colours->GetColor());
    else
        colours->SelectColor(COLORREF(value));
}

void DDV_MinMaxInt(CDataExchange& dx, int value, int low, int high) {
    if (dx.m_bSaveAndValidate && (value < low || value > high)) dx.Fail(Between("an integer", std::to_string(low), std::to_string(high)));
}

void DDV_NoThousands(CDataExchange& dx, UINT id) {
    const auto* edit = dynamic_cast<CEdit*>(dx.m_dialog.GetDlgItem(id));
    const bool isTyped = edit && edit->IsWindowEnabled() && edit->GetModify(); // the program's own numbers have decimal points
    if (dx.m_bSaveAndValidate && isTyped && MayMeanThousands(Trim(edit->GetWindowText())))
        dx.Fail("Write the number without a point: 1250, or 1,25.");
}

// ---- The rows

// A stated place counts from 1; the others fill what is left, in the order of the table.
void DlgPanel::SortForExchange() {
    std::vector<size_t> stated;
    m_order.clear();
    for (size_t i = 0; i < m_fields.size(); ++i) (m_fields[i].row->order > 0 ? stated : m_order).push_back(i);
    std::stable_sort(stated.begin(), stated.end(), [this](size_t a, size_t b) { return m_fields[a].row->order < m_fields[b].row->order; });
    for (size_t i : stated) m_order.insert(m_order.begin() + std::min<ptrdiff_t>(m_fields[i].row->order - 1, ptrdiff_t(m_order.size())), i);
}

void DlgPanel::Exchange(CDataExchange& dx) {
    if (!m_record) return;
    for (size_t i : m_order) {
        const Field& field = m_fields[i];
        if (!field.row->field) continue;
        const CWnd* control = field.First();
        if (dx.m_bSaveAndValidate && field.row->carried && control && (!control->IsWindowEnabled() || !(control->GetStyle() & WS_VISIBLE)))
            continue;
        ExchangeField(dx, field);
        if (dx.failed) return;
    }
}

void DlgPanel::ExchangeField(CDataExchange& dx, const Field& field) {
    const DlgRow& row = *field.row;
    const DlgValue kept = row.field.Get(m_record);
    const bool save = dx.m_bSaveAndValidate;
    if (!Begin(dx, row.id)) return;
    const auto* text = std::get_if<std::string>(&kept);
    const auto* real = std::get_if<double>(&kept);
    int32_t whole = real ? ToInt32(*real) : text ? ParseInt(*text) : int32_t(std::get<int64_t>(kept));
    const auto keep = [&](DlgValue value) {
        if (save && !dx.failed) row.field.Set(m_record, value);
    };

    switch (row.kind) {
    case DlgRow::kNumber: { // a number outside its limits never reaches the record
        const Limits limits{row.limited, row.low, row.high};
        int64_t typed = 0;
        double value = 0;
        if (text) {
            std::string shown = *text;
            DDX_Text(dx, row.id, shown);
            keep(shown);
        } else if (!save)
            Show(dx, row.id, real ? RealText(*real) : std::to_string(std::get<int64_t>(kept)));
        else if (real ? TakeReal(dx, row.id, limits, value) : TakeWhole(dx, row.id, row.field.IsUnsigned(), limits, typed))
            keep(real ? DlgValue(value) : DlgValue(typed));
        return;
    }
    case DlgRow::kText:
    case DlgRow::kMemo:
    case DlgRow::kLabel: {
        std::string shown = text ? *text : real ? RealText(*real) : std::to_string(std::get<int64_t>(kept));
        DDX_Text(dx, row.id, shown);
        if (row.kind == DlgRow::kLabel) return;
        if (!text) {
            const NumberMarks marks = real ? DesktopMarks() : NumberMarks::Whole;
            const auto plain = PlainNumber(shown, marks);
            if (!plain) return dx.Fail("Enter a number." + MarksHint(shown, marks));
            if (real) DDV_NoThousands(dx, row.id);
            shown = *plain;
        }
        keep(text ? DlgValue(shown) : real ? DlgValue(ParseDouble(shown)) : DlgValue(ParseInt64(shown)));
        return;
    }
    case DlgRow::kChoice:
    case DlgRow::kList:
        if (text) {
            std::string chosen = *text;
            if (row.kind == DlgRow::kChoice)
                DDX_CBString(dx, row.id, chosen);
            else if (auto* list = dynamic_cast<CListBox*>(field.First())) {
                if (save)
                    chosen = list->GetText(list->GetCurSel());
                else
                    list->SetCurSel(list->FindStringExact(-1, chosen));
            }
            return keep(chosen);
        }
        if (row.kind == DlgRow::kChoice)
            DDX_CBIndex(dx, row.id, whole);
        else
            DDX_LBIndex(dx, row.id, whole);
        break;
    case DlgRow::kCheck: DDX_Check(dx, row.id, whole); break;
    case DlgRow::kRadio: DDX_Radio(dx, row.id, whole); break;
    case DlgRow::kPenStyle: DDX_CBIndex(dx, row.id, whole); break;
    case DlgRow::kColour: DDX_Color(dx, row.id, whole); return keep(row.field.IsUnsigned() ? int64_t(uint32_t(whole)) : int64_t(whole));
    case DlgRow::kSlider:
        if (auto* slider = dynamic_cast<CSliderCtrl*>(field.First())) {
            if (save)
                whole = slider->GetPos();
            else
                slider->SetPos(whole);
        }
        break;
    case DlgRow::kDate:
    case DlgRow::kTime: {
        auto* picker = dynamic_cast<CDateTimeCtrl*>(field.First());
        if (!picker) return;
        std::tm tm{};
        int64_t seconds = real ? int64_t(*real) : text ? 0 : std::get<int64_t>(kept);
        if (row.kind == DlgRow::kTime) {
            if (!save) {
                tm.tm_year = 100, tm.tm_mday = 1;
                tm.tm_hour = int(seconds / kSecondsPerHour % 24), tm.tm_min = int(seconds / 60 % 60), tm.tm_sec = int(seconds % 60);
                return picker->SetTime(&tm);
            }
            if (picker->GetTime(tm)) keep(int64_t(tm.tm_hour) * kSecondsPerHour + tm.tm_min * 60 + tm.tm_sec);
            return;
        }
        if (!save) return picker->SetTime(LocalTime(seconds, tm) ? &tm : nullptr);
        if (const std::string refused = picker->GetRefusedText(); !refused.empty())
            return dx.Fail(refused + " is no date. Write it as month/day/year, day.month.year or year-month-day.");
        if (picker->GetTime(tm)) keep(MakeLocal(tm));
        return;
    }
    default: return;
    }
    keep(int64_t(whole));
}

void DlgPanel::TakeOver(const void* values) {
    if (!m_record) return;
    for (const Field& field : m_fields)
        if (field.row->field && !field.row->carried) field.row->field.Set(m_record, field.row->field.Get(values));
}
