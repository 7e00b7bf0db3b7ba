#include "brimlet/query/ServiceLists.h"

#include "brimlet/base/NewsProgram.h"

namespace {

NewsServer* Server() { return GlimberApp() ? GlimberApp()->Server() : nullptr; }

std::optional<CVariant> Ask(const std::string& service, QueryField field, ServiceQuestion question) {
    CVariant answer;
    if (!Server() || !Server()->ServiceInfo(To16(service), To16(QueryFieldName(field)), answer, question)) return {};
    return answer;
}

template <class T> T AnswerAs(const std::optional<CVariant>& answer) { return answer && answer->As<T>() ? *answer->As<T>() : T(); }

} // namespace

std::string ServiceLists::DefaultService() { return AnswerAs<std::string>(Ask("", QueryField::Service, ServiceQuestion::Default)); }
std::vector<int32_t> ServiceLists::Services() { return AnswerAs<CVariant::Numbers>(Ask("", QueryField::Service, ServiceQuestion::Values)); }
std::string ServiceLists::ServiceName(int32_t number) { return Server() ? From16(Server()->ServiceName(number)) : ""; }

bool ServiceLists::Exists() const { return Server() && Server()->FindService(To16(m_service)); }
bool ServiceLists::Supports(QueryField field) const { return Ask(m_service, field, ServiceQuestion::Supported).has_value(); }

// Behind the code stand the levels of a name, the innermost first.
std::vector<ServiceChoice> ServiceLists::Choices(QueryField field) const {
    std::vector<ServiceChoice> choices;
    for (const CVariant::Texts& row : AnswerAs<CVariant::TextTable>(Ask(m_service, field, ServiceQuestion::Values))) {
        if (row.empty()) continue;
        std::string name;
        for (size_t column = row.size() - 1; column > 0; --column) name += (name.empty() ? "" : "|") + row[column];
        choices.push_back({row[0], name.empty() ? row[0] : name});
    }
    return choices;
}

std::string ServiceLists::DisplayName(QueryField field, const std::string& code) const {
    for (const ServiceChoice& choice : Choices(field))
        if (choice.code == code) return choice.name.substr(choice.name.rfind('|') + 1);
    return code;
}
