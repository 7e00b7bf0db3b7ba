// The table of a tool's settings. An entry tells where one value lies in the tool's struct, in LineDefaults.dat, in a drawing and in the
// dialog; each of the last three may be missing. Defaults, file, new drawings, dialog and page all come from it.
#pragma once
#include "ravolt/base/StoredMembers.h"
#include "ravolt/panes/ChartLine.h"

class CLine;

struct ToolValues {}; // the base of each tool's struct, whose start values are the factory values

struct Pen {
    int32_t shown = 1, width = 1;
    COLORREF color = 0;
    int32_t style = 0;
};
struct Level {
    Pen pen{.shown = 0};
    double ratio = 0;
    int32_t alert = 0;
};

// A member of a tool's struct, however deep: Member(&Fork::lines)[2] / &Level::pen.
template <class T> class Member {
public:
    template <class S> Member(T S::*member) : m_at([member](ToolValues& values) -> T& { return static_cast<S&>(values).*member; }) {}
    explicit Member(std::function<T&(ToolValues&)> at) : m_at(std::move(at)) {}
    template <class M, class Whole> Member<M> operator/(M Whole::*member) const {
        return Member<M>([at = m_at, member](ToolValues& values) -> M& { return at(values).*member; });
    }
    auto operator[](int index) const {
        using Element = typename T::value_type;
        return Member<Element>([at = m_at, index](ToolValues& values) -> Element& { return at(values)[size_t(index)]; });
    }
    operator DlgField() const { return m_at; }

private:
    std::function<T&(ToolValues&)> m_at;
};

struct PieceSpan {
    constexpr PieceSpan(int only) : first(only), end(only + 1) {}
    constexpr PieceSpan(int from, int behindLast) : first(from), end(behindLast) {}
    int first, end;
};

// Where a drawing keeps a value. Of several pieces the first is read and all are written.
struct LinePlace {
    std::function<DlgValue(const CLine&)> get;
    std::function<void(CLine&, const DlgValue&)> set;
    bool derives = false; // anchors follow from it
    bool own = false;     // "Change All" leaves it alone
    LinePlace Derives() && { return derives = true, std::move(*this); }
    LinePlace Own() && { return own = true, std::move(*this); }
};
LinePlace InPieces(PieceSpan pieces, DlgField ofPiece);
LinePlace InFlag(PieceSpan pieces, uint32_t flag);
LinePlace InLabelCode(CChartLine::LabelCode which);

struct Setting {
    Setting(DlgField member, StoredPlace inFile, LinePlace inLine = {}, std::optional<DlgRow> inDialog = {});
    Setting(DlgRow structure) : row(std::move(structure)) {} // a group, a heading or a button

    // clang-format off
    Setting Missing(Fallback value) && { return stored.fallback = std::move(value), std::move(*this); } // in the file
    Setting OnPage(const char* text) && { return pageText = text, std::move(*this); }
    Setting DialogOnly() && { return onPage = false, std::move(*this); }
    // A choice whose entries stand for these values; while none is chosen the value becomes `none`, or stays.
    Setting Entries(std::vector<int> values, std::optional<int> none) && { return entries = std::move(values), noEntry = none, std::move(*this); }
    // clang-format on

    StoredMember stored; // its field is the member
    LinePlace place;
    std::optional<DlgRow> row;
    const char* pageText = nullptr;
    bool onPage = true;
    std::vector<int> entries;
    std::optional<int> noEntry;
};

// Entries and groups of entries, in the order of the dialog.
struct Settings : std::vector<Setting> {
    Settings() = default;
    Settings(Setting one) { push_back(std::move(one)); }
    Settings(DlgRow one) { push_back(std::move(one)); }
    Settings(std::initializer_list<Settings> parts) {
        for (const Settings& part : parts) *this += part;
    }
    void operator+=(const Settings& more) { insert(end(), more.begin(), more.end()); }
};
