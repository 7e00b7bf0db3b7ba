#include "outside/notepad/EditorFrame.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"

namespace {

constexpr UINT kResource = 128;
enum Command : UINT {
    kSave = 57603,
    kSaveAs = 57604,
    kCopy = 57634,
    kCut = 57635,
    kPaste = 57637,
    kSelectAll = 57642,
    kUndo = 57643,
    kExit = 57665
};

using namespace menu;
// clang-format off
constexpr MenuRow kMenu[] = {
    Popup("&File"), Item(kSave, "&Save"), Item(kSaveAs, "Save &As..."), Sep(), Item(kExit, "E&xit"), End(),
    Popup("&Edit"), Item(kUndo, "&Undo"), Sep(), Item(kCut, "Cu&t"), Item(kCopy, "&Copy"), Item(kPaste, "&Paste"), Sep(),
                    Item(kSelectAll, "Select &All"), End()};
// clang-format on
const MenuTable s_menu(kResource, kMenu);

constexpr AccelRow kKeys[] = {{kSave, 'S', kCtrl}, {kExit, 'Q', kCtrl},  {kUndo, 'Z', kCtrl},     {kCut, 'X', kCtrl},
                              {kCopy, 'C', kCtrl}, {kPaste, 'V', kCtrl}, {kSelectAll, 'A', kCtrl}};
const AccelTable s_keys(kResource, kKeys);

} // namespace

CEditorFrame::CEditorFrame() {
    for (const MenuRow& row : kMenu)
        if (row.kind == MenuRow::kItem) OnCommand(row.id, &CEditorFrame::OnMenuCommand);
}

void CEditorFrame::OnMenuCommand(UINT command) {
    switch (command) {
    case kSave: Save(m_path); break;
    case kSaveAs: Save(""); break;
    case kExit: PostMessage(WM_CLOSE); break;
    case kUndo: m_edit.Undo(); break;
    case kCut: m_edit.Cut(); break;
    case kCopy: m_edit.Copy(); break;
    case kPaste: m_edit.Paste(); break;
    case kSelectAll: m_edit.SetSel(0, -1); break;
    }
}

bool CEditorFrame::Open(const std::string& path) {
    std::string text;
    if (const std::string problem = path.empty() ? "" : m_file.Load(path, text); !problem.empty()) {
        AfxMessageBox(Format("%s %s.", path, problem));
        return false;
    }
    if (!LoadFrame(kResource, WS_OVERLAPPEDWINDOW)) return false;
    m_path = path;
    m_edit.SetWindowText(text);
    m_edit.SetSel(0, 0);
    m_edit.SetFocus(); // keys may come before the window is active
    m_edit.SetModify(FALSE);
    ShowName();
    return true;
}

BOOL CEditorFrame::OnCreateClient(CREATESTRUCT&, CCreateContext*) {
    constexpr DWORD kStyle =
        WS_CHILD | WS_VISIBLE | WS_VSCROLL | WS_HSCROLL | ES_MULTILINE | ES_AUTOHSCROLL | ES_AUTOVSCROLL | ES_WANTRETURN;
    if (!m_edit.Create(kStyle, CRect(), this, AFX_IDW_PANE_FIRST)) return FALSE;
    m_font.CreatePointFont(100, "Courier New"); // reports are laid out in columns
    m_edit.SetFont(&m_font);
    m_edit.SetLimitText(0);
    return TRUE;
}

void CEditorFrame::OnSetFocus(CWnd*) { m_edit.SetFocus(); }

void CEditorFrame::OnClose() {
    if (MayClose()) CFrameWnd::OnClose();
}

bool CEditorFrame::MayClose() {
    if (!m_edit.GetModify()) return true;
    const int answer = AfxMessageBox(Format("Save changes to %s?", Name()), MB_YESNOCANCEL | MB_ICONQUESTION);
    return answer == IDNO || (answer == IDYES && Save(m_path));
}

bool CEditorFrame::Save(std::string path) {
    if (path.empty()) {
        CFileDialog dialog(FALSE, "txt", m_path, OFN_OVERWRITEPROMPT, "Text Files (*.txt)|*.txt|All Files (*.*)|*.*||", this);
        if (dialog.DoModal() != IDOK) return false;
        path = dialog.GetPathName();
    }
    if (!m_file.Save(path, m_edit.GetWindowText())) {
        AfxMessageBox(Format("%s could not be saved. The file or its folder may be read-only, or the disk full.", path));
        return false;
    }
    m_path = path;
    m_edit.SetModify(FALSE);
    ShowName();
    return true;
}

std::string CEditorFrame::Name() const { return m_path.empty() ? "Untitled" : PathTail(m_path); }

void CEditorFrame::ShowName() {
    SetTitle(Name() + " - Notepad");
    SetWindowText(GetTitle());
}
