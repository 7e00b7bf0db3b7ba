// Display texts for the bytes of qualifiers and security statuses that quotes and trades carry.
#include "platform/core/include/Text.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/Qualifiers.h"

#include <cstring>

static constexpr int kBuyerAndSeller = 254;

namespace {

// Up to four bytes hold one to four codes; a high first byte tells that more belong to its code.
class QualifierBytes {
public:
    explicit QualifierBytes(const char* codes) : m_bytes(codes ? std::string_view(codes, strnlen(codes, 4)) : std::string_view()) {}

    bool Next(int& code) {
        if (m_at >= m_bytes.size()) return false;
        code = Byte();
        if (code == 255) {
            code = Byte();
            code += Byte() << 8;
            code += Byte() << 16;
        } else if (code >= 248) {
            code = (code - 248) * 255 + Byte();
        }
        return true;
    }
    // With room for two bytes behind it, that mark tells who traded.
    bool TakeBuyerAndSeller(int& buyer, int& seller) {
        if (m_at > 1 || Peek() != kBuyerAndSeller) return false;
        Byte();
        buyer = Byte();
        seller = Byte();
        return true;
    }
    bool IsExchangeCode() const { return Peek() >= 192 && Peek() < 248; }

private:
    int Peek() const { return m_at < m_bytes.size() ? uint8_t(m_bytes[m_at]) : 0; } // a code that is cut off goes on with zeros
    int Byte() {
        const int byte = Peek();
        ++m_at;
        return byte;
    }
    const std::string_view m_bytes;
    size_t m_at = 0;
};

} // namespace

int Quillmod::HasQualifier(int code, const char* codes) {
    QualifierBytes bytes(codes);
    for (int found; bytes.Next(found);)
        if (found == code) return 1;
    return 0;
}

int CInternalManager::LookupQualifier(int kind, int code, const char* exchange, QualifierEntry& entry) {
    const std::string name = exchange ? exchange : "";
    if (!m_qualifiers) m_qualifiers = std::make_unique<CQualifiers>("Qualifiers.tab");
    return kind ? m_qualifiers->FindSecurityStatus(code, name, entry) : m_qualifiers->FindQualifier(code, name, entry);
}

std::string CInternalManager::FormatQualifiers(bool shortNames, int kind, const char* codes, const char* exchange, const char* separator) {
    std::string text;
    QualifierBytes bytes(codes);
    for (;;) {
        QualifierEntry entry;
        int code, buyer, seller;
        const char* const place = bytes.IsExchangeCode() ? exchange : "";
        if (bytes.TakeBuyerAndSeller(buyer, seller)) {
            if (LookupQualifier(kind, kBuyerAndSeller, exchange, entry)) {
                QualifierEntry buying, selling;
                LookupQualifier(kind, buyer + entry.idoffset1, exchange, buying);
                LookupQualifier(kind, seller + entry.idoffset2, exchange, selling);
                entry.sname = Format("B:%s/S:%s", buying.sname, selling.sname);
                entry.lname = Format("Buyer ID:%s / Seller ID:%s", buying.lname, selling.lname);
            } else {
                entry.sname = "#B/S err";
                entry.lname = "Buyer/Seller ID base field not found";
            }
        } else if (bytes.Next(code)) {
            LookupQualifier(kind, code, place, entry);
        } else {
            break;
        }
        if (!text.empty() && separator) text += separator;
        text += shortNames ? entry.sname : entry.lname;
    }
    return text;
}

static void HandOver(const std::string& text, char* buffer, int length) {
    if (!buffer || length <= 0) return;
    std::memset(buffer, 0, size_t(length));
    text.copy(buffer, size_t(length) - 1);
}

void CInternalManager::GetQualifierShortText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) {
    HandOver(FormatQualifiers(true, 0, codes, exchange, separator), buffer, length);
}
void CInternalManager::GetQualifierLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) {
    HandOver(FormatQualifiers(false, 0, codes, exchange, separator), buffer, length);
}
void CInternalManager::GetSecurityStatusShortText(const char* codes, const char* exchange, const char* separator, char* buffer,
                                                  int length) {
    HandOver(FormatQualifiers(true, 1, codes, exchange, separator), buffer, length);
}
void CInternalManager::GetSecurityStatusLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) {
    HandOver(FormatQualifiers(false, 1, codes, exchange, separator), buffer, length);
}
