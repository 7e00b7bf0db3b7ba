#include "quillmod/plugins/options/OptionNames.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

bool ParsesAs(std::string_view text, int kind) {
    const std::optional<ParsedSymbol> symbol = ParseSymbol(text);
    return symbol && symbol->GetKind() == kind;
}

struct OriginalNames {
    std::mutex mutex;
    std::map<std::string, std::string> byConverted;
};
OriginalNames& TheOriginalNames() {
    static OriginalNames names;
    return names;
}

} // namespace

bool IsOptionCode(std::string_view text) {
    const size_t blank = text.find(' ');
    return blank != 0 && blank != text.npos && text.size() == blank + 3 && std::ranges::all_of(text.substr(0, blank), IsUpper)
           && IsUpper(text[blank + 1]) && OptionMonthOf(text[blank + 1]) && IsUpper(text[blank + 2]);
}

// The first tests spare every other symbol the parser.
bool IsDatedOption(std::string_view text) { return text.starts_with("O:") && ParsesAs(text, kSymbolDatedOption); }
bool IsParsedOption(std::string_view text) { return text.find(' ') != text.npos && ParsesAs(text, kSymbolOption); }

std::string MakeOptionName(std::string_view root, int month, std::string_view strike, char side) {
    return Format("%s %s%s%c", root, UpperMonthName(month), strike, side);
}

std::string MakeWholeStrikeName(std::string_view name) {
    const size_t point = IsOptionName(name) ? name.find('.', name.find(' ')) : name.npos;
    return point == name.npos ? std::string(name) : std::string(name.substr(0, point)) + name.back();
}

void RememberOriginalName(const std::string& converted, const std::string& original) {
    OriginalNames& names = TheOriginalNames();
    const std::lock_guard lock(names.mutex);
    names.byConverted[MakeWholeStrikeName(converted)] = original;
    names.byConverted[converted] = original;
}

std::optional<std::string> LookupOriginalName(const std::string& converted) {
    OriginalNames& names = TheOriginalNames();
    const std::lock_guard lock(names.mutex);
    const auto found = names.byConverted.find(converted);
    return found == names.byConverted.end() ? std::nullopt : std::optional(found->second);
}
