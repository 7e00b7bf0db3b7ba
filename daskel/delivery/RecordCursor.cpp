#include "daskel/delivery/RecordCursor.h"

#include "daskel/Daskel.h"
#include "daskel/db/ND.h"
#include "daskel/records/QuoteRecord.h"

RecordCursor::RecordCursor(int kind, Options options, std::string prefix, std::string_view firstKey)
    : m_kind(kind), m_options(options), m_prefix(std::move(prefix)), m_cursor(firstKey) {}

CDBBase* RecordCursor::Next() {
    for (;;) {
        while (m_strike) {
            std::string symbol = m_cursor.key;
            symbol[symbol.find('@')] = m_strike;
            m_strike = m_strike == 'Z' ? 0 : char(m_strike + 1);
            if (CQuoteRecord* series = g_db->FindQuote(symbol)) return series;
        }
        CDBBase* record = g_db->Index(m_kind).Next(m_cursor, m_prefix);
        if (!record || !IsOptionKind(m_kind) || m_options == Options::ByMonth) return record;
        if (m_kind == kStockOption && m_cursor.key.find('@') != std::string::npos)
            m_strike = 'A';
        else if (CQuoteRecord* series = g_db->FindQuote(m_cursor.key))
            return series;
    }
}
