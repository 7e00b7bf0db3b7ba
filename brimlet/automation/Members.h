// The members of the interfaces, bound to a document. A table without one only serves to describe them.
#pragma once
#include "brimlet/documents/GlimberDocManager.h"
#include "platform/core/include/DispatchTable.h"

DispatchTable MembersOf(CGlimberDocTemplate::Kind kind, CGlimberDoc* document);
DispatchTable EventMembers(); // what a client offers

// A row for a method that answers nothing.
DispatchMember Method(int32_t id, const char* name, std::vector<DispatchMember::Parameter> parameters,
                      std::function<DispatchResult(DispatchMember::Arguments)> call);
