// Numbers that stand for objects of the client library; 0 is none.
#pragma once
#include "platform/core/include/Types.h"

typedef uint32_t OpId;         // an operator; never used twice in a process
typedef uint32_t SymbolHandle; // atom of a symbol's internal form
typedef uint32_t ServerKey;    // a symbol in the messages of a service

constexpr ServerKey kLocalServiceFlag = 0x800000; // set in the keys of the local service
