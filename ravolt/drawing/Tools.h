// The table of drawing tools, and what follows from it: new drawings, commands, menu, toolbar, pointers and the file of defaults.
#pragma once
#include "ravolt/base/menus.h"

#include <span>

class Tool;

struct ToolRow {
    enum Panes { kAnyPane, kPriceOrVolume, kPriceOnly };
    UINT command;
    UINT id; // stored with its drawings; while three points are placed, the next two stand for the steps
    const char* name;
    int points;
    Panes panes;
    const char* picture; // of its button and pointer
    int menuPlace;       // 0: it has its item elsewhere
    int pageKey;         // orders the pages of the sheet and the blocks of LineDefaults.dat; 0: it has neither, nor a button
    Tool& (*tool)();
    const char *caption, *prompt; // of its command, as in a CommandRow

    bool IsCurrent() const; // in any of its steps
};

std::span<const ToolRow> ToolRows();         // in the order of the toolbar
std::vector<const ToolRow*> ToolsWithPage(); // in the order of their keys
const ToolRow* FindTool(UINT id);
const ToolRow* FindToolCommand(UINT command);
const ToolRow* CurrentTool(); // null: the pointer
menu::Rows ToolMenuItems();

void ChooseTool(UINT command); // gives up what is being placed
void SetToolCursor();
void ToggleMagnet();

void LoadLineDefaults();
void SaveLineDefaults(); // tells the user when it fails

// The files in tools/
Tool &TrendTool(), &RayTool(), &ExtendedTool(), &RetracementTool(), &GartleyTool(), &ProjectionTool(), &ExtensionTool(), &RegressionTool(),
    &FibonacciTimeTool(), &CirclesTool(), &FibonacciCyclesTool(), &TimeCyclesTool(), &PitchforkTool(), &SchiffPitchforkTool(),
    &InsidePitchforkTool(), &PitchfanTool(), &NoteTool();
