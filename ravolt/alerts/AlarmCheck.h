// Turns the typed symbol, field and target of an alert into its values, or tells why they won't do.
#pragma once
#include "ravolt/alerts/Alarm.h"

#include <memory>
#include <optional>

class AlarmQuote;

struct AlarmCheck {
    enum Culprit { kSymbol, kField, kTarget };
    struct Complaint {
        Culprit culprit;
        std::string text; // empty when the program ends
    };
    std::optional<Complaint> complaint;
    std::string symbol;                 // as the data service writes it
    std::optional<double> presentValue; // of the field
    std::optional<double> shownValue;   // in the windows, before the open yesterday's
};

std::string QuotedSymbol(const std::string& typed); // as its quote is asked for; empty for what has none, such as a formula

// Needs the symbol's quote, which is nearly always there already.
class AlarmChecker {
public:
    AlarmChecker(const std::string& symbol, int16_t field, const std::string& target);
    ~AlarmChecker();

    bool IsReady();                  // after ten seconds also without the quote
    AlarmCheck Check(CAlarm& alarm); // then; sets price type and target of `alarm` for its field

private:
    const std::string m_target;
    std::optional<AlarmCheck::Complaint> m_refusal;
    std::unique_ptr<AlarmQuote> m_quote; // unless it was refused
    const uint64_t m_begun;
    uint64_t m_known = 0; // since when
};

AlarmCheck CheckAlarm(const std::string& symbol, const std::string& target, CAlarm& alarm); // waits with the message loop running

std::optional<AlarmCheck::Complaint> CheckTarget(const std::string& target, CAlarm& alarm); // in the price type that it has

// For a pending alert's new target. Who raises a stop wants a stop, also where the price has slipped below it since, or the
// morning's quotes stand there already.
AlarmCondition SideOfChanged(const CAlarm& alarm, const std::string& typed, double seen, double present);

// What he may have overlooked as he set a target that is valid; mostly empty.
std::string CautionAboutTarget(const std::string& typed, CAlarm alarm, const AlarmCheck& check);
