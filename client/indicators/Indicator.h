// The description of an indicator: all that IndicatorOperator needs to serve its requests. It stands beside its formula as
//     const IndicatorEntry s_rsi({.type = OP_RSI, ...});
// The keyword is that of the type in kOperatorTypes.
#pragma once
#include "client/indicators/Pass.h"
#include "client/operators/OperatorTypes.h"

#include <functional>

// A field of the input that the formula reads. When the input has none that fits, the request is refused.
struct InputField {
    const char* name; // "{field}": the one that this argument names
    const char* fallback = nullptr;
    bool orFirst = false; // another study may stand for the bars: its first field for whatever field of bars it doesn't have
};
constexpr InputField kNamedField{"{field}"}, kNamedOrFirstField{.name = "{field}", .orFirst = true};
constexpr InputField kHighOrClose{"High", "Close"}, kLowOrClose{"Low", "Close"}, kLastOrClose{"Last", "Close"};

// A pattern for Arguments::Fill, which may depend on the arguments.
struct Title {
    Title(const char* pattern) : choose([pattern](const Arguments&) { return pattern; }) {} // null: there is no title
    Title(const char* flag, const char* whenSet, const char* otherwise)
        : choose([=](const Arguments& arguments) { return arguments.Flag(flag) ? whenSet : otherwise; }) {}
    Title(const char* number, std::vector<const char*> patterns); // the first one also for numbers without a pattern

    std::function<const char*(const Arguments&)> choose;
};

// Hosts find it by its name. Its title is that of its column in a file; null for what only leads to the other outputs.
struct Output {
    Output(const char* name) : Output(name, name) {}
    Output(const char* name, Title title) : name(name), title(std::move(title)) {}

    const char* name;
    Title title;
};

struct Indicator {
    static constexpr int kOfSource = -1;
    static constexpr uint8_t kMillionths = 44;

    OperatorType type;
    const char* meaning = ""; // how it is computed, and where it leaves the textbook; help and the table of scripts show it
    const char* className = "";
    const char* spelling = nullptr; // of the keyword in the calls that it writes, if not in capitals
    bool innerHasCommas = false;    // all between the brackets is the inner expression
    std::vector<ArgumentRule> arguments;
    const char* (*check)(Arguments&) = nullptr; // what the rules can't say; an answer refuses the call and tells why

    std::vector<InputField> inputs;
    const char* alsoNeeds = nullptr; // a field that the input must have though it is not read
    std::vector<Output> outputs;
    size_t hiddenOutputs = 0;             // what the formula carries from record to record
    const char* standsForClose = nullptr; // the output that others get when they ask for "Close"
    int priceType = kOfSource;
    const char* sourceField = nullptr; // whose price type counts, if not that of the first input

    Title title;

    Index (*lookback)(const Arguments&) = [](const Arguments& given) { return given.Whole("length"); }; // records, without the offset
    Index (*lookahead)(const Pass&) = [](const Pass&) { return Index(0); }; // how many later records a value is made of
    // For a history that no number of records can name: the first index that is needed for a value at `first`. It is asked again
    // whenever the input has brought what was asked of it.
    Index (*firstNeeded)(const Pass&, Index first) = nullptr;
    void (*formula)(Pass&) = nullptr;
};

struct IndicatorEntry {
    // Indicators that hold more than columns bring the maker of a class derived from IndicatorOperator.
    explicit IndicatorEntry(Indicator indicator, OperatorMaker maker = nullptr);
};
const Indicator& FindIndicator(uint16_t type); // of a type that has an entry
