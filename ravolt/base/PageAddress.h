// The way from an address template to the request. Templates and finished addresses may be stored and shown: they name the market by a
// pattern and the password by a mark. Both become real only in RequestAddress.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

// What stands in for one "%s". The numbers are stored in workspaces.
enum class PageValue : uint32_t { None, BareSymbol, Exchange, Symbol, User, Password, ServiceSymbol };

struct PageAddress {
    static constexpr int kValues = 3, kBitsOfValue = 4;
    static constexpr char kPasswordMark[] = "{password}";

    std::string text;   // with up to three "%s"
    uint32_t kinds = 0; // a PageValue for each, lowest bits first

    PageValue KindOf(int place) const { return PageValue(kinds >> (kBitsOfValue * place) & ((1 << kBitsOfValue) - 1)); }
    bool Has(PageValue kind) const; // a fixed address has none, whatever `kinds` says
    bool NeedsSymbol() const;
    std::string For(const std::string& symbol, bool keepPrefix = false) const;
    // What an address that a page has led to holds in place of the first "%s". None when it isn't one of this template.
    std::optional<std::string> Match(const std::string& reached) const;
    bool operator==(const PageAddress&) const = default;
};

std::string AimAtMarket(const std::string& address); // for one that leaves the program, so without any password

// Passwords go only to a server that a list in the program folder names, and only over https or to this computer.
// With `logonUser`, that name and the logon's password are appended as the headline server expects them.
std::string RequestAddress(const std::string& address, const std::optional<std::string>& logonUser = {});
std::string WithoutPasswords(std::string text); // those that were put into requests

bool IsMarketAddress(const std::string& request);     // of the market as it runs or once ran
std::string FollowMarket(const std::string& request); // the same request to where the market runs now
