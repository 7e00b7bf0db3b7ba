#include "ravolt/quotes/LabelledMenu.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/grid/ColorRows.h"

void AppendFieldColumn(CMenu& menu, const FieldMenu& fields, FieldId checked) {
    menu.AppendMenu(MF_MENUBARBREAK | MF_GRAYED, 0, "Fields:");
    fields.AppendTo(menu, FieldMenu::kLiveFields, checked); // without comments and positions, which only a sheet can fill
}

bool EditLabelledColors(LabelledColorDialog number, GridColors& colors, CWnd* parent) {
    const DlgRows rows = CellColorRows({.grid = number == kSingleQuoteColorDialog}) + LabelColorRows() + DlgRows{dlg::Column()}
                         + HighlightColorRows() + OkCancelRows();
    GridColors edited = colors;
    if (CDialog(number, "Colors", rows, &edited, parent).DoModal() != IDOK) return false;
    colors = edited;
    return true;
}
