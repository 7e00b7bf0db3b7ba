// The members of an interface as rows. One table finds them by name, checks and converts their arguments, and describes them.
#pragma once
#include "platform/core/include/Dispatch.h"

struct DispatchMember {
    struct Parameter {
        const char* name;
        CVariant::Type type;
    };
    using Arguments = std::span<const CVariant>; // converted to the declared types

    int32_t id = 0;
    const char* name = "";
    CVariant::Type type = CVariant::Type::Empty; // of a property, or of what a method answers
    std::function<CVariant()> get;
    std::function<DispatchResult(const CVariant&)> put; // without one, writes are ignored
    std::vector<Parameter> parameters;
    std::function<DispatchResult(Arguments)> call;
    bool described = true; // else the type library has only its id
};

class DispatchTable {
public:
    explicit DispatchTable(std::vector<DispatchMember> members = {}) : m_members(std::move(members)) {}

    std::optional<int32_t> IdOfName(const std::string& name) const;
    DispatchResult Invoke(int32_t id, CDispatch::Access access, std::span<const CVariant> arguments) const;
    CVariant::Texts Describe(const std::string& interfaceName, const std::string& interfaceId) const;

private:
    std::vector<DispatchMember> m_members;
};
