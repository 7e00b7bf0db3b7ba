#include "brimlet/automation/Members.h"

#include "brimlet/automation/Classes.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/FilterProp.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/HeaderDoc.h"
#include "platform/ui/include/WinApp.h"

namespace {

using Type = CVariant::Type;
using Arguments = DispatchMember::Arguments;

DispatchResult LoadName(CGlimberDoc& document, const std::string& name) {
    if (document.LoadQueryText(name)) return {};
    return DispatchResult::Failure(ItemName::Parse(name) ? "the object cannot show this query" : "the query text is malformed");
}

DispatchMember Query(int32_t id, CGlimberDoc* document) {
    return {id, "Query", Type::Text, [=] { return document->MakeItemName(); },
            [=](const CVariant& name) { return LoadName(*document, *name.ToText()); }};
}

DispatchMember State(int32_t id, CGlimberDoc* document) {
    return {id, "State", Type::Int, [=] { return int32_t(document->Link().State()); }};
}

DispatchMember Title(int32_t id, CGlimberDoc* document) {
    return {id, "Title", Type::Text, [=] { return document->GetTitle(); }};
}

DispatchMember OwnSetting(int32_t id, const char* name, Type type, SettingId setting, CGlimberDoc* document) {
    return {id, name, type, [=] { return *CVariant(GetDocSettingInt(document, setting)).ChangedTo(type); },
            [=](const CVariant& value) {
                SetDocSettingInt(*document, setting, type == Type::Bool ? *value.ToBool() : *value.ToInt());
                return DispatchResult();
            }};
}

DispatchMember FilterText(int32_t id, const char* name, QueryField field, CGlimberDoc* document) {
    return {id, name, Type::Text, [=] { return document->Fields().Text(field); }};
}

DispatchMember Advise(int32_t id, CGlimberDoc* document) {
    return Method(id, "Advise", {{"events", Type::Object}}, [=](Arguments given) {
        const CVariant::Object events = *given[0].As<CVariant::Object>();
        document->Advise(events && events->Supports(kEventsInterfaceId) ? events : nullptr);
        return DispatchResult();
    });
}

DispatchMember Sheet(int32_t id, const char* name, std::function<void()> show) {
    DispatchMember member = Method(id, name, {}, [show](Arguments) {
        show();
        return DispatchResult();
    });
    member.described = false;
    return member;
}

DispatchMember AppSettings(int32_t id) {
    return Sheet(id, "AppSettings", [] { AfxGetApp()->OnCmdMsg(ID_SETTINGS, CN_COMMAND); });
}

DispatchTable ListMembers(CHeaderDoc* document) {
    const auto setAlert = [=](const CVariant& enabled) {
        document->SetAlertEnabled(*enabled.ToBool());
        return DispatchResult();
    };
    const auto setQuery = [=](Arguments given) {
        return LoadName(*document, ListItemName(BuildQueryText({.symbol = *given[1].ToText(),
                                                                .source = *given[2].ToText(),
                                                                .keyword = *given[3].ToText(),
                                                                .category = *given[4].ToText(),
                                                                .service = *given[0].ToText(),
                                                                .daysBack = *given[5].ToInt()})));
    };
    return DispatchTable({
        Query(0, document),
        State(1, document),
        {2, "AlertEnabled", Type::Bool, [=] { return document->IsAlertEnabled(); }, setAlert},
        Sheet(3, "EditQuery", [=] { ShowQuerySheet(document); }),
        Advise(4, document),
        AppSettings(5),
        OwnSetting(6, "FilterBar", Type::Bool, SettingId::FilterToolbar, document),
        Method(7, "SafeSetQuery",
               {{"service", Type::Text},
                {"symbol", Type::Text},
                {"source", Type::Text},
                {"keyword", Type::Text},
                {"category", Type::Text},
                {"daysBack", Type::Int}},
               setQuery),
        OwnSetting(8, "QueryBar", Type::Bool, SettingId::FilterPane, document),
        FilterText(9, "Symbol", QueryField::Symbol, document),
        FilterText(10, "Source", QueryField::Source, document),
        FilterText(11, "Keyword", QueryField::Keyword, document),
        FilterText(12, "Service", QueryField::Service, document),
        Title(13, document),
        OwnSetting(14, "SinglePreview", Type::Bool, SettingId::SinglePreview, document),
        FilterText(15, "Category", QueryField::Category, document),
        {16, "DaysBack", Type::Int, [=] { return document->Fields().Number(QueryField::DaysBack); }},
    });
}

DispatchTable PreviewMembers(CGlimberDoc* document) {
    return DispatchTable({
        Query(0, document),
        State(1, document),
        Advise(2, document),
        AppSettings(3),
        OwnSetting(4, "PaneHeader", Type::Int, SettingId::PreviewBanner, document),
        Title(5, document),
    });
}

DispatchMember Event(ClientEvent id, const char* name, DispatchMember::Parameter parameter, Type answer = Type::Empty) {
    DispatchMember member = Method(int32_t(id), name, {parameter}, [](Arguments) { return DispatchResult(); });
    member.type = answer;
    return member;
}

} // namespace

DispatchMember Method(int32_t id, const char* name, std::vector<DispatchMember::Parameter> parameters,
                      std::function<DispatchResult(Arguments)> call) {
    return {.id = id, .name = name, .parameters = std::move(parameters), .call = std::move(call)};
}

DispatchTable MembersOf(CGlimberDocTemplate::Kind kind, CGlimberDoc* document) {
    return kind == CGlimberDocTemplate::Kind::Preview ? PreviewMembers(document) : ListMembers(static_cast<CHeaderDoc*>(document));
}

DispatchTable EventMembers() {
    return DispatchTable({
        Event(ClientEvent::NewPreview, "OnNewPreview", {"name", Type::Text}),
        Event(ClientEvent::NewFilter, "OnNewFilter", {"name", Type::Text}),
        Event(ClientEvent::StateChanged, "OnStateChanged", {"state", Type::Int}),
        Event(ClientEvent::Alert, "OnAlert", {"name", Type::Text}, Type::Bool),
        Event(ClientEvent::QueryChanged, "OnQueryChanged", {"name", Type::Text}),
    });
}
