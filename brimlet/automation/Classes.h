// The two classes whose objects other programs can create, their registration, and what the type library says beside the members.
#pragma once
#include "brimlet/documents/GlimberDocManager.h"
#include "platform/core/include/DispatchTable.h"

struct ObjectClass {
    CGlimberDocTemplate::Kind kind;
    UINT resource;
    const char *name, *classId, *interfaceName, *interfaceId;
};
std::span<const ObjectClass> ObjectClasses();

constexpr char kEventsInterfaceId[] = "{081F5D47-A1A9-4255-BD85-8E0B764B63A8}";

// Those of the command group that are carried out; the others are only declared.
enum class ObjectCommand { AppSettings = 1, EditQuery = 3 };

[[nodiscard]] bool RegisterClasses();
void UnregisterClasses();

CVariant::Texts DescribeTypeLibrary();
