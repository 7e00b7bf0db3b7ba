#include "ravolt/settings/WallpaperPage.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/CommonDialogs.h"
#include "ravolt/base/OwnWallpaper.h"
#include "ravolt/base/Profile.h"

using namespace dlg;

constexpr UINT kUse = 1147, kPath = 1715, kApplyWallpaper = 1717, kBrowse = 1154;

static std::vector<DlgRow> WallpaperRows() {
    return {Explanation("This page lets you set the background image, or wallpaper: any picture of yours (.bmp, .png or .jpg)."),
            Check(kUse, "Use Wallpaper"),
            Group("File"),
            Text(kPath, "").If(kUse),
            Push(kBrowse, "Browse...").If(kUse),
            Push(kApplyWallpaper, "Apply Wallpaper").If(kUse)};
}

CMainPropertyPage_Wallpaper::CMainPropertyPage_Wallpaper() : PreferencePage(kWallpaperPage, 1589, "Wallpaper", WallpaperRows()) {
    for (const UINT id : {kUse, kApplyWallpaper}) OnCommand(id, &CMainPropertyPage_Wallpaper::OnApplyWallpaper);
    OnCommand(kBrowse, &CMainPropertyPage_Wallpaper::OnBrowse);
}

BOOL CMainPropertyPage_Wallpaper::OnInitDialog() {
    ShowIcon(kApplyWallpaper, "apply-now");
    return PreferencePage::OnInitDialog();
}

void CMainPropertyPage_Wallpaper::DoDataExchange(CDataExchange& dx) {
    DDX_Check(dx, kUse, m_choice.use);
    DDX_Text(dx, kPath, m_choice.path);
    m_choice.path = Trim(m_choice.path);
}

void CMainPropertyPage_Wallpaper::Choice::Show() const {
    Prefs().m_bUseWallpaper = use;
    Prefs().m_strWallpaperPath = path;
    RunPreferenceEffects(kSetWallpaper);
}

void CMainPropertyPage_Wallpaper::OnApplyWallpaper() {
    UpdateData();
    ShowChoice();
}

void CMainPropertyPage_Wallpaper::ShowChoice() {
    m_choice.Show();
    if (m_choice.use && !Prefs().m_bUseWallpaper)
        AfxMessageBox(Format("The picture cannot be read:\r\n%s", m_choice.path), MB_ICONEXCLAMATION);
}

void CMainPropertyPage_Wallpaper::OnBrowse() {
    const std::string path = Trim(GetDlgItemText(kPath));
    CFileDialog dialog(TRUE, "bmp", FindOwnWallpaper(path) ? "" : PathTail(path), OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_PATHMUSTEXIST,
                       "Bitmaps (*.bmp)|*.bmp|Pictures (*.png;*.jpg)|*.png;*.jpg;*.jpeg||", this);
    dialog.m_folder = path.empty() ? GetProgramFolder() : PathFolder(path);
    if (dialog.DoModal() != IDOK) return;
    SetDlgItemText(kPath, dialog.GetPathName());
    OnApplyWallpaper();
}

uint32_t CMainPropertyPage_Wallpaper::Commit() {
    if (m_choice == m_opening) return Abandon(); // something else may have been tried out
    ShowChoice();
    Prefs().Write();
    return kNoEffect;
}

uint32_t CMainPropertyPage_Wallpaper::Abandon() {
    if (Choice() != m_opening) m_opening.Show();
    return kNoEffect;
}
