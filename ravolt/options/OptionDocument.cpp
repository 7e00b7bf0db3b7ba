#include "ravolt/options/OptionDocument.h"

#include "ravolt/options/OptionView.h"

std::string OptionDocument::NameEntries() const {
    auto* montage = Views().empty() ? nullptr : dynamic_cast<EOptionView*>(Views().front());
    if (!montage) return "";
    for (const auto& [underlying, rows] : montage->Chain().Entries())
        if (std::ranges::any_of(rows, &QuoteRecord::IsQuote)) return "option montage holds positions or comments";
    return "";
}
