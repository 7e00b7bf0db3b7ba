#include "ravolt/sheet/SheetDocument.h"

#include "platform/core/include/Text.h"
#include "ravolt/sheet/QuoteView.h"

std::string SheetDocument::NameEntries() const {
    constexpr int kList = 5; // fewer symbols are typed again in a moment
    auto* sheet = Views().empty() ? nullptr : dynamic_cast<EQuoteView*>(Views().front());
    if (!sheet) return "";
    if (const std::string entries = sheet->Rows().NameEntries(); !entries.empty()) return "quote sheet holds " + entries;
    const int unstored = sheet->Rows().CountUnstored();
    return unstored < kList ? "" : Format("quote sheet holds %d symbols that aren't saved", unstored);
}
