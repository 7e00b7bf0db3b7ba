#include "ravolt/export/ImageExport.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/export/FileFormat.h"
#include "ravolt/export/StoredFolder.h"

using namespace dlg;

namespace {

// As it stands in the registry.
struct ImageOptions {
    char folder[260] = "";
    int32_t format = 0;
    int32_t quality = 100; // of JPEG
};
constexpr char kSection[] = "ExportImage", kEntry[] = "State";
constexpr char kTypes[] = "PNG Bitmap (*.png)|*.png|Windows Bitmap (*.bmp)|*.bmp|JPEG Bitmap(*.jpg)|*.jpg||";
constexpr std::string_view kFormats[] = {"png", "bmp", "jpg"};
constexpr int kJpeg = 2;

class CDlgJPG : public CDialog {
public:
    explicit CDlgJPG(int32_t quality) : CDialog(281, "JPEG Export", Rows(), this, AfxGetMainWnd()), m_quality(quality) {}
    int32_t m_quality;

private:
    static constexpr UINT kSlider = 1248, kNumber = 1012;
    static std::span<const DlgRow> Rows() {
        static const DlgRow rows[] = {Group("Quality"),
                                      Line(""),
                                      Label(0xFFFF, "Low (Small Files)"),
                                      Slider(kSlider, "", &CDlgJPG::m_quality, 1, 100).Size(180),
                                      Label(0xFFFE, "High (Big Files)"),
                                      Text(kNumber, "").ReadOnly().Size(48),
                                      Buttons(),
                                      Push(IDOK, "OK"),
                                      Push(IDCANCEL, "Cancel")};
        return rows;
    }
    BOOL OnInitDialog() override {
        CDialog::OnInitDialog();
        ShowQuality();
        return TRUE;
    }
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_HSCROLL) ShowQuality();
        return CDialog::WindowProc(message, wParam, lParam);
    }
    void ShowQuality() { SetDlgItemText(kNumber, Format("%d", static_cast<CSliderCtrl*>(GetDlgItem(kSlider))->GetPos())); }
};

// `corner` is DT_TOP or DT_BOTTOM, at the right.
void Stamp(CBitmap& picture, CFont& font, COLORREF text, COLORREF back, UINT corner) {
    std::tm now;
    LocalTime(Now(), now);
    CDC dc;
    dc.CreateCompatibleDC();
    const CSelect target(dc, picture);
    const CSelect selected(dc, font);
    dc.SetTextColor(text);
    dc.SetBkColor(back);
    dc.DrawText(FormatTime(" %Y Zentrik ", now), CRect({}, picture.Size()), DT_SINGLELINE | DT_RIGHT | corner);
}

void Save(const CBitmap& picture, const std::string& title) {
    ImageOptions options;
    GetProfileBinaryById(kSection, kEntry, &options, sizeof options);
    options.format = std::clamp<int32_t>(options.format, 0, std::size(kFormats) - 1);
    const std::string extension(kFormats[options.format]);
    CFileDialog dialog(FALSE, extension, ProposedImageName(title) + "." + extension,
                       OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT | OFN_PATHMUSTEXIST, kTypes, AfxGetMainWnd());
    dialog.m_title = "Export Image";
    dialog.m_folder = StoredFolder(options.folder);
    dialog.m_filterIndex = options.format + 1;
    if (dialog.DoModal() != IDOK) return;

    options.format = ChosenFormat(dialog, kFormats);
    if (options.format == kJpeg) {
        CDlgJPG quality(std::clamp(options.quality, 1, 100));
        if (quality.DoModal() != IDOK) return;
        options.quality = quality.m_quality;
    }
    StoreFolder(options.folder, dialog.GetFolderPath());
    WriteProfileBinaryById(kSection, kEntry, &options, sizeof options);
    if (!SavePicture(picture, dialog.GetPathName(), std::string(kFormats[options.format]), options.quality))
        AfxMessageBox(Format("The picture could not be saved:\n%s", dialog.GetPathName()), MB_ICONEXCLAMATION);
}

} // namespace

std::string ProposedImageName(const std::string& title) {
    const size_t open = title.find('['), close = title.rfind(']');
    std::string name = SafeFileName(open < close && close != std::string::npos ? title.substr(open + 1, close - open - 1) : title);
    std::ranges::replace(name, ',', '_');
    return name;
}

// The picture is taken first: it shows what the user saw, and its window may close while he chooses the file.
static void SaveFrame(CWnd& mainFrame, const std::string& title) {
    CBitmap picture = CaptureWindow(mainFrame, true);
    Stamp(picture, *GetStatusFont(), GetSysColor(COLOR_CAPTIONTEXT), GetSysColor(COLOR_ACTIVECAPTION), DT_TOP);
    Save(picture, title);
}

void ExportFrameImage(CWnd& mainFrame) { SaveFrame(mainFrame, mainFrame.GetWindowText()); }

void ExportViewImage(CWnd& childFrame, const LOGFONT& font, COLORREF text, COLORREF back) {
    if (childFrame.IsZoomed() && AfxGetMainWnd()) return SaveFrame(*AfxGetMainWnd(), childFrame.GetWindowText());
    CBitmap picture = CaptureWindow(childFrame);
    CFont stampFont(font);
    Stamp(picture, stampFont, text, back, DT_BOTTOM);
    Save(picture, childFrame.GetWindowText());
}
