#include "ravolt/sheet/SheetDocument.h"

#include "platform/core/include/Services.h"
#include "ravolt/sheet/QuoteView.h"

BOOL SheetDocument::CanCloseFrame(CFrameWnd* frame) {
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    if (sheet && sheet->Rows().HasEntries()
        && sheet->MessageBox("This quote sheet holds positions or comments. Close it?", "", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return FALSE;
    return EDocument::CanCloseFrame(frame);
}
