// How a window follows the symbols and intervals of others, and the taking apart and merging of expressions that comes with it. Charts and
// tabular windows share it.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

enum SymbolLink { kLinkNever = 0, kLinkWhenActive = 1, kLinkAlways = 2, kLinkCalls = 4, kLinkPuts = 5 };

constexpr char kKeepsSymbol[] = "This window keeps its symbol. The button Sym in its caption says when it takes another.";

struct ExprLink {
    int16_t m_nSymbolLink = kLinkWhenActive, m_nIntervalLink = kLinkWhenActive; // interval: 0 and 3 never

    struct Wanted {
        bool symbol, interval;
    };
    Wanted Wants(bool forced, bool linkOnly, bool active) const;
    bool FollowsAny() const { return m_nSymbolLink || m_nIntervalLink; }
    bool FollowsOptions() const { return m_nSymbolLink == kLinkCalls || m_nSymbolLink == kLinkPuts; } // those chosen in a montage
};

// What a window asks for that takes these parts of `text`, which may be a symbol alone, as ",5" an interval, or as ",:255" and ",:" only
// the sessions of whatever interval the window has. False when that is `current`.
bool TakeExprParts(ExprLink::Wanted wanted, std::string& out, const std::string& text, const std::string& current);
// The symbol of `text` with the interval of `current`, or the other way round; a text without an interval changes none. False when the
// result is `current` itself.
bool MergeExprParts(bool takeSymbol, std::string& out, const std::string& text, const std::string& current);
bool BuildPairExpression(std::string& out, const std::string& request, int mode); // 1 first, 2 second, 3 ratio, 4 spread
size_t FindTopLevelComma(const std::string& text);                                // outside round brackets; npos when there is none
std::string SymbolPart(const std::string& expression);                            // up to that comma
std::string IntervalWithSessions(const std::string& expression);                  // behind it, without parameters
std::string IntervalPart(const std::string& expression);                          // and without sessions
bool IsTickExpression(const std::string& expression);                             // of the interval 0; 05 are five minutes
std::string WithTickNumber(const std::string& expression);                        // "XYZ,T", as captions write it, becomes "XYZ,0"

constexpr std::string_view kAllSessions = ":255"; // behind an interval: trades before and after the main session too
bool HasAllSessionTicks();                        // it is kept behind that of ticks
bool AllowsAllSessions(const std::string& interval);
