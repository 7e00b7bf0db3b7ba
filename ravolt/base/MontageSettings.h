// What an option montage shows, as its toolbar sets it. Each montage has its own; the last choice is kept in the globals for the next one.
#pragma once
#include "platform/core/include/Types.h"
#include "ravolt/base/SymbolText.h"

#include <span>
#include <vector>

class CGlobals;

constexpr double kHighestInterestRate = 30; // percent a year, whether it is typed or a symbol's price; the lowest is 0

// The numbers are places in the lists of the toolbar, and are stored.
struct MontageSettings {
    enum Type { kCallsAndPuts, kCalls, kPuts };
    enum Strikes { kInTheMoney, kAtTheMoney, kNearTheMoney, kOutOfTheMoney, kAllStrikes };
    enum Style { kDouble, kSingle };
    enum Detail { kBasic, kDetailed, kAdvanced, kDetailCount };
    enum Exercise { kAnyExercise, kAmerican, kEuropean };

    int type = kCallsAndPuts, strikes = kNearTheMoney, style = kDouble, detail = kBasic, exercise = kAnyExercise;
    COptionExpirationData months;

    static MontageSettings LastChosen();
    void KeepAsLastChosen() const;
    void Bound(); // a value that its list doesn't have becomes the start value
    bool IsSideBySide() const { return style == kDouble; }
    bool operator==(const MontageSettings&) const = default;
};

struct MontageBox {
    UINT control;
    const char* storedName;
    int MontageSettings::*member;
    int CGlobals::*global;
    std::vector<const char*> texts;
};
std::span<const MontageBox> MontageBoxes();

// The last choice, from one run to the next.
void ReadMontagePreferences();
void WriteMontagePreferences();
