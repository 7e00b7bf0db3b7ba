#include "ravolt/export/DataExport.h"

#include "ECommon/EPrice.h"
#include "ECommon/GUtil.h"
#include "client/include/MapSymbol.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/export/LoadingDialog.h"
#include "ravolt/export/RecordTable.h"

std::string ProposedExportName(const std::string& expression, bool ticks) {
    std::string name = expression.substr(0, expression.find(kAllSessions));
    if (const size_t colon = name.find(':'); colon != std::string::npos) name[colon] = '-';
    if (ticks) return SymbolPart(name) + "-TS";
    if (const size_t comma = FindTopLevelComma(name); comma != std::string::npos) name[comma] = '-';
    return name;
}

// The newest record on the screen; none: whatever comes last.
static ETime ShownUntil(const TRecordSet& set) {
    int32_t first = 0, last = 0;
    uint32_t time = 0;
    const auto loaded = LoadedRecords(set);
    const bool isScrolledBack = loaded && set.GetRecRange(&first, &last) && last < loaded->last;
    return isScrolledBack && set.GetETime(last, TRecordSet::OpenTime, &time) ? ETime(time) : ETime();
}

static std::string PartText(const ShownPart& shown, ETime until) {
    const std::string end = until == ETime() ? "the newest" : ToDisplayTime(until).Format();
    return Format("Up to %s, as in the window", end) + (shown.filter.empty() ? "" : "\n" + Trim(shown.filter));
}

static void TellNothing() { AfxMessageBox("There is nothing to export.", MB_ICONEXCLAMATION); }

// The dialogs belong to the main window: the window that asked may be closed while they are open.
void ExportRecordSet(const std::string& expression, bool ticks, const ShownPart& shown) {
    if (!shown.set || (!LoadedRecords(*shown.set) && !shown.set->IsRequestPending())) return TellNothing();
    const ETime until = ShownUntil(*shown.set);
    std::string path = ProposedExportName(expression, ticks), request = expression;
    ExportOptions options;
    if (!AskExportFile(AfxGetMainWnd(), ticks ? ExportKind::Ticks : ExportKind::Bars, path, options, PartText(shown, until))) return;
    if (MapSymbol_FindTagOrChain map; map.Set(request.c_str(), Prefs().SymbolMapping()))
        request = ticks ? map.getFullOutFront() : map.getOutChain();

    CDlgExportDataTRecContinuation loading(request + shown.parameters, ticks, options, AfxGetMainWnd(), until);
    bool written = false;
    loading.m_write = [&] {
        const TableWriter table = WriteRecordTable(loading.Loaded(), ticks, options);
        if (table.Text().empty()) return TellNothing(), false;
        return written = table.Save(path);
    };
    const int result = loading.DoModal();
    if (result == CDlgExportDataTRecContinuation::kUnknownSymbol) AfxMessageBox("Symbol not found.", MB_ICONEXCLAMATION);
    if (written && options.openInEditor) GUtil::OpenInNotepad(path);
}

void ImportTRecordSet(const std::string& expression, bool ticks) {
    AfxMessageBox(Format("Import not implemented.\n\n  expr=%s bTS=%s", expression, ticks ? "TRUE" : "FALSE"), MB_OK,
                  "Ravolt CMainFrame::ImportTRecordSet()");
}
