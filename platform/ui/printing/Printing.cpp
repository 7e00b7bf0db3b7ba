#include "platform/ui/include/Printing.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/printing/PreviewDialog.h"
#include "platform/ui/printing/PrinterJobs.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/WindowPeer.h"

#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QSaveFile>
#include <QTemporaryFile>

#include <algorithm>

namespace {

constexpr char kUserKey[] = "Software\\Kvr", kLandscape[] = "Landscape";

// What the user has chosen last, for as long as the program runs. Landscape is kept for the next days too.
struct Choice {
    QString printer, file;
    QPageLayout layout{QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(10, 10, 10, 10), QPageLayout::Millimeter};
    int copies = 1;
    bool known = false;
};
Choice& Chosen() {
    static Choice choice;
    return choice;
}

// Where to print without asking, if the user has set that.
std::string FixedFile() {
    CRegKey key;
    std::string text;
    constexpr std::string_view kFile = "file:";
    if (!key.Open(kRegUser, kUserKey) || !key.GetText("Printer", text) || !text.starts_with(kFile)) return "";
    return text.substr(kFile.size());
}

bool WasLandscape() {
    CRegKey key;
    DWORD landscape = 0;
    return key.Open(kRegUser, kUserKey) && key.GetDword(kLandscape, landscape) && landscape;
}

std::shared_ptr<QPrinter> MakePrinter() {
    auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    const Choice& choice = Chosen();
    const std::string fixed = FixedFile();
    if (!choice.printer.isEmpty()) printer->setPrinterName(choice.printer);
    const QString file = fixed.empty() ? choice.file : QString::fromUtf8(NativePath(fixed).c_str());
    if (!file.isEmpty()) {
        printer->setOutputFormat(QPrinter::PdfFormat);
        printer->setOutputFileName(file);
    }
    if (choice.known) {
        printer->setPageLayout(choice.layout);
        printer->setCopyCount(choice.copies);
    } else if (WasLandscape()) {
        printer->setPageOrientation(QPageLayout::Landscape);
    }
    return printer;
}

void Remember(const QPrinter& printer) {
    Choice& choice = Chosen();
    choice = {printer.printerName(), printer.outputFileName(), printer.pageLayout(), printer.copyCount(), true};
    CRegKey key;
    const bool kept =
        key.Create(kRegUser, kUserKey) && key.SetDword(kLandscape, choice.layout.orientation() == QPageLayout::Landscape) == kRegOk;
    if (!kept) OutputDebugString("The page's orientation could not be kept for the next start\n");
}

QWidget* ToolkitWindow(CWnd* window) {
    WindowPeer* peer = window ? window->Peer() : nullptr;
    return peer && peer->Widget() ? peer->Widget()->window() : nullptr;
}

// Runs the pages that are asked for; false when the printer failed.
bool PrintAll(CDC& dc, CPrintInfo& info, const std::function<void()>& page) {
    info.m_rectDraw = {0, 0, dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)};
    if (dc.StartDoc(info.m_title) <= 0) return false;
    for (info.m_nCurPage = info.GetMinPage(); info.m_nCurPage <= info.GetMaxPage() && info.m_bContinuePrinting; ++info.m_nCurPage) {
        if (dc.StartPage() <= 0) {
            dc.AbortDoc();
            return false;
        }
        const int state = dc.SaveDC();
        page();
        dc.RestoreDC(state);
        if (dc.EndPage() <= 0) return false;
    }
    return dc.EndDoc() > 0;
}

// The toolkit would write straight over an older file, and doesn't notice a full disk.
bool PrintToFile(QPrinter& printer, const std::function<bool()>& print) {
    const QString file = printer.outputFileName();
    if (file.isEmpty()) return print();
    QTemporaryFile scratch;
    if (!scratch.open()) return false;
    printer.setOutputFileName(scratch.fileName());
    if (!print()) return false;
    const QByteArray pages = scratch.readAll();
    QSaveFile whole(file);
    return pages.trimmed().endsWith("%%EOF") && whole.open(QIODevice::WriteOnly) && whole.write(pages) == pages.size() && whole.flush()
           && whole.commit();
}

std::unique_ptr<CPrinterDC> MakePrinterDC() {
    auto printer = MakePrinter();
    return printer->isValid() ? std::make_unique<CPrinterDC>(std::move(printer)) : nullptr;
}

void TellFailure() { AfxMessageBox("The printer did not take the pages.", MB_ICONEXCLAMATION); }

} // namespace

std::unique_ptr<CDC> CreatePrinterDC() { return MakePrinterDC(); }

// By its own loop, since some take the choice over there. A program that closes finds it, and lets it go before its window.
static int Run(QDialog& dialog, CWnd* parent) {
    gallery::KeepWhenFinished(dialog);
    const OwnerBlock block(parent, &dialog);
    return dialog.exec();
}

bool AskPrinter(CWnd* parent, CPrintInfo& info) {
    if (!FixedFile().empty()) return true;
    CancelCapture();
    auto printer = MakePrinter();
    QPrintDialog dialog(printer.get(), ToolkitWindow(parent));
    const bool several = info.GetMaxPage() > info.GetMinPage();
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, several);
    if (several) dialog.setMinMax(int(info.GetMinPage()), int(info.GetMaxPage()));
    if (Run(dialog, parent) != QDialog::Accepted) return false;
    Remember(*printer);
    if (printer->printRange() == QPrinter::PageRange && printer->fromPage() > 0) {
        info.SetMinPage(std::max(info.GetMinPage(), UINT(printer->fromPage())));
        info.SetMaxPage(std::min(info.GetMaxPage(), UINT(std::max(printer->toPage(), printer->fromPage()))));
    }
    return true;
}

bool AskPrinterSetup(CWnd* parent) {
    CancelCapture();
    auto printer = MakePrinter();
    QPageSetupDialog dialog(printer.get(), ToolkitWindow(parent));
    if (Run(dialog, parent) != QDialog::Accepted) return false;
    Remember(*printer);
    return true;
}

BOOL CWinApp::UpdatePrinterSelection(BOOL forceDefaults) {
    if (forceDefaults) Chosen() = {};
    return MakePrinter()->isValid();
}

bool PrintPages(CWnd* parent, const std::string& title, int pages, const std::function<void(CDC&, CPrintInfo&)>& draw) {
    CPrintInfo info;
    info.m_title = title;
    info.SetMaxPage(UINT(std::max(pages, 1)));
    if (!AskPrinter(parent, info)) return false;
    const auto dc = MakePrinterDC();
    const bool printed = dc && PrintToFile(dc->Printer(), [&] { return PrintAll(*dc, info, [&] { draw(*dc, info); }); });
    if (!printed) TellFailure();
    return printed;
}

void PrintWithToolkit(CWnd* parent, const std::function<bool(QPrinter&)>& print) {
    CPrintInfo info;
    if (!AskPrinter(parent, info)) return;
    const auto printer = MakePrinter();
    if (!printer->isValid() || !PrintToFile(*printer, [&] { return print(*printer); })) TellFailure();
}

bool PreviewWithToolkit(CWnd* parent, const std::string& title, const std::function<void(QPrinter&)>& draw) {
    CancelCapture();
    auto printer = MakePrinter();
    bool print = false;
    PreviewDialog dialog(*printer, ToolkitWindow(parent), draw, [&] { print = true; });
    dialog.setWindowTitle(ToQt("Print Preview - " + title));
    Run(dialog, parent);
    return print;
}

// ---- Views

BOOL CView::OnPreparePrinting(CPrintInfo& info) { return DoPreparePrinting(info); }
BOOL CView::DoPreparePrinting(CPrintInfo& info) { return info.m_bPreview || AskPrinter(GetTopLevelParent(), info); }
void CView::OnBeginPrinting(CDC&, CPrintInfo&) {}

// What the window shows, as large as the page allows. A view that prepares the context otherwise is drawn as it wants.
void CView::OnPrint(CDC& dc, CPrintInfo& info) {
    const CRect client = GetClientRect();
    if (const int mode = dc.SetMapMode(MM_ISOTROPIC); mode != MM_TEXT)
        dc.SetMapMode(mode);
    else {
        dc.SetWindowExt(std::max(client.Width(), 1), std::max(client.Height(), 1));
        dc.SetViewportExt(info.m_rectDraw.Width(), info.m_rectDraw.Height());
    }
    OnDraw(dc);
}

void CView::OnEndPrinting(CDC&, CPrintInfo&) {}
void CView::OnEndPrintPreview(CDC& dc, CPrintInfo& info, CPoint) { OnEndPrinting(dc, info); }

static bool PrintView(CView& view, CDC& dc, CPrintInfo& info) {
    info.m_rectDraw = {0, 0, dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)};
    view.OnBeginPrinting(dc, info);
    return PrintAll(dc, info, [&] {
        view.OnPrepareDC(dc, &info);
        if (info.m_bContinuePrinting) view.OnPrint(dc, info);
    });
}

void CView::OnFilePrint() {
    CPrintInfo info;
    info.m_title = m_document ? m_document->GetTitle() : GetWindowText();
    const HWND self = m_hWnd;
    if (!OnPreparePrinting(info) || FromWindowHandle(self) != this) return;
    const auto dc = MakePrinterDC();
    if (!dc) return TellFailure();
    const bool printed = PrintToFile(dc->Printer(), [&] { return PrintView(*this, *dc, info); });
    OnEndPrinting(*dc, info);
    if (!printed) TellFailure();
}

void CView::OnFilePrintPreview() {
    CPrintInfo info;
    info.m_bPreview = TRUE;
    info.m_title = m_document ? m_document->GetTitle() : GetWindowText();
    const HWND self = m_hWnd;
    if (!OnPreparePrinting(info) || FromWindowHandle(self) != this) return;
    const bool print = PreviewWithToolkit(this, info.m_title, [&](QPrinter& target) {
        if (FromWindowHandle(self) != this) return;
        CPrinterDC dc(std::shared_ptr<QPrinter>(&target, [](QPrinter*) {}));
        CPrintInfo pages = info;
        PrintView(*this, dc, pages);
        OnEndPrintPreview(dc, pages, {});
    });
    if (print && FromWindowHandle(self) == this) OnFilePrint();
}
