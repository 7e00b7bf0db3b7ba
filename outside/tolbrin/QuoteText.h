// What a text asked of the quote feed means: most are symbols, some name chains of contracts, places in them or other names.
#pragma once
#include <string>
#include <string_view>

namespace tolbrin {

struct QuoteText {
    enum Kind {
        Symbol,
        Options,       // LIST_IBM *O[B100|R7]
        Futures,       // LIST_ES *F [FA|R7]
        FutureOptions, // LIST_ES *FO (UNDER:DEC2016) [FA|R7]
        Spreads,       // LIST_ES *S [FA|R7]
        Regionals,     // IBM=* [FP|R7]
        Roots,         // VESKCOMMAND_OPT(IBM)
        Strikes,       // IBM *
        RootEnd,       // LIST_IBM *
        Position,      // ES 1!
        OptionName,    // VESKCOMMAND_OPT(L2S_IBM JAN100C)
        PositionName   // VESKCOMMAND_OPT(%ES;5e)
    };
    Kind kind = Symbol;
    std::string symbol; // or the root, the contract whose options are asked for, the name to be converted
    std::string key;    // the text without what stands in brackets: the name of the answer
    int number = 0;     // of the request, R in the brackets
    bool named = false; // only contracts with a special ending, of which the market has none

    explicit QuoteText(std::string_view text);
};

} // namespace tolbrin
