#include "client/transport/ESummaryArray.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"

bool ESummaryArray::GetValue(int32_t i, uint8_t field, int32_t* out) const {
    const auto column = m_values.find(field);
    if (column == m_values.end() || i < 0 || i >= GetNItems() || !(uint32_t(m_fields.GetAt(uint32_t(i))) >> field & 1)) return false;
    *out = column->second.GetAt(uint32_t(i));
    return true;
}

int32_t ESummaryArray::AddDay(uint32_t date, uint8_t priceType) {
    const uint32_t i = m_date.GetNItems();
    m_date.SetAt(i, int32_t(date));
    m_flags.SetAt(i, 0);
    m_fields.SetAt(i, 0);
    m_priceType.SetAt(i, priceType);
    return int32_t(i);
}

void ESummaryArray::SetValue(int32_t i, uint8_t field, int32_t value) {
    m_fields.SetAt(uint32_t(i), int32_t(uint32_t(m_fields.GetAt(uint32_t(i))) | uint32_t(1) << field));
    m_values[field].SetAt(uint32_t(i), value);
}

void ESummaryArray::CopyDay(const ESummaryArray& source, int32_t day, int32_t i) {
    for (const auto& [field, column] : source.m_values)
        if (int32_t value; source.GetValue(day, field, &value)) SetValue(i, field, value);
}

void ESummaryArray::Merge(const ESummaryArray& newer) {
    ESummaryArray merged;
    const int32_t count = GetNItems(), newerCount = newer.GetNItems();
    for (int32_t a = 0, b = 0; a < count || b < newerCount;) {
        const bool mine = a < count && (b == newerCount || GetDate(a) <= newer.GetDate(b));
        const bool its = b < newerCount && (a == count || newer.GetDate(b) <= GetDate(a));
        const int32_t i = its ? merged.AddDay(newer.GetDate(b), newer.GetPriceType(b)) : merged.AddDay(GetDate(a), GetPriceType(a));
        if (mine && GetPriceType(a) == merged.GetPriceType(i)) merged.CopyDay(*this, a, i);
        if (its) merged.CopyDay(newer, b, i);
        a += mine;
        b += its;
    }
    *this = std::move(merged);
}

void ESummaryArray::Save(ByteWriter& out) const {
    out.U8(1);
    m_date.Save(out);
    for (const ZipArrayDictArray* column : {&m_flags, &m_fields, &m_priceType}) column->Save(out);
    out.U8(uint8_t(m_values.size()));
    for (const auto& [field, column] : m_values) {
        out.U8(field);
        column.Save(out);
    }
}

bool ESummaryArray::Load(ByteReader& in) {
    Empty();
    in.U8();
    bool loaded = m_date.Load(in) && m_flags.Load(in) && m_fields.Load(in) && m_priceType.Load(in);
    const uint32_t count = m_date.GetNItems();
    loaded = loaded && m_flags.GetNItems() == count && m_fields.GetNItems() == count && m_priceType.GetNItems() == count;
    for (int left = in.U8(); loaded && left > 0; --left) {
        const uint8_t field = in.U8();
        loaded = field < 32 && m_values[field].Load(in);
    }
    if (loaded && !in.bad) return true;
    Empty();
    return false;
}

std::string ESummaryArray::ToString() const {
    static constexpr struct {
        Field field;
        const char* label;
    } kLabels[] = {{Open, "Open="}, {High, "High="}, {Low, "Low="}, {Trade, "Trade="}, {Volume, "Vol="}, {OpenInt, "OpenInt="}};
    std::string text = "{";
    for (int32_t i = 0; i < GetNItems(); ++i) {
        text += Format("Bar Record %d={ArDate=%s;Flags=[%08X]Fields=[%08X]PriceType=%s;ZADA={", i,
                       ETime(GetDate(i) * ETime::kDay).Format(true, false), m_flags.GetAt(uint32_t(i)), m_fields.GetAt(uint32_t(i)),
                       PriceTypeToText(GetPriceType(i)));
        for (const auto& [field, label] : kLabels)
            if (int32_t value; GetValue(i, field, &value))
                text += Format("%s[%08X %s];", label, value, PriceToText(value, field < Volume ? GetPriceType(i) : uint8_t(kPriceCommas)));
        text += "}}";
    }
    return text + "}";
}
