#include "ravolt/sheet/SheetDocument.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/sheet/QuoteView.h"

std::string SheetDocument::NameOfHolder() const {
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    return sheet && sheet->Rows().HasEntries() ? "quote sheet" : "";
}

BOOL SheetDocument::CanCloseFrame(CFrameWnd* frame) {
    const std::string holder = NameOfHolder();
    if (!holder.empty()
        && Views().front()->MessageBox(Format("This %s holds positions or comments. Close it?", holder), "",
                                       MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION)
               != IDYES)
        return FALSE;
    return EDocument::CanCloseFrame(frame);
}
