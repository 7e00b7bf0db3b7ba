#include "ravolt/sheet/SheetDocument.h"

#include "platform/core/include/Text.h"
#include "ravolt/sheet/QuoteView.h"

std::string SheetDocument::NameEntries() const {
    constexpr int kList = 5; // fewer symbols are typed again in a moment
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    if (!sheet) return "";
    if (const std::string entries = sheet->Rows().NameEntries(); !entries.empty()) return "quote sheet holds " + entries;
    const int symbols = sheet->Rows().CountOwnSymbols();
    return symbols < kList ? "" : Format("quote sheet holds %d symbols", symbols);
}
