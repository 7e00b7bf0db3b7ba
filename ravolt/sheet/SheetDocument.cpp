#include "ravolt/sheet/SheetDocument.h"

#include "ravolt/sheet/QuoteView.h"

std::string SheetDocument::NameEntries() const {
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    const std::string entries = sheet ? sheet->Rows().NameEntries() : "";
    return entries.empty() ? "" : "quote sheet holds " + entries;
}
