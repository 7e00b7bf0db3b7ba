#include "client/operators/OperatorTypes.h"

#include "client/operators/Operator.h"
#include "platform/core/include/Text.h"

#include <map>

const OperatorTypeRow* FindOperatorType(int type) {
    for (const OperatorTypeRow& row : kOperatorTypes)
        if (row.number == type) return &row;
    return nullptr;
}

std::string OpTypeName(int type) {
    const OperatorTypeRow* row = FindOperatorType(type);
    return row && row->name ? row->name : Format("Unknown=%d", type);
}

static std::map<std::pair<uint16_t, DataPath>, OperatorMaker>& Makers() { // filled while libraries are loaded
    static std::map<std::pair<uint16_t, DataPath>, OperatorMaker> makers;
    return makers;
}

void AddOperatorMaker(uint16_t type, DataPath path, OperatorMaker maker) { Makers()[{type, path}] = maker; }

OperatorMaker FindOperatorMaker(uint16_t type, DataPath path) {
    for (DataPath p : {path, DataPath::Any})
        if (auto it = Makers().find({type, p}); it != Makers().end()) return it->second;
    return nullptr;
}
