// How a quote is read: values by their kind, and as text. QuoteUpdates.cpp changes it.
#include "quillmod/quotes/InternalQuote.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/FeedPrice.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <cmath>

CInternalQuote::CInternalQuote(FeedOwner& manager, std::string key, std::string requestedText)
    : IQuote(manager.IsSingleThreaded()), m_manager(manager), m_key(std::move(key)), m_requestedText(std::move(requestedText)) {
    m_fields.SetInt(FIELD_ENTITLED, 1);
}

int CInternalQuote::GetFieldTypes(EFIELD field) const { return FieldTypes(field); }

int CInternalQuote::GetBool(EFIELD field) const {
    int32_t value;
    return GetLong(field, value) && value != 0;
}

int CInternalQuote::GetRecordId(EFIELD field, CID::Id& out) const {
    out = {};
    return m_fields.GetId(field, out);
}

int CInternalQuote::GetLong(EFIELD field, int32_t& out) const {
    out = 0;
    if (m_fields.GetInt(field, out)) return 1;
    double value;
    if (!m_fields.GetDoubleValue(field, value)) return 0;
    out = IsPriceField(field) ? PriceToBaseCode(value, m_baseCode) : ToCoord(value);
    return 1;
}

int CInternalQuote::GetChar(EFIELD field, char& out) const { return m_fields.GetChar(field, out); }

int CInternalQuote::GetDouble(EFIELD field, double& out) const {
    out = 0;
    int32_t value;
    if (!m_fields.GetInt(field, value)) return m_fields.GetDoubleValue(field, out);
    out = IsPriceField(field) ? FeedPrice(value, m_baseCode) : value;
    return 1;
}

static IQuote::EFIELD WithoutAlias(IQuote::EFIELD field) {
    return field == IQuote::FIELD_HISTORY_DETAIL_ALIAS ? IQuote::FIELD_HISTORY_DETAIL : field;
}

int CInternalQuote::GetString(EFIELD field, char* buffer, int size) const {
    if (!buffer || size <= 0) return 0;
    std::memset(buffer, 0, size_t(size));
    field = WithoutAlias(field);
    const FieldValue* const value = m_fields.Find(field);
    int result = 0;
    switch (value ? value->GetKind() : FieldValue::kEmpty) {
    case FieldValue::kInt:
    case FieldValue::kDouble: {
        double number;
        GetDouble(field, number);
        return FormatValue(field, number, buffer, size);
    }
    case FieldValue::kShortText:
    case FieldValue::kLongText:
        value->GetText().copy(buffer, size_t(size) - 1);
        result = 1;
        break;
    default: break;
    }
    if (*buffer) return result;
    if (field == FIELD_DESCRIPTION && m_category == 'A') {
        const std::string description = SymbolDefaults().GetIndexDescription(m_key);
        if (description.empty()) return result;
        TraceMessage("DESCRIPTION: %s:\n", description);
        description.copy(buffer, size_t(size) - 1);
        return 1;
    }
    if (field == FIELD_SPEC_DESCRIPTION) {
        const std::string description = SymbolDefaults().GetSpecDescription(m_key);
        if (description.empty()) return result;
        m_fields.SetText(field, description);
        description.copy(buffer, size_t(size) - 1);
        return 1;
    }
    return result;
}

int CInternalQuote::HasFieldChanged(EFIELD field) const {
    switch (int(field)) {
    case FIELD_LAST:
    case FIELD_NET_CHANGE:
    case FIELD_EXTENDED_LAST:
    case FIELD_CHANGE_SINCE_OPEN:
    case FIELD_TOTAL_VOLUME:
    case FIELD_TRADE_SIZE:
    case FIELD_VOLUME_10013:
    case FIELD_TRADE_EXCHANGE:
    case FIELD_TICK:
    case FIELD_MARKET_CAPITALIZATION: return GetBool(FIELD_TRADE_CHANGED);
    case FIELD_ASK:
    case FIELD_ASK_SIZE:
    case FIELD_ASK_EXCHANGE: return GetBool(FIELD_ASK_CHANGED);
    case FIELD_BID:
    case FIELD_BID_SIZE:
    case FIELD_BID_CHARACTER:
    case FIELD_BID_EXCHANGE: return GetBool(FIELD_BID_CHANGED);
    }
    return std::find(m_changed.begin(), m_changed.end() - 1, field) != m_changed.end() - 1;
}

void CInternalQuote::FormatPrice(double value, char* buffer, int size) const {
    CopyText(SymbolDefaults().FormatSymbolPrice(m_key, value, m_baseCode, m_manager.GetPriceFormatOptions()), buffer, size);
}

static std::string VolumeText(double volume) {
    static constexpr struct {
        double below, unit;
        const char* format;
    } kForms[] = {
        {1000, 1, "%4.0lf"},           {9995, 1e3, "%4.2lfK"},     {99950, 1e3, "%4.1lfK"},     {999500, 1e3, "%3.0lfK"},
        {9995000, 1e6, "%4.2lfM"},     {99950000, 1e6, "%4.1lfM"}, {999500000, 1e6, "%3.0lfM"}, {9995000000, 1e9, "%4.2lfB"},
        {99950000000, 1e9, "%4.1lfB"}, {HUGE_VAL, 1e9, "%3.0lfB"},
    };
    volume = std::trunc(volume);
    const auto* form = std::find_if(std::begin(kForms), std::end(kForms) - 1, [&](const auto& row) { return volume < row.below; });
    return Format(form->format, volume / form->unit);
}

int CInternalQuote::FormatValue(EFIELD field, double value, char* buffer, int size) const {
    if (!buffer || size <= 0) return 1;
    field = WithoutAlias(field);
    const size_t length = size_t(size);
    if (IsPriceField(field)) {
        FormatPrice(value, buffer, size);
    } else if (field == FIELD_PERCENT_CHANGE || field == FIELD_PERCENT_SINCE_OPEN) {
        FormatTo(buffer, length, value >= 0 ? "+%.02f%%" : " %.02f%%", value);
    } else if (IsVolumeField(field)) {
        CopyText(VolumeText(value), buffer, size);
    } else if (IsTimeField(field)) {
        const bool today = std::floor(value / kSecondsPerDay) == std::floor(double(m_manager.GetServerTime()) / kSecondsPerDay);
        const char* const format = !today ? "%Y/%m/%d" : field == FIELD_SECOND_DATE ? "%b%d" : "%H:%M:%S";
        m_manager.FormatTime(ToCoord(value), format, m_exchange.c_str(), buffer, size);
    } else if (IsCharField(field)) {
        FormatTo(buffer, length, "%c", ToCoord(value));
    } else {
        FormatTo(buffer, length, "%lf", value);
    }
    return 1;
}
