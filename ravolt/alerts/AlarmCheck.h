// Turns the typed symbol, field and target of an alert into its values, or tells why they won't do.
#pragma once
#include "ravolt/alerts/Alarm.h"

#include <functional>
#include <optional>

struct AlarmCheck {
    enum Culprit { kSymbol, kField, kTarget };
    struct Complaint {
        Culprit culprit;
        std::string text; // empty when the wait was given up
    };
    std::optional<Complaint> complaint;
    std::string symbol;                 // as the data service writes it
    std::optional<double> presentValue; // of the field
};

std::string QuotedSymbol(const std::string& typed); // as its quote is asked for; empty for what has none, such as a formula

// Sets price type and target of `alarm` for its field. Waits for the symbol's quote with the message loop running, until `givenUp` says so
// or ten seconds have passed.
AlarmCheck CheckAlarm(const std::string& symbol, const std::string& target, CAlarm& alarm, const std::function<bool()>& givenUp = {});

std::optional<AlarmCheck::Complaint> CheckTarget(const std::string& target, CAlarm& alarm); // in the price type that it has
