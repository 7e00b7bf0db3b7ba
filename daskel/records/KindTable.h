// The table that ties a kind to its letter, its lists and its class.
#pragma once
#include "daskel/base/Kinds.h"

#include <memory>
#include <span>

class CDBBase;

struct KindRow {
    SymbolKind kind;
    ListKind recordKind;
    char letter;
    const char* name; // for diagnostics
    std::unique_ptr<CDBBase> (*make)();
};

std::span<const KindRow> KindRows(); // of the kinds that the database stores
const KindRow* FindKind(int symbolKind);
ListKind RecordKindOfSymbolKind(int symbolKind);
