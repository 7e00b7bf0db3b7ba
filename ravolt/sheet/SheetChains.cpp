#include "ravolt/sheet/SheetChains.h"

#include "ECommon/OptionSymbolSetRequest.h"
#include "client/include/ArkwellClient.h"
#include "client/include/SplitShares.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

static std::string NameOf(const QuoteRecord& row) { return GetSymbolWithoutPrefix(row.GetOpenedExpr()); }

// With its side, and as the name writes it: a letter or a number. Empty for a future.
static std::string StrikeOf(const std::string& name) {
    const auto symbol = ParseSymbol(name);
    if (!symbol) return "";
    if (const OptionParts* option = symbol->GetOptionParts()) return Format("%d %d %g", option->side, option->strikeLetter, option->strike);
    const auto* parts = symbol->kind == kSymbolFutureOption ? std::get_if<FuturesParts>(&symbol->parts) : nullptr;
    return parts ? Format("%d %g", parts->side, parts->strike) : "";
}

// A choice of strikes goes on around the same price. True after a split.
static bool FollowSplit(SheetChain& chain, ETime today) {
    const ETime before = std::exchange(chain.countedOn, today);
    if (before == ETime() || before == today) return false;
    COptionSymbolSetRequest request;
    request.FromText(chain.request);
    const double shares = SharesForOne(request.m_root, before, today);
    if (shares == 1) return false;
    for (std::string* strike : {&request.m_strikeMin, &request.m_strikeMax})
        if (!strike->empty()) *strike = Format("%g", ParseDouble(*strike) / shares);
    chain.request = request.ToText();
    return true;
}

void SheetChains::Add(const std::string& request, std::span<const SheetRows::Row> rows) {
    const ETime today = pArkwellClient->GetServerETime().GetDate();
    if (m_chains.empty()) m_day = today;
    if (m_next == m_chains.size()) ++m_next; // it has just been listed
    SheetChain& chain = m_chains.emplace_back(request);
    chain.countedOn = today;
    for (const SheetRows::Row& row : rows) chain.symbols.push_back(NameOf(*row));
}

void SheetChains::Replace(std::vector<SheetChain> chains) {
    m_answer.Close();
    m_waits = false;
    m_chains = std::move(chains);
    m_next = m_chains.size();
    m_look = 0;
    m_day = {};
}

bool SheetChains::Holds(const QuoteRecord& row) const {
    return std::ranges::any_of(m_chains, [name = NameOf(row)](const SheetChain& chain) { return std::ranges::count(chain.symbols, name); });
}

void SheetChains::FollowDay(const SheetRows& rows) {
    if (m_chains.empty() || m_waits || rows.IsReleased() || !Frame().IsReady()) return;
    constexpr int kLookSeconds = 300;
    if (const int64_t look = Now() / kLookSeconds; std::exchange(m_look, look) != look) {
        const ETime today = pArkwellClient->GetServerETime().GetDate();
        bool outdated = std::exchange(m_day, today) != today;
        for (int line = 0; line < rows.Count() && !outdated; ++line)
            if (const QuoteRecord* row = rows.QuoteAt(line)) outdated = row->HasExpired() && !row->HasEntries() && Holds(*row);
        if (outdated) m_next = 0;
    }
    if (m_next >= m_chains.size()) return;
    m_waits = true;
    m_hasSplit = FollowSplit(m_chains[m_next], pArkwellClient->GetServerETime().GetDate());
    m_answer.Request(m_chains[m_next].request);
}

bool SheetChains::Renew(SheetRows& rows) {
    std::vector<std::string> listed = m_answer.TakeTexts(), names;
    std::erase_if(listed, [](const std::string& text) { return text.starts_with(';'); });
    std::ranges::transform(listed, std::back_inserter(names), GetSymbolWithoutPrefix);
    m_waits = false;
    SheetChain& chain = m_chains[m_next++];
    if (listed.empty()) m_day = {}; // the service is away, and is asked again at the next look
    if (listed.empty() || names == chain.symbols) return false;

    const std::unordered_set<std::string> before(chain.symbols.begin(), chain.symbols.end()), now(names.begin(), names.end());
    std::unordered_set<std::string> standing;
    std::vector<size_t> lines;
    for (int line = 0; line < rows.Count(); ++line)
        if (const QuoteRecord* row = rows.QuoteAt(line); row && before.contains(NameOf(*row))) {
            standing.insert(NameOf(*row));
            lines.push_back(size_t(line));
        }
    if (standing.size() <= before.size() / 2) {
        m_chains.erase(m_chains.begin() + ptrdiff_t(--m_next));
        return false;
    }
    std::unordered_set<std::string> deletedStrikes; // in all months
    for (const std::string& name : before) deletedStrikes.insert(StrikeOf(name));
    for (const std::string& name : standing) deletedStrikes.erase(StrikeOf(name));
    deletedStrikes.erase("");
    chain.symbols = names;

    std::vector<SheetRows::Row> old = rows.TakeAll(), all;
    std::vector<bool> leaves(old.size());
    std::unordered_map<std::string, size_t> staying;
    for (const size_t line : lines) {
        const bool stays = now.contains(NameOf(*old[line])) && !old[line]->HasExpired(); // else its name means another contract
        if (stays) staying.emplace(NameOf(*old[line]), line);
        leaves[line] = !stays && !old[line]->HasEntries();
    }
    std::vector<std::vector<SheetRows::Row>> added(old.size() + 1); // in front of each old one, and at the end
    size_t place = lines.front();
    for (size_t i = 0; i < listed.size(); ++i) {
        if (const auto found = staying.find(names[i]); found != staying.end())
            place = found->second + 1;
        else if (m_hasSplit || (before.contains(names[i]) ? standing.contains(names[i]) : !deletedStrikes.contains(StrikeOf(names[i]))))
            added[place].push_back(rows.Make(listed[i]));
    }
    for (size_t line = 0; line < added.size(); ++line) {
        std::ranges::move(added[line], std::back_inserter(all));
        if (line < old.size() && !leaves[line]) all.push_back(std::move(old[line]));
    }
    rows.Assign(std::move(all));
    return true;
}
