// The texts of commands, shared by menus, tool tips and the status bar. Any file may have a table for the commands that it handles:
//
//   static constexpr CommandRow kCommands[] = {{ID_GRID, "&Grid", "Show or hide the grid\nToggle Grid"}};
//   static const CommandTable s_commands(kCommands);
#pragma once
#include "platform/core/include/Types.h"

#include <span>

struct CommandRow {
    UINT id;
    const char* caption; // of menu items that have no text of their own
    const char* prompt;  // shown in the status bar; behind a line feed: the tool tip
};

class CommandTable { // registers the rows while the program is loaded
public:
    explicit CommandTable(std::span<const CommandRow> rows);
};

const char* CommandCaption(UINT command); // "" for a number without a row
