// The dialog of a drawing and the sheet "Tool Preferences", both made from the tools' tables of settings.
#pragma once
#include "platform/core/include/Types.h"

class CDataPane;
class Tool;
struct ToolValues;

int RunToolDialog(const Tool& tool, ToolValues& values, const CDataPane* pane, bool forSeveral); // IDOK, IDCANCEL or kRemoveLine
void EditLineDefaults(int startKey);                                                             // 0: the page of the current tool
