#include "ravolt/base/MontageSettings.h"

#include "ECommon/Globals.h"
#include "ravolt/base/Profile.h"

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

static constexpr char kSection[] = "Option Montage", kMonths[] = "Months";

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
}

void WriteMontagePreferences() {
    const MontageSettings settings = MontageSettings::LastChosen();
    for (const MontageBox& box : MontageBoxes()) WriteProfileIntById(kSection, StoredName(box), settings.*box.member);
    WriteProfileStringById(kSection, kMonths, settings.months.GetCode());
}
