// The arguments of one call of an indicator, behind its inner expression: "Close", 20 and 0 of "MA(XYZ,Close,20,0)".
#pragma once
#include <cstddef>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CTokenizer;

constexpr double kLongestLength = 1'000'000; // also of offsets, in either direction

// How one argument is read. The functions below make the usual ones.
struct ArgumentRule {
    enum Kind { Text, Whole, Real, Flag };
    enum Presence { Required, Optional, Extra }; // one that is missing counts as 0; an extra 0 is also left out when the call is written

    const char* name;
    Kind kind;
    double least = -std::numeric_limits<double>::max(), most = std::numeric_limits<double>::max(); // beyond them the call is refused
    Presence presence = Required;
    double floor = -std::numeric_limits<double>::max(); // a smaller value is raised to it
};

constexpr ArgumentRule FieldName(const char* name = "field") { return {name, ArgumentRule::Text}; }
constexpr ArgumentRule Length(const char* name = "length", double least = 1) { return {name, ArgumentRule::Whole, least, kLongestLength}; }
constexpr ArgumentRule RaisedLength(const char* name, double floor, ArgumentRule::Presence presence = ArgumentRule::Required) {
    return {.name = name, .kind = ArgumentRule::Whole, .most = kLongestLength, .presence = presence, .floor = floor};
}
// The frame moves all outputs by the argument of this name.
constexpr ArgumentRule Offset(ArgumentRule::Presence presence = ArgumentRule::Optional) {
    return {"offset", ArgumentRule::Whole, -kLongestLength, kLongestLength, presence};
}
constexpr ArgumentRule Optional(const char* name, ArgumentRule::Kind kind) {
    return {.name = name, .kind = kind, .presence = ArgumentRule::Optional};
}

class Arguments {
public:
    // Answers which one is wrong, as "length is missing."; nothing when none is.
    [[nodiscard]] std::string Read(std::span<const ArgumentRule> rules, CTokenizer& tokens);
    // What was read all the same: one too many is ignored, and only the beginning of a number counts. Nothing when all is in order.
    const std::string& Doubt() const { return m_doubt; }

    // An argument that the indicator doesn't have is 0, or an empty text.
    ptrdiff_t Whole(std::string_view name) const { return ptrdiff_t(Real(name)); }
    double Real(std::string_view name) const;
    bool Flag(std::string_view name) const { return Real(name) != 0; }
    std::string Text(std::string_view name) const;
    void Set(std::string_view name, double number); // one that the call doesn't have is not written with it

    std::string Written() const;                                                // ",Close,20,0"
    std::string Fill(std::string_view pattern, const std::string& input) const; // "MA ({input}) Len:{length}"

private:
    struct Value {
        std::string_view name;
        std::string text;
        double number = 0;
        bool written = true;
    };
    const Value* Find(std::string_view name) const;

    std::vector<Value> m_values;
    std::string m_doubt;
};
