#include "ravolt/base/MontageSettings.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Profile.h"

#include <cmath>

std::span<const MontageBox> MontageBoxes() {
    using S = MontageSettings;
    // clang-format off
    static const MontageBox boxes[] = {
        {1338,  "Type",          &S::type,     &CGlobals::m_nOptionView1, {"Calls & Puts", "Calls", "Puts"}},
        {1339,  "AtMoney",       &S::strikes,  &CGlobals::m_nOptionView2, {"In the Money", "At the Money", "Near the Money", "Out of the Money", "All Strikes"}},
        {1340,  "Style",         &S::style,    &CGlobals::m_nOptionView3, {"Double", "Single"}},
        {1341,  "Detail",        &S::detail,   &CGlobals::m_nOptionView4, {"Basic", "Detailed", "Advanced"}},
        {60000, "ExerciseStyle", &S::exercise, &CGlobals::m_nOptionView5, {"All", "American", "European"}},
    };
    // clang-format on
    return boxes;
}

MontageSettings MontageSettings::LastChosen() {
    MontageSettings settings;
    for (const MontageBox& box : MontageBoxes()) settings.*box.member = Globals().*box.global;
    if (const auto& months = Globals().m_pOptionExpiration) settings.months = *months;
    settings.Bound();
    return settings;
}

void MontageSettings::KeepAsLastChosen() const {
    for (const MontageBox& box : MontageBoxes()) Globals().*box.global = this->*box.member;
    Globals().m_pOptionExpiration = std::make_shared<COptionExpirationData>(months);
}

void MontageSettings::Bound() {
    for (const MontageBox& box : MontageBoxes())
        if (int& value = this->*box.member; value < 0 || value >= std::ssize(box.texts)) value = MontageSettings().*box.member;
}

// ---- The profile

static constexpr char kSection[] = "Option Montage", kMonths[] = "Months", kRateSymbol[] = "InterestRateSymbol";

// These are the user's only with the Zentrik service.
static constexpr struct {
    const char* name;
    int CGlobals::*member;
} kMethods[] = {{"HowInterestRateCalculated", &CGlobals::m_nHowInterestRateCalculated},
                {"BlackScholesMethod", &CGlobals::m_nBlackScholesMethod}};
static constexpr struct {
    const char* name;
    double CGlobals::*member;
} kRateNumbers[] = {{"UserInterestRateYearlyPercent", &CGlobals::m_dUserInterestRateYearlyPercent},
                    {"SymbolInterestRateFactor", &CGlobals::m_dSymbolInterestRateFactor}};

static bool UsesZentrik() { return Globals().m_LogonSettings.UseZentrik != 0; }

// The range of strikes is kept for each service.
static std::string StoredName(const MontageBox& box) {
    if (box.member != &MontageSettings::strikes) return box.storedName;
    return std::string(box.storedName) + (UsesZentrik() ? "_Zentrik" : "_Arkwell");
}

void ReadMontagePreferences() {
    MontageSettings settings;
    if (!UsesZentrik()) settings.strikes = MontageSettings::kAllStrikes;
    for (const MontageBox& box : MontageBoxes()) settings.*box.member = GetProfileIntById(kSection, StoredName(box), settings.*box.member);
    if (std::string code; GetProfileStringById(kSection, kMonths, code)) settings.months.SetFromCode(code);
    settings.Bound();
    settings.KeepAsLastChosen();

    CGlobals& globals = Globals();
    if (!UsesZentrik()) {
        globals.m_sInterestRateSymbol = "INDEX:IRX.X";
        globals.m_dSymbolInterestRateFactor = 0.1; // that index is ten times the rate
        return;
    }
    if (std::string symbol; GetProfileStringById(kSection, kRateSymbol, symbol)) globals.m_sInterestRateSymbol = symbol;
    for (const auto& [name, member] : kMethods) globals.*member = GetProfileIntById(kSection, name, globals.*member);
    for (const auto& [name, member] : kRateNumbers)
        if (std::string text; GetProfileStringById(kSection, name, text) && std::isfinite(ParseDouble(text)))
            globals.*member = ParseDouble(text);
}

void WriteMontagePreferences() {
    const MontageSettings settings = MontageSettings::LastChosen();
    for (const MontageBox& box : MontageBoxes()) WriteProfileIntById(kSection, StoredName(box), settings.*box.member);
    WriteProfileStringById(kSection, kMonths, settings.months.GetCode());
    if (!UsesZentrik()) return;
    const CGlobals& globals = Globals();
    WriteProfileStringById(kSection, kRateSymbol, globals.m_sInterestRateSymbol);
    for (const auto& [name, member] : kMethods) WriteProfileIntById(kSection, name, globals.*member);
    for (const auto& [name, member] : kRateNumbers) WriteProfileStringById(kSection, name, Format("%g", globals.*member));
}
