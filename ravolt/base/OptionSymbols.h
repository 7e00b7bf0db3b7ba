// What the symbol or the title of an option tells of it.
#pragma once
#include <string>

// All zero for a text that names no option.
struct OptionContract {
    std::string root;
    int year = 0, month = 0;
    bool call = false;
    double strike = 0;

    bool IsKnown() const { return month > 0 && strike > 0; }
    bool operator==(const OptionContract&) const = default;
};

OptionContract ParseOptionSymbol(const std::string& symbol); // "O:IBM 09A100.5"; a year that is over means the one ten years later
OptionContract OptionOfName(const std::string& symbol);      // also of "IBM JAN100C"; a code such as "IBM AT" tells no strike
OptionContract ParseOptionTitle(const std::string& title);   // "IBM JAN09 100.5 Call"; without a year it is the next January
std::string DatedOption(const OptionContract& option);       // the first form; only of a known one
std::string FutureOfOption(const std::string& symbol);       // "ES H7" for "ES H7C85"; empty for one of a stock
std::string UnderlyingOfOption(const std::string& symbol);   // that future, or the stock; empty for what is no option

int MonthCodeToYearMonth(const std::string& code);        // JAN09 is 200901; the month is 0 when the code names none
std::string FormatExpirationLabel(int month, int number); // "Jan10"
