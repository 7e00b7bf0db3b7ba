#include "platform/core/include/DispatchTable.h"

#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

const char* TypeName(CVariant::Type type) {
    constexpr const char* kNames[] = {"void", "bool", "int", "double", "text", "object", "int[]", "text[]", "text[][]"};
    return kNames[size_t(type)];
}

// The arguments as the member declares them, or what is wrong with them.
DispatchResult Convert(const char* member, std::span<const DispatchMember::Parameter> parameters, std::span<const CVariant> arguments,
                       std::vector<CVariant>& converted) {
    if (arguments.size() != parameters.size())
        return DispatchResult::Failure(Format("%s takes %u arguments, not %u", member, parameters.size(), arguments.size()));
    for (size_t i = 0; i < arguments.size(); ++i) {
        const auto value = arguments[i].ChangedTo(parameters[i].type);
        if (!value)
            return DispatchResult::Failure(Format("%s: %s must be of type %s", member, parameters[i].name, TypeName(parameters[i].type)));
        converted.push_back(*value);
    }
    return {};
}

std::string Declaration(const DispatchMember& member) {
    if (!member.call) return Format("%s %s%s", TypeName(member.type), member.name, member.put ? "" : " readonly");
    std::string parameters;
    for (const auto& [name, type] : member.parameters)
        parameters += Format("%s%s %s", parameters.empty() ? "" : ", ", TypeName(type), name);
    return Format("%s %s(%s)", TypeName(member.type), member.name, parameters);
}

} // namespace

DispatchResult CDispatch::ByName(const std::string& name, Access access, std::span<const CVariant> arguments) {
    const auto id = IdOfName(name);
    return id ? Invoke(*id, access, arguments) : DispatchResult::Failure(Format("unknown name \"%s\"", name));
}

std::optional<int32_t> DispatchTable::IdOfName(const std::string& name) const {
    for (const DispatchMember& member : m_members)
        if (CompareNoCase(member.name, name) == 0) return member.id;
    return {};
}

DispatchResult DispatchTable::Invoke(int32_t id, CDispatch::Access access, std::span<const CVariant> arguments) const {
    using Access = CDispatch::Access;
    const auto member = std::ranges::find(m_members, id, &DispatchMember::id);
    if (member == m_members.end()) return DispatchResult::Failure(Format("unknown member %d", id));
    if (bool(member->call) != (access == Access::Call))
        return DispatchResult::Failure(Format("%s is a %s", member->name, member->call ? "method" : "property"));
    if (access == Access::Put && !member->put) return {};

    const std::vector<DispatchMember::Parameter> ofPut{{"the value", member->type}};
    std::vector<CVariant> converted;
    if (auto result = Convert(member->name, access == Access::Put ? ofPut : member->parameters, arguments, converted); !result)
        return result;
    if (access == Access::Get) return {member->get()};
    return access == Access::Put ? member->put(converted[0]) : member->call(converted);
}

CVariant::Texts DispatchTable::Describe(const std::string& interfaceName, const std::string& interfaceId) const {
    CVariant::Texts lines{Format("interface %s %s", interfaceName, interfaceId)};
    for (const DispatchMember& member : m_members)
        if (member.described) lines.push_back(Format("  %d %s", member.id, Declaration(member)));
    lines.push_back(Format("enum %s_DISPID", interfaceName));
    for (const DispatchMember& member : m_members) lines.push_back(Format("  %d %s", member.id, member.name));
    return lines;
}
