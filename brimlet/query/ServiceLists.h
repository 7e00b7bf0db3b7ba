// What the news library knows about one of its services, in program text. Without the library nothing is supported and all is empty.
#pragma once
#include "brimlet/query/QueryFields.h"

#include <vector>

struct ServiceChoice {
    std::string code;
    std::string name; // of a category: its path, like "Companies|Earnings"
};

class ServiceLists {
public:
    explicit ServiceLists(std::string service) : m_service(std::move(service)) {}

    static std::string DefaultService();
    static std::vector<int32_t> Services();
    static std::string ServiceName(int32_t number);

    bool Exists() const;
    bool Supports(QueryField field) const;

    // Each begins with the choice of any. The rest is known once the service has been connected, so ask again then.
    std::vector<ServiceChoice> Sources() const { return Choices(QueryField::Source); }
    std::vector<ServiceChoice> Categories() const { return Choices(QueryField::Category); }
    std::string DisplayName(QueryField field, const std::string& code) const; // the last part of its name, else the code

private:
    std::vector<ServiceChoice> Choices(QueryField field) const;

    std::string m_service;
};
