// A dialog or page is a table of rows over a record of values. One table lays out, fills, reads, checks and enables.
//
//   using namespace dlg;
//   static const DlgRow rsiRows[] = {
//       Group("Settings"), Number(1108, "Length:", &RsiParams::length, 1, 1000).Spin(1041), Colour(1101, "Color:", &RsiParams::color),
//       Buttons(), Push(1, "OK"), Push(2, "Cancel") };
//
// A field is a member of the record, or a callable from the record to the value, so that rows can be made in a loop. Members of a base
// class serve too when it is the record's first one.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

class CWnd;

using DlgValue = std::variant<int64_t, double, std::string>;

class DlgField {
public:
    DlgField() = default;
    template <class R, class T> DlgField(T R::*member) {
        Bind<R, T>([member](R& r) -> T& { return r.*member; });
    }
    template <class F, class = decltype(&F::operator())> DlgField(F f) { BindCallable(std::move(f), &F::operator()); }

    explicit operator bool() const { return bool(m_get); }
    DlgValue Get(const void* record) const { return m_get(const_cast<void*>(record)); }
    void Set(void* record, const DlgValue& value) const { m_set(record, value); }
    bool IsReal() const { return m_real; }
    bool IsUnsigned() const { return m_unsigned; }

private:
    template <class F, class R, class T> void BindCallable(F f, T& (F::*)(R&) const) { Bind<R, T>(std::move(f)); }
    template <class R, class T, class F> void Bind(F at) {
        m_real = std::is_floating_point_v<T>;
        m_unsigned = std::is_unsigned_v<T>;
        m_get = [at](void* record) -> DlgValue {
            const T& value = at(*static_cast<R*>(record));
            if constexpr (std::is_floating_point_v<T>)
                return double(value);
            else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
                return int64_t(value);
            else
                return std::string(value);
        };
        m_set = [at](void* record, const DlgValue& value) {
            T& target = at(*static_cast<R*>(record));
            if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
                if (auto* whole = std::get_if<int64_t>(&value))
                    target = T(*whole);
                else if (auto* real = std::get_if<double>(&value))
                    target = T(*real);
            } else if constexpr (std::is_array_v<T>) { // cut to fit, always ended
                if (auto* text = std::get_if<std::string>(&value)) target[text->copy(target, sizeof target - 1)] = 0;
            } else if (auto* text = std::get_if<std::string>(&value))
                target = *text;
        };
    }
    std::function<DlgValue(void*)> m_get;
    std::function<void(void*, const DlgValue&)> m_set;
    bool m_real = false, m_unsigned = false;
};

struct DlgOption {
    UINT id;
    std::string text;
};

struct DlgRow {
    // clang-format off
    enum Kind {
        kGroup, kColumn, kGrid, kLine, kButtons, kLabel, kNumber, kText, kMemo, kCheck, kRadio, kChoice, kColour, kPenStyle, kDate, kTime,
        kSlider, kList, kTree, kPush, kPicture, kCustom
    };
    // clang-format on
    enum Place { kBottom, kRight, kAuto };

    Kind kind = kLabel;
    UINT id = 0;
    std::string text;
    DlgField field;
    bool limited = false;
    double low = 0, high = 0;
    UINT spin = 0;
    bool spinLimited = false; // else the spin has the limits of the number
    int32_t spinLow = 0, spinHigh = 0;
    int order = 0;                  // 0: as in the table
    std::vector<DlgOption> options; // radio buttons, or the texts of a choice
    std::vector<std::string> heads; // of a grid
    std::function<std::unique_ptr<CWnd>()> make;
    UINT ifId = 0;
    std::function<bool(int)> ifValue; // gets the other control's check state, number or index
    bool carried = false, hidden = false, readOnly = false, focus = false, sorted = false, editable = false, automatic = false,
         disabled = false;
    int width = 0, height = 0; // pixels, 0: by itself
    bool placed = false;
    int x = 0, y = 0, cx = 0, cy = 0; // dialog units
    int limit = 0;                    // characters
    Place place = kAuto;
    DWORD style = 0; // further style bits of the control

    // clang-format off
    DlgRow Spin(UINT spinId) && { spin = spinId; return std::move(*this); }
    DlgRow SpinRange(int32_t lowest, int32_t highest) && { spinLimited = true; spinLow = lowest; spinHigh = highest; return std::move(*this); }
    DlgRow Order(int n) && { order = n; return std::move(*this); }                  // place in the exchange
    DlgRow If(UINT other, std::function<bool(int)> condition = {}) && { ifId = other; ifValue = std::move(condition); return std::move(*this); } // enabled while; no condition: checked
    DlgRow Carried() && { carried = true; return std::move(*this); }                // left unread and unchecked while disabled or hidden
    DlgRow Hidden() && { hidden = true; return std::move(*this); }
    DlgRow Disabled() && { disabled = true; return std::move(*this); }
    DlgRow ReadOnly() && { readOnly = true; return std::move(*this); }
    DlgRow Focus() && { focus = true; return std::move(*this); }                    // has the focus at first
    DlgRow Size(int w, int h = 0) && { width = w; height = h; return std::move(*this); }
    DlgRow At(int left, int top, int w, int h) && { placed = true; x = left; y = top; cx = w; cy = h; return std::move(*this); }
    DlgRow Limit(int characters) && { limit = characters; return std::move(*this); }
    DlgRow Sorted() && { sorted = true; return std::move(*this); }
    DlgRow Editable() && { editable = true; return std::move(*this); }              // a choice that can also be typed
    DlgRow Auto(const std::string& entry = "-Auto-") && { automatic = true; heads = {entry}; return std::move(*this); } // a colour may be automatic
    DlgRow Style(DWORD bits) && { style = bits; return std::move(*this); }
    // clang-format on
};

namespace dlg {
// clang-format off

inline DlgRow Make(DlgRow::Kind kind, UINT id, std::string text, DlgField field = {}) {
    DlgRow row;
    row.kind = kind, row.id = id, row.text = std::move(text), row.field = std::move(field);
    return row;
}
inline DlgRow Limits(DlgRow row, double low, double high) { row.limited = true, row.low = low, row.high = high; return row; }

// Structure
inline DlgRow Group(std::string heading, UINT id = 0) { return Make(DlgRow::kGroup, id, std::move(heading)); }
inline DlgRow Column() { return Make(DlgRow::kColumn, 0, ""); }                                 // the next groups stand in a new column
inline DlgRow Grid(std::vector<std::string> heads) { auto r = Make(DlgRow::kGrid, 0, ""); r.heads = std::move(heads); return r; }
inline DlgRow Line(std::string label, UINT id = 0) { return Make(DlgRow::kLine, id, std::move(label)); } // the fields up to the next line stand side by side
inline DlgRow Buttons(DlgRow::Place place = DlgRow::kAuto) { auto r = Make(DlgRow::kButtons, 0, ""); r.place = place; return r; }

// Fields; an empty label leaves it out
inline DlgRow Label(UINT id, std::string text) { return Make(DlgRow::kLabel, id, std::move(text)); }
inline DlgRow Number(UINT id, std::string label, DlgField field) { return Make(DlgRow::kNumber, id, std::move(label), std::move(field)); }
inline DlgRow Number(UINT id, std::string label, DlgField field, double low, double high) { return Limits(Number(id, std::move(label), std::move(field)), low, high); }
inline DlgRow Text(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kText, id, std::move(label), std::move(field)); }
inline DlgRow Memo(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kMemo, id, std::move(label), std::move(field)); }
inline DlgRow Check(UINT id, std::string text, DlgField field = {}) { return Make(DlgRow::kCheck, id, std::move(text), std::move(field)); }
template <class... O> DlgRow Radio(DlgField field, O... options) { // the field is the index of the chosen one, -1: none
    auto r = Make(DlgRow::kRadio, 0, "", std::move(field));
    r.options = {DlgOption(options)...};
    if (!r.options.empty()) r.id = r.options[0].id;
    return r;
}
inline DlgRow Radio(DlgField field, std::initializer_list<DlgOption> options) {
    auto r = Make(DlgRow::kRadio, options.size() ? options.begin()->id : 0, "", std::move(field));
    r.options = options;
    return r;
}
inline DlgRow Choice(UINT id, std::string label, DlgField field = {}, const std::vector<std::string>& texts = {}) { // a number field: the index
    auto r = Make(DlgRow::kChoice, id, std::move(label), std::move(field));
    for (auto& text : texts) r.options.push_back({0, text});
    return r;
}
inline DlgRow Colour(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kColour, id, std::move(label), std::move(field)); }
inline DlgRow PenStyle(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kPenStyle, id, std::move(label), std::move(field)); }
inline DlgRow Date(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kDate, id, std::move(label), std::move(field)); } // seconds since 1970, local
inline DlgRow Time(UINT id, std::string label, DlgField field = {}) { return Make(DlgRow::kTime, id, std::move(label), std::move(field)); } // seconds since midnight
inline DlgRow Slider(UINT id, std::string label, DlgField field, double low, double high) { return Limits(Make(DlgRow::kSlider, id, std::move(label), std::move(field)), low, high); }
inline DlgRow List(UINT id, std::string label = "", DlgField field = {}) { return Make(DlgRow::kList, id, std::move(label), std::move(field)); }
inline DlgRow Table(UINT id, std::vector<std::string> heads) { auto r = Make(DlgRow::kList, id, ""); r.heads = std::move(heads); return r; } // a CListCtrl
inline DlgRow Tree(UINT id, std::string label = "") { return Make(DlgRow::kTree, id, std::move(label)); }
inline DlgRow Push(UINT id, std::string text) { return Make(DlgRow::kPush, id, std::move(text)); }
inline DlgRow Picture(UINT id, const char* name = "") { return Make(DlgRow::kPicture, id, name); }
template <class F> DlgRow Custom(UINT id, F maker, std::string label = "") { // the maker answers a std::unique_ptr to a control without a window yet
    auto r = Make(DlgRow::kCustom, id, std::move(label));
    r.make = std::move(maker);
    return r;
}

// Conditions for If
inline bool Unchecked(int state) { return state == 0; }
inline std::function<bool(int)> Below(int limit) { return [limit](int value) { return value < limit; }; }
inline std::function<bool(int)> Is(int wanted) { return [wanted](int value) { return value == wanted; }; }

// clang-format on
} // namespace dlg
