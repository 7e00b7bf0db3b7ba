#include "ravolt/base/PageAddress.h"

#include "client/include/ArkwellClient.h"
#include "outside/marketline/Dialer.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/LinkList.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>
#include <functional>
#include <set>

namespace {

constexpr std::string_view kValueMark = "%s", kSchemeEnd = "://";

std::set<std::string> s_marketServers;
std::set<std::string, std::greater<>> s_sentPasswords; // one that begins like another comes before it, so that no rest stays in sight

// "scheme://user@server/rest"
struct AddressParts {
    explicit AddressParts(const std::string& address) {
        const size_t schemeEnd = address.find(kSchemeEnd);
        if (schemeEnd == address.npos) return;
        const size_t begin = schemeEnd + kSchemeEnd.size(), end = std::min(address.find_first_of("/?#", begin), address.size());
        const std::string authority = address.substr(begin, end - begin);
        if (authority.find('\\') != authority.npos) return; // readers disagree on which server that names
        scheme = Lower(address.substr(0, schemeEnd));
        serverStart = begin + (authority.rfind('@') + 1);
        server = Lower(address.substr(serverStart, end - serverStart));
    }
    std::string scheme, server; // with its port; empty when the text is no address
    size_t serverStart = 0;
};

std::string WithMarketServer(std::string address) {
    const std::string market = Format("%s:%d", marketline::kThisComputer, marketline::PortOfRunning("market", "line"));
    s_marketServers.insert(market);
    const AddressParts parts(address);
    return address.replace(parts.serverStart, parts.server.size(), market);
}

std::vector<std::string> ListedAddresses() {
    std::vector<std::string> addresses = NamedUrlValues();
    for (const char* name : {kBrowserLinks, kMessageBoardLinks, kHelpLinks}) {
        LinkList list({name});
        for (const Link& link : list.Links()) addresses.push_back(link.url);
    }
    if (std::string broker; GetDeliveredBrokerPageUrl(broker)) addresses.push_back(broker);
    return addresses;
}

bool MayHavePassword(const std::string& address) {
    const AddressParts parts(address);
    const bool isLocal = parts.server == kDataServerPattern || Split(parts.server, ':')[0] == marketline::kThisComputer;
    if (parts.server.empty() || (parts.scheme != "https" && !isLocal)) return false;
    return std::ranges::any_of(ListedAddresses(), [&](const std::string& listed) { return AddressParts(listed).server == parts.server; });
}

std::string PasswordToSend(const char* password) {
    if (!password || !*password) return "";
    s_sentPasswords.insert({password, UrlEncode(password)});
    return UrlEncode(password);
}

std::string ValueOf(PageValue kind, const std::string& symbol, bool keepPrefix) {
    switch (kind) {
    case PageValue::BareSymbol: return UrlEncode(keepPrefix ? symbol : IndexPrefixToDollar(symbol));
    case PageValue::ServiceSymbol: return UrlEncode(IndexPrefixToDollar(symbol));
    case PageValue::Exchange: return UrlEncode(GetSymbolPrefix(symbol));
    case PageValue::Symbol: return UrlEncode(symbol);
    case PageValue::User: return pArkwellClient ? UrlEncode(pArkwellClient->GetUserName_Arkwell()) : "";
    case PageValue::Password: return PageAddress::kPasswordMark;
    default: return "";
    }
}

} // namespace

std::string AimAtMarket(const std::string& address) {
    return AddressParts(address).server == kDataServerPattern ? WithMarketServer(address) : address;
}

bool PageAddress::Has(PageValue kind) const {
    size_t mark = text.find(kValueMark);
    for (int place = 0; place < kValues && mark != text.npos; ++place, mark = text.find(kValueMark, mark + kValueMark.size()))
        if (KindOf(place) == kind) return true;
    return false;
}

bool PageAddress::NeedsSymbol() const {
    return Has(PageValue::BareSymbol) || Has(PageValue::Exchange) || Has(PageValue::Symbol) || Has(PageValue::ServiceSymbol);
}

std::string PageAddress::For(const std::string& symbol, bool keepPrefix) const {
    std::vector<std::string> values;
    for (int place = 0; place < kValues; ++place) values.push_back(ValueOf(KindOf(place), symbol, keepPrefix));
    return FillTemplate(text, values);
}

std::optional<std::string> PageAddress::Match(const std::string& reached) const {
    std::string pattern = IsMarketAddress(reached) ? AimAtMarket(text) : text, address = reached;
    if (const AddressParts parts(pattern); parts.serverStart > 0 && pattern[parts.serverStart - 1] == '@') {
        pattern.erase(0, parts.serverStart);
        address.erase(0, AddressParts(address).serverStart);
    }
    const size_t mark = pattern.find(kValueMark);
    if (mark == pattern.npos || CompareNoCase(pattern.substr(0, mark), address.substr(0, mark)) != 0) return {};
    const std::string ends = "&#/?" + pattern.substr(mark + kValueMark.size(), 1);
    return UrlDecode(address.substr(mark, address.find_first_of(ends, mark) - mark));
}

std::string RequestAddress(const std::string& address, const std::optional<std::string>& logonUser) {
    constexpr std::string_view kMark = PageAddress::kPasswordMark;
    const bool trusted = (logonUser || address.find(kMark) != address.npos) && pArkwellClient && MayHavePassword(address);
    std::string request = AimAtMarket(address);
    for (size_t at = 0; (at = request.find(kMark, at)) != request.npos;) {
        const std::string password = trusted ? PasswordToSend(pArkwellClient->GetUserPswd_Arkwell(true)) : "";
        request.replace(at, kMark.size(), password);
        at += password.size();
    }
    if (!logonUser || !trusted) return request;
    const auto* password = reinterpret_cast<const char*>(pArkwellClient->GetParam(Param::DerivedPassword));
    return Format("%s&username=%s&password=%s", request, UrlEncode(*logonUser), PasswordToSend(password));
}

std::string WithoutPasswords(std::string text) {
    for (const std::string& password : s_sentPasswords)
        for (size_t at; (at = text.find(password)) != text.npos;) text.erase(at, password.size());
    return text;
}

bool IsMarketAddress(const std::string& request) { return s_marketServers.contains(AddressParts(request).server); }

std::string FollowMarket(const std::string& request) { return IsMarketAddress(request) ? WithMarketServer(request) : request; }
