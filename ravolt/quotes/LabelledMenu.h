// What the context menus and colour dialogs of the single-quote pane and the snapshot bar have in common.
#pragma once
#include "ravolt/grid/GridColors.h"
#include "ravolt/quotes/FieldMenu.h"

class CWnd;

void AppendFieldColumn(CMenu& menu, const FieldMenu& fields, FieldId checked); // "Fields:" and their groups, in a column of their own

enum LabelledColorDialog : UINT { kSingleQuoteColorDialog = 1561, kSnapshotColorDialog = 1576 };
bool EditLabelledColors(LabelledColorDialog dialog, GridColors& colors, CWnd* parent); // true: the user has chosen
