#include "ravolt/sheet/SheetDocument.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/sheet/QuoteView.h"

std::string SheetDocument::NameEntries() const {
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    const std::string entries = sheet ? sheet->Rows().NameEntries() : "";
    return entries.empty() ? "" : "quote sheet holds " + entries;
}

BOOL SheetDocument::CanCloseFrame(CFrameWnd* frame) {
    const std::string entries = NameEntries();
    if (!entries.empty()
        && Views().front()->MessageBox(Format("This %s. Close it?", entries), "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES)
        return FALSE;
    return EDocument::CanCloseFrame(frame);
}
