#include "ravolt/export/ExportFileDialog.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "ravolt/base/Profile.h"
#include "ravolt/export/FileFormat.h"
#include "ravolt/export/StoredFolder.h"

#include <algorithm>
#include <span>

using namespace dlg;
using O = ExportOptions;

static constexpr char kSection[] = "ExportDataOptions_60", kEntry[] = "State";
static constexpr char kFormats[] = "Space delimited (*.prn)|*.prn|Comma delimited (*.csv)|*.csv|Tab delimited (*.txt)|*.txt||";
static constexpr std::string_view kExtensions[] = {"prn", "csv", "txt"};
constexpr UINT kDecimal = 1080, kOpenInEditor = 1085;

static std::vector<DlgRow> RowsOf(ExportKind kind) {
    if (kind == ExportKind::Quotes)
        return {Check(kDecimal, "Output Decimal", &O::decimal), Check(kOpenInEditor, "Open File in Notepad", &O::openInEditor)};

    const bool exporting = kind != ExportKind::Import;
    std::vector<DlgRow> rows = {Group(kind == ExportKind::Ticks ? "Ticks" : "Bars", 1119),
                                Number(1078, "Total bars to export:", &O::totalBars, 1, INT32_MAX).Spin(1041).SpinRange(1, 1000)};
    if (exporting)
        rows.insert(rows.end(),
                    {Group("Subdividing of export into chunks"), Number(1081, "Chunk size, bars:", &O::chunkBars, 500, 10000).Spin(1042),
                     Number(1084, "Check interval, msec:", &O::checkMs, 250, 2000).Spin(1043)});
    rows.insert(rows.end(), {Column(), Group("Options"), Check(1079, "Leading zeros", &O::leadingZeros).If(kDecimal, Unchecked),
                             Check(kDecimal, "Output decimal", &O::decimal), Check(1082, "Four digit years", &O::fourDigitYears)});
    if (exporting)
        rows.insert(rows.end(), {Check(1083, "Reverse (later to earlier)", &O::newestFirst),
                                 Check(2603, "Close the status dialog when download completes", &O::closeWhenDone),
                                 Check(kOpenInEditor, "Open file in Notepad", &O::openInEditor)});
    return rows;
}

bool AskExportFile(CWnd* parent, ExportKind kind, std::string& path, ExportOptions& options, const std::string& part) {
    ExportOptions chosen;
    GetProfileBinaryById(kSection, kEntry, &chosen, sizeof chosen);
    chosen.format = std::clamp<int32_t>(chosen.format, 0, std::size(kExtensions) - 1);

    const std::string extension(kExtensions[chosen.format]);
    const bool importing = kind == ExportKind::Import;
    const UINT flags = OFN_HIDEREADONLY | (importing ? OFN_FILEMUSTEXIST : OFN_OVERWRITEPROMPT | OFN_NOREADONLYRETURN);
    CFileDialog dialog(importing, extension, SafeFileName(path) + "." + extension, flags, kFormats, parent);
    std::vector<DlgRow> rows = RowsOf(kind);
    if (!part.empty()) rows.insert(rows.begin() + 1, Label(0, part));
    dialog.SetPanel(rows, &chosen);
    dialog.m_title = importing ? "Import Data" : "Export Data";
    dialog.m_folder = StoredFolder(chosen.folder);
    dialog.m_filterIndex = chosen.format + 1;
    if (dialog.DoModal() != IDOK) return false;

    path = dialog.GetPathName();
    chosen.format = ChosenFormat(dialog, kExtensions);
    if (importing) chosen.newestFirst = 0;
    StoreFolder(chosen.folder, PathFolder(path));
    WriteProfileBinaryById(kSection, kEntry, &chosen, sizeof chosen);
    options = chosen;
    return true;
}
