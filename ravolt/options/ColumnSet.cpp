#include "ravolt/options/ColumnSet.h"

#include "ravolt/base/StreamBlock.h"
#include "ravolt/quotes/FieldCell.h"

#include <algorithm>

// ---- Sides

std::pair<int, int> ColumnSet::SpanOf(int side) const {
    int first = 0, last = LastUsed();
    while (first <= last && SideAt(first) != side) ++first;
    if (first > last) return {0, LastUsed()};
    while (SideAt(last) != side) --last;
    return {first, last};
}

std::pair<int, int> ColumnSet::SharedSpan() const {
    const auto span = SpanOf(OpRecType_Shared);
    return m_sideBySide && SideAt(span.first) == OpRecType_Shared && span.first <= span.second ? span : std::pair{-1, -1};
}

bool ColumnSet::Allows(Change change, int column, int swappedWith) const {
    if (std::max(column, swappedWith) > kLastColumn) return false;
    const int side = SideAt(column), otherSide = SideAt(swappedWith);
    const auto [firstShared, lastShared] = SharedSpan();
    switch (change) {
    case Change::Insert: return LastUsed() < kLastColumn && (column <= firstShared || column > lastShared);
    case Change::Delete:
    case Change::Clear: return side != OpRecType_Shared;
    case Change::Swap: return side == otherSide || side == OpRectype_None || otherSide == OpRectype_None;
    case Change::SetField: break;
    }
    return true;
}

void ColumnSet::OnChanged() {
    const auto [firstShared, lastShared] = SharedSpan();
    const auto sideOf = [&, this](int column) {
        if (column > LastUsed()) return OpRectype_None;
        if (!m_sideBySide) return OpRecType_PutCall;
        if (column < firstShared) return OpRecType_Call;
        return column <= lastShared ? OpRecType_Shared : OpRecType_Put;
    };
    for (int column = 0; column < Count(); ++column) SetSide(column, sideOf(column));
}

const char* OpRecTypeName(int side) {
    constexpr const char* kNames[] = {"OpRectype_None", "OpRecType_Call", "OpRecType_Put", "OpRecType_PutCall", "OpRecType_Shared"};
    return side >= 0 && side < std::ssize(kNames) ? kNames[side] : "OpRecType_UNDEFINED!";
}

// ---- Files

void ColumnSet::AdoptStandardWidth(int width) {
    std::vector<GridColumn> columns = All();
    SetStandardWidth(width);
    Assign(std::move(columns));
}

void ColumnSet::Save(StreamData& stream) const {
    constexpr int kWidthOfLastSlot = 2000; // older versions paint the rest of the window with it
    {
        const StreamBlock header(stream);
        stream.PutLong(order.bSort);
        stream.PutLong(order.bSortAscending);
        stream.PutShort(order.fIxSort);
        for (const int value : {int(sortLocked), m_reserved[1], m_reserved[2], cursorLine, cursorRow}) stream.PutLong(value);
        stream.PutShort(int16_t(editRecordOpRecType));
        stream.PutShort(int16_t(order.recTypeSort));
        stream.PutLong(m_reserved[0]);
    }
    const StreamBlock entries(stream);
    stream.PutShort(int16_t(Count()));
    for (int column = 0; column < Count(); ++column) {
        const StreamBlock entry(stream);
        stream.PutShort(int16_t(column > kLastColumn ? kWidthOfLastSlot : (*this)[column].width));
        stream.PutShort(FieldAt(column));
        stream.PutShort(int16_t(SideAt(column)));
    }
}

static int ReadSide(StreamData& stream, int fallback) {
    const int side = stream.GetShort();
    return side >= OpRectype_None && side <= OpRecType_Shared ? side : fallback;
}

static FieldId ReadField(StreamData& stream) {
    const FieldId field = FieldOfStoredId(stream.GetShort(Field::None));
    return IsQuoteFieldAvailable(field) && field != Field::AllOptionFields ? field : FieldId(Field::None);
}

bool ColumnSet::Load(StreamData& stream) {
    {
        const StreamBlock header(stream);
        if (!header) return false;
        order.bSort = stream.GetLong(1) != 0;
        order.bSortAscending = stream.GetLong(1) != 0;
        order.fIxSort = ReadField(stream);
        sortLocked = stream.GetLong() != 0;
        m_reserved[1] = stream.GetLong(1);
        m_reserved[2] = stream.GetLong(1);
        for (int* place : {&cursorLine, &cursorRow}) *place = std::clamp(stream.GetLong(-1), -1, SheetRows::kMostLines);
        editRecordOpRecType = ReadSide(stream, OpRectype_None);
        order.recTypeSort = ReadSide(stream, OpRecType_Shared);
        m_reserved[0] = stream.GetLong();
    }
    const StreamBlock entries(stream);
    std::vector<GridColumn> columns;
    for (int left = std::min<int>(stream.GetShort(), kLastColumn + 1); left > 0; --left) {
        const StreamBlock entry(stream);
        if (!entry) return false;
        const int width = stream.GetShort();
        columns.push_back({ReadField(stream), width, ReadSide(stream, OpRectype_None)});
    }
    Assign(std::move(columns));
    return bool(entries);
}

// ---- Defaults

ColumnSets DefaultColumnSets(const std::function<int(FieldId)>& neededWidth) {
    using namespace Snap;
    using Columns = std::vector<GridColumn>;
    // With their least widths. Side by side they are those of the calls, and again of the puts.
    // clang-format off
    const Columns defaults[] = {
        {{Symbol, 46}, {Last, 54}, {Net, 54}, {Bid, 54}, {Ask, 54}},
        {{Symbol, 46}, {Last, 54}, {Bid, 54}, {Ask, 58}, {Spread, 80}, {Net, 54}},
        {{Symbol, 46}, {Last, 54}, {Field::Delta, 54}, {Field::VolatilityChange, 54}, {Bid, 54}, {Ask, 58}, {Spread, 80}, {Net, 54}},
        {{Title, 102}, {Open, 47}, {High, 45}, {Low, 45}, {Last, 47}, {Volume, 54}, {Ticks, 54}, {OpenInterest, 54}, {Net, 54},
         {NetPercent, 54}, {Field::DaysLeft, 82}, {Settlement, 54}},
        {{Title, 94}, {Open, 47}, {High, 45}, {Low, 45}, {Last, 47}, {Volume, 54}, {Ticks, 54}, {OpenInterest, 54}, {Bid, 54}, {Ask, 54},
         {Spread, 81}, {Net, 54}, {Field::DaysLeft, 51}, {Field::TimeValue, 46}, {Field::IntrinsicValue, 55}},
        {{Title, 102}, {Open, 47}, {High, 45}, {Low, 45}, {Last, 47}, {Volume, 54}, {OpenInterest, 54}, {Net, 58}, {Bid, 54}, {Ask, 47},
         {Spread, 81}, {Field::DaysLeft, 72}, {Field::Delta, 54}, {Field::Vega, 54}, {Field::Theta, 54}, {Field::Gamma, 54},
         {Field::ImpliedVolatility, 63}},
    };
    // clang-format on
    const Columns shared{{Field::Strike, 54, OpRecType_Shared}, {Field::Expiration, 54, OpRecType_Shared}};

    ColumnSets sets;
    for (size_t slot = 0; slot < sets.size(); ++slot) {
        const bool sideBySide = slot < MontageSettings::kDetailCount;
        Columns columns = defaults[slot];
        if (sideBySide)
            for (const Columns* more : {&shared, &defaults[slot]}) columns.insert(columns.end(), more->begin(), more->end());
        for (GridColumn& column : columns) column.width = std::max(column.width, neededWidth(column.field));
        sets[slot] = ColumnSet(sideBySide);
        sets[slot].Assign(std::move(columns));
        sets[slot].order.fIxSort = Field::Expiration;
        sets[slot].order.recTypeSort = sideBySide ? OpRecType_Shared : OpRecType_PutCall;
    }
    return sets;
}

const char* UsualOptionText(FieldId field) {
    switch (field) {
    case Snap::Symbol: return kUsualOptionSymbol;
    case Snap::Title: return kUsualOptionTitle;
    case Field::Comment: return "A few words on this option";
    case Field::Expiration: return "May00";
    case Field::Strike: return "00000.00";
    case Field::Delta:
    case Field::ImpliedVolatility:
    case Field::PreviousVolatility: return "-100.0000";
    case Snap::NetPercent: return "+0000.00%";
    default: break;
    }
    if (IsPositionField(field)) return "-000,000.00";
    return IsOptionField(field) ? "-00.0000" : "0000.00";
}
