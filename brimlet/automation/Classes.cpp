#include "brimlet/automation/Classes.h"

#include "brimlet/automation/Members.h"
#include "brimlet/base/commands.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"

namespace {

constexpr char kLibraryId[] = "{33727860-308C-4390-8C5D-0533B3496C52}", kLibraryVersion[] = "1.0";
constexpr char kCommandGroupId[] = "{48D6D413-3D00-4498-866D-7EBDC302E35B}", kEventsInterface[] = "IGlimberEvents";

constexpr ObjectClass kClasses[] = {
    {CGlimberDocTemplate::Kind::HeadlineList, IDR_HEADLINE_LIST, "GlimberFilter", "{99D0EA3F-87B2-4C35-B5F4-9482B0F923AB}",
     "IGlimberFilter", "{D89183DD-F619-4DD0-960F-5401A487561C}"},
    {CGlimberDocTemplate::Kind::Preview, IDR_PREVIEW, "GlimberPreview", "{28F4EC85-9B34-4B07-BA8D-7A1BA31DE8D0}", "IGlimberPreview",
     "{AADE86E6-8C01-45A7-A1B8-46829725164C}"},
};

constexpr const char* kStates[] = {"Disconnected", "Connecting", "Connected", "WaitRetry"}; // from 0

// clang-format off
constexpr const char* kCommands[] = { // from 1
    "APPSETTINGS", "EDITCOLUMNS", "EDITQUERY", "PRINTPREVIEW", "OPEN", "SAVEAS", "FIND", "FINDNEXT", "FINDPREV", "SELECTALL", "DELETE",
    "MARKASREAD", "MARKASUNREAD", "MARKFLAGGED", "PROPERTIES", "SORTBYDATETIME", "SORTBYFLAG", "SORTBYHEADLINE", "SORTBYSERVICE",
    "SORTBYSYMBOL", "DISPLAYALL", "DISPLAYREAD", "DISPLAYUNREAD", "DISPLAYFLAGGED"};
// clang-format on

std::string Program() { return InstallFolder() + "brimlet"; }
TypeLibraryRegistration Library() { return {kLibraryId, kLibraryVersion, kProductName, Program()}; }

ClassRegistration RegistrationOf(const ObjectClass& objectClass) {
    const std::vector<std::string> texts = Split(LoadString(objectClass.resource), '\n');
    return {.classId = objectClass.classId,
            .programmaticId = texts.at(CDocTemplate::RegFileTypeId),
            .typeName = texts.at(CDocTemplate::RegFileTypeName),
            .extension = texts.at(CDocTemplate::FilterExt),
            .typeLibraryId = kLibraryId,
            .program = Program()};
}

} // namespace

std::span<const ObjectClass> ObjectClasses() { return kClasses; }

bool RegisterClasses() {
    const auto enter = [](const ObjectClass& each) { return RegisterObjectClass(RegistrationOf(each)); };
    return std::ranges::all_of(kClasses, enter) && RegisterTypeLibrary(Library());
}

void UnregisterClasses() {
    for (const ObjectClass& each : kClasses) UnregisterObjectClass(RegistrationOf(each));
    UnregisterTypeLibrary(Library());
}

CVariant::Texts DescribeTypeLibrary() {
    CVariant::Texts lines{Format("library %s %s %s", kProductName, kLibraryVersion, kLibraryId)};
    const auto append = [&](const CVariant::Texts& more) { lines.insert(lines.end(), more.begin(), more.end()); };
    for (const ObjectClass& each : kClasses) {
        append({Format("class %s %s", each.name, each.classId), Format("  default %s", each.interfaceName),
                Format("  source %s", kEventsInterface)});
        append(MembersOf(each.kind, nullptr).Describe(each.interfaceName, each.interfaceId));
    }
    append(EventMembers().Describe(kEventsInterface, kEventsInterfaceId));
    lines.push_back("enum tagEnumFilterState");
    for (size_t i = 0; i < std::size(kStates); ++i) lines.push_back(Format("  %u stateFilter%s", i, kStates[i]));
    lines.push_back(Format("enum Hollet_OLECMDID %s", kCommandGroupId));
    for (size_t i = 0; i < std::size(kCommands); ++i) lines.push_back(Format("  %u OLECMDID_HBQ_%s", i + 1, kCommands[i]));
    return lines;
}
