// A sheet as its user sees and works it.
#pragma once
#include "platform/ui/include/TestDriver.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetCommands.h"

inline std::vector<std::string> Labels(EQuoteView& sheet) {
    std::vector<std::string> labels;
    for (int line = 0; line < sheet.LineCount(); ++line) labels.push_back(sheet.Cell(line, sheet.Columns().Find(Snap::Symbol)).text);
    return labels;
}

inline std::string Shown(const EQuoteView& sheet, int line, FieldId field) { return sheet.Cell(line, sheet.Columns().Find(field)).text; }

inline void ShowFields(EQuoteView& sheet, const std::vector<FieldId>& fields) {
    SheetLayout layout = sheet.GetLayout();
    layout.columns.clear();
    for (const FieldId field : fields) layout.columns.push_back({field});
    sheet.SetLayout(layout);
}

inline void Load(EQuoteView& sheet, const std::vector<std::string>& lines) { sheet.LoadSymbolList(lines, "Test", SymbolList::WithTotals); }

inline void WriteInEditor(EQuoteView& sheet, const std::string& text) {
    constexpr UINT kEditor = 500;
    CWnd* editor = sheet.GetDlgItem(kEditor);
    if (!editor) return;
    editor->SetWindowText(text);
    editor->SendMessage(WM_KEYDOWN, VK_RETURN);
}

// The first character opens the editor, which takes the rest.
inline void Type(EQuoteView& sheet, const std::string& text) {
    sheet.SendMessage(WM_CHAR, WPARAM(text[0]));
    WriteInEditor(sheet, text);
}

inline void ClickTitle(EQuoteView& sheet, FieldId field) {
    drive::Mouse(sheet, "click", {sheet.CellRect(0, sheet.Columns().Find(field)).CenterPoint().x, 5});
}
