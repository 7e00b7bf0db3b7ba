// What one client may receive: the services of its user's entry, and the test of a record against them.
#pragma once
#include "daskel/records/OutputForms.h"

#include <string>
#include <vector>

class CDBBase;
class CDkTables;
struct CDkAuth;

class ServiceRights {
public:
    ServiceRights() = default; // nothing
    explicit ServiceRights(const CDkAuth& user);
    static ServiceRights Local(); // everything

    bool CanSend(const RecordRights& record) const;
    bool CanSendRecord(const CDkTables& tables, const CDBBase& record) const;
    bool HasService(int64_t number) const { return number >= 0 && number < std::ssize(m_services) && m_services[size_t(number)]; }
    bool HasAnyService(std::span<const uint32_t> numbers) const;
    bool IsLocal() const { return m_local; }
    const std::string& Flags1() const { return m_flags1; }
    const std::string& Flags2() const { return m_flags2; }

private:
    bool HasExchange(const RecordRights& record) const;

    std::string m_flags1, m_flags2;
    std::vector<bool> m_services;
    bool m_local = false;
};

// What a stored record asks of a client. The result points into `codes`.
RecordRights GetRecordServiceCodes(const CDkTables& tables, const CDBBase& record, std::vector<uint32_t>& codes);
