// Names of qualifier and security-status codes, from Qualifiers.tab. Read at the first question that needs them.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

struct QualifierEntry {
    int32_t id = 0;
    std::string exch, sname, lname;
    int32_t idoffset1 = 0, idoffset2 = 0; // bases of a buyer's and a seller's identifier
};

class CQualifiers {
public:
    explicit CQualifiers(std::string fileName) : m_fileName(std::move(fileName)) {}
    bool Load();
    // 1 when found; else 0 and "#<code>" as both names.
    int FindQualifier(int code, const std::string& exchange, QualifierEntry& entry);
    int FindSecurityStatus(int code, const std::string& exchange, QualifierEntry& entry);

private:
    std::string m_fileName;
    std::vector<QualifierEntry> m_qualifiers, m_securityStatuses;
    bool m_loaded = false;
};
