#include "quillmod/plugins/continuous/ForwardsSets.h"

// How many digits the second word begins with, when a "!" follows them; else 0.
static size_t DigitsOfPosition(std::string_view symbol) {
    const size_t word = symbol.find_first_not_of(' ', symbol.find(' ', symbol.find_first_not_of(' ')));
    const size_t mark = symbol.find_first_not_of("0123456789", word);
    return mark != symbol.npos && symbol[mark] == '!' ? mark - word : 0;
}

bool ForwardsBarSet::Serves(std::string_view symbol, IBar::EINTERVAL) { return !symbol.starts_with('%') && DigitsOfPosition(symbol) > 0; }
bool ForwardsTicSet::Serves(std::string_view symbol) { return DigitsOfPosition(symbol) == 1; }
