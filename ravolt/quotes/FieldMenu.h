// The items with which a user chooses the field of a column or a cell, and which field a command of theirs means.
#pragma once
#include "platform/core/include/Types.h"
#include "ravolt/quotes/FieldCatalogue.h"

class CMenu;

const char* FieldGroupTitle(FieldGroup group);                  // of its sub-menu
std::string FieldHint(FieldId field);                           // its full name and what it means; "" for an empty cell
std::string ColumnHint(const char* title, const char* meaning); // of a table with columns of its own; "" where the title says it all

struct FieldMenu {
    enum Fields { kLiveFields = 1, kPositionFields = 2, kOptionFields = 4, kComments = 8, kQuoteFields = kLiveFields | kComments };

    UINT firstCommand;       // 286 follow
    UINT firstServerCommand; // that of field 180; 76 follow

    void AppendTo(CMenu& menu, int fields = kQuoteFields | kPositionFields, FieldId checked = Field::None) const; // a sub-menu a group
    FieldId FieldOf(UINT command) const; // Field::None when it is none of these
};
