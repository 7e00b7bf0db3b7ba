// Printing. Preview runs the same road. The user key Software\Kvr, value Printer = "file:<path>.pdf" prints without asking.
#pragma once
#include "platform/ui/include/DC.h"

#include <functional>
#include <string>

class CPrintDialog;

struct CPrintInfo {
    BOOL m_bPreview = FALSE;
    BOOL m_bContinuePrinting = TRUE;
    UINT m_nCurPage = 1;
    CRect m_rectDraw; // what may be drawn on, in pixels of the printer
    UINT GetMinPage() const { return m_first; }
    UINT GetMaxPage() const { return m_last; }
    void SetMinPage(UINT page) { m_first = page; }
    void SetMaxPage(UINT page) { m_last = page; }
    std::string m_title;
    UINT m_first = 1, m_last = 1;
};

// Prints without a view: asks for the printer, then draws each page. False when cancelled or without a printer.
bool PrintPages(CWnd* parent, const std::string& title, int pages, const std::function<void(CDC&, CPrintInfo&)>& draw);
// A context on the chosen printer, for callers that run the pages themselves. Null when there is none.
std::unique_ptr<CDC> CreatePrinterDC();
bool AskPrinter(CWnd* parent, CPrintInfo& info); // the print dialog
bool AskPrinterSetup(CWnd* parent);              // 57606
