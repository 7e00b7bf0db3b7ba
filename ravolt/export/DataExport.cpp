#include "ravolt/export/DataExport.h"

#include "ECommon/GUtil.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/export/LoadingDialog.h"
#include "ravolt/export/RecordTable.h"

std::string ProposedExportName(const std::string& expression, bool ticks) {
    std::string name = expression.substr(0, expression.find(":255"));
    if (const size_t colon = name.find(':'); colon != std::string::npos) name[colon] = '-';
    if (ticks) return SymbolPart(name) + "-TS";
    if (const size_t comma = FindTopLevelComma(name); comma != std::string::npos) name[comma] = '-';
    return name;
}

// The dialogs belong to the main window: the window that asked may be closed while they are open.
void ExportRecordSet(const std::string& expression, bool ticks) {
    std::string path = ProposedExportName(expression, ticks), request = expression;
    ExportOptions options;
    if (!AskExportFile(AfxGetMainWnd(), ticks ? ExportKind::Ticks : ExportKind::Bars, path, options)) return;
    if (MapSymbol_FindTagOrChain map; map.Set(request.c_str(), Prefs().SymbolMapping()))
        request = ticks ? map.getFullOutFront() : map.getOutChain();

    CDlgExportDataTRecContinuation loading(request, ticks, options, AfxGetMainWnd());
    const int result = loading.DoModal();
    if (result == CDlgExportDataTRecContinuation::kUnknownSymbol) AfxMessageBox("Symbol not found.", MB_ICONEXCLAMATION);
    if (result == IDOK && WriteRecordTable(loading.Loaded(), ticks, options).Save(path) && options.openInEditor) GUtil::OpenInNotepad(path);
}

void ImportTRecordSet(const std::string& expression, bool ticks) {
    AfxMessageBox(Format("Import not implemented.\n\n  expr=%s bTS=%s", expression, ticks ? "TRUE" : "FALSE"), MB_OK,
                  "Ravolt CMainFrame::ImportTRecordSet()");
}
