// Lines of Wealth-Lab scripts. Only that product can run a script, so the study keeps and edits its lines and draws nothing.
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyDialog.h"

namespace {
using namespace study;

struct ScriptLine {
    COLORREF color = kBlue;
    int width = 1, style = PS_SOLID;
    bool hidden = false, report = false;
    std::string nickname = "Place Name Here", path;
};

enum Control : UINT {
    kOpen = 1054,
    kPath = 2205,
    kSave = 2206,
    kUndo = 2207,
    kBrowse = 2209,
    kNotepad = 2210,
    kScript = 2211,
    kClear = 2213
};

// The path may come from a stranger's layout. Devices and pipes, which might never end, have no size.
std::optional<std::string> ReadScript(const std::string& path) {
    FileStatusInfo status;
    std::string bytes, script;
    if (IsFolder(path) || !FileStatus(path, status) || (status.size > 0 && !ReadWholeFile(path, bytes))) return std::nullopt;
    std::erase(bytes, '\r');
    if (!bytes.empty() && !bytes.ends_with('\n')) bytes += '\n';
    for (const char c : bytes) script += c == '\n' ? "\r\n" : std::string(1, c);
    return script;
}

class ScriptEditor : public StudyFormRules {
public:
    using StudyFormRules::StudyFormRules;

    void OnOpen() override { UpdateButtons(); }

    void OnClick(UINT control) override {
        switch (control) {
        case kBrowse: return Browse();
        case kClear: return ShowSaved("");
        case kOpen: return Open();
        case kSave: return Save();
        case kUndo: return ShowSaved(m_saved);
        case kNotepad: return EditWithNotepad();
        }
    }

    void OnTyped(UINT control) override {
        if (const size_t end = Path().find_first_of("\r\n\t"); control == kPath && end != std::string::npos) { // a pasted line
            m_dialog.SetDlgItemText(kPath, Path().substr(0, end));
            OnEnter(kPath);
        }
        UpdateButtons();
    }

    bool OnEnter(UINT control) override {
        if (control == kPath && !IsModified()) Open();
        return control == kPath;
    }

private:
    std::string Path() const { return m_dialog.GetDlgItemText(kPath); }
    bool IsModified() const { return CompareNoCase(m_dialog.GetDlgItemText(kScript), m_saved) != 0; }

    void UpdateButtons() {
        const bool modified = IsModified(), opens = !modified && !Path().empty();
        const std::pair<UINT, bool> buttons[] = {
            {kBrowse, !modified}, {kOpen, opens}, {kNotepad, opens}, {kSave, modified}, {kUndo, modified}};
        for (const auto& [button, enabled] : buttons) m_dialog.GetDlgItem(button)->EnableWindow(enabled);
    }

    void ShowSaved(std::string script) {
        m_dialog.SetDlgItemText(kScript, script);
        m_saved = m_dialog.GetDlgItemText(kScript);
        UpdateButtons();
    }

    void Browse() {
        CFileDialog dialog(TRUE, "", Path(), OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, "All Files (*.*)|*.*||", &m_dialog);
        if (dialog.DoModal() != IDOK || !m_dialog.m_hWnd) return;
        m_dialog.SetDlgItemText(kPath, dialog.GetPathName());
        Open();
    }

    void Open() {
        if (auto script = ReadScript(Path())) ShowSaved(std::move(*script));
    }

    void Save() {
        const std::string script = m_dialog.GetDlgItemText(kScript);
        if (!ConfirmFileNotReadOnly(Path())) return;
        if (Path().empty() || !WriteWholeFile(Path(), script)) return TellUnsaved("The script", Path());
        m_saved = script;
        UpdateButtons();
    }

    // The dialog waits disabled while the charts go on.
    void EditWithNotepad() {
        constexpr UINT kTimer = 1, kAskEveryMs = 100;
        if (m_notepad) return;
        Open();
        m_notepad.emplace();
        const bool isOneArgument = Path().find('"') == std::string::npos;
        if (!isOneArgument || !m_notepad->Start({.commandLine = "Notepad.exe \"" + AbsolutePath(Path()) + "\""})) {
            m_notepad.reset();
            AfxMessageBox("Notepad could not be started with " + Path() + ".", MB_ICONHAND);
            return;
        }
        m_dialog.EnableWindow(FALSE);
        m_dialog.SetTimer(kTimer, kAskEveryMs, [this] {
            if (m_notepad->ExitCode() == CProcess::kStillRunning) return;
            m_notepad.reset();
            m_dialog.EnableWindow(TRUE);
            Open();
            m_dialog.KillTimer(kTimer);
        });
    }

    std::string m_saved; // as last read or written
    std::optional<CProcess> m_notepad;
};

constexpr char kTitle[] = "Wealth-Lab Study";

StudyPlan Plan(const ScriptLine&, const std::string&) { return {.title = kTitle}; }
std::string ListLabel(const ScriptLine& s) { return s.nickname; }

StudyKind Kind() {
    using S = ScriptLine;
    const Settings rows = {
        Group("Line Appearance"),
        Line(""),
        {1, Color(1101, &S::color)},
        {2, Thickness(1036, 1041, &S::width)},
        {3, PenStyle(2204, "Line Style:", &S::style)},
        Line(""),
        {4, Hidden(&S::hidden)},
        {5, Report(2043, "values", &S::report)},
        Group("Wealth-Lab Script"),
        StudySetting(7, Text(kPath, "Script Path:", &S::path), kKept).NoDefault(),
        StudySetting(6, Text(2214, "Nickname:", &S::nickname), kKept).NoDefault(),
        Memo(kScript, "").Style(ES_WANTRETURN | ES_AUTOHSCROLL).Size(440, 220),
        Push(kBrowse, "Browse..."),
        Push(kClear, "Clear"),
        Push(kOpen, "Open"),
        Push(kSave, "Save Changes"),
        Push(kUndo, "Undo Changes"),
        Push(kNotepad, "Edit w/ Notepad"),
        Label(0, "Scripts need Wealth-Lab itself. Ravolt keeps and edits them, but does not run them, so no line is drawn.").Size(560)};
    return {.settings = {S(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1720, kTitle},
            .list = {{.dialog = {1719, "Wealth-Lab Studies"},
                      .label = ListLabel,
                      .swatch = &S::color,
                      .hidden = &S::hidden,
                      .editsOne = false,
                      .prepareAdded = [](StudySettings& added) { added.As<S>().nickname.clear(); }}},
            .formRules = RulesOf<ScriptEditor>};
}
const StudyKindMaker s_wealthLab(kWealthLabStudy, Kind);

} // namespace
