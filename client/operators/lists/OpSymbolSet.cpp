#include "client/operators/lists/OpSymbolSet.h"

#include "client/operators/OperatorMgr.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/Symbology.h"
#include "client/transport/Messages.h"
#include "client/web/WebData.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

#include <cstring>

static OperatorMakerFor<OpSymbolSet> s_lists(OP_SYMBOLSET);
static constexpr uint32_t kKeepMs = 30000;

static const char* Argument(const OpRequest& request) { return std::strchr(request.GetSymbol(), ',') + 1; }

OpSymbolSet::~OpSymbolSet() { TheWebData().sectors.removeListener(*this); }

// The first word names the kind, and its first letters suffice.
bool OpSymbolSet::Parse(const OpRequest& request) {
    constexpr struct {
        std::string_view word;
        uint8_t kind;
    } kKinds[] = {{"StockOptions", kStockOptions},
                  {"FutureOptions", kFutureOptions},
                  {"Futures", kFutures},
                  {"IndustryGroups", kIndustryGroups},
                  {"Optionables", kOptionables}};
    m_request = request;
    const std::string_view text = request.GetSymbol();
    const size_t comma = text.find(',');
    if (comma == text.npos) return false;
    for (const auto& row : kKinds)
        if (comma <= row.word.size() && CompareNoCase(text.substr(0, comma), row.word.substr(0, comma)) == 0) {
            m_kind = row.kind;
            return true;
        }
    return false;
}

bool OpSymbolSet::Create() {
    if (m_kind == kIndustryGroups) return CreateIndustryGroup(Argument(m_request));
    Request();
    return true;
}

void OpSymbolSet::Request() {
    m_pending = true;
    m_session.RqSymbolSet(m_kind, Argument(m_request), *this);
}

// "Sectors" and "Industries,<sector>" are complete at once; any other text names an industry, whose symbols are asked for.
bool OpSymbolSet::CreateIndustryGroup(const std::string& argument) {
    constexpr std::string_view kIndustries = "Industries";
    SectorIndustryListRequester& lists = TheWebData().sectors;
    const SectorMap& sectors = lists.getSectorsAndIndustries();
    if (CompareNoCase(argument, "Sectors") == 0) {
        for (const auto& [order, sector] : sectors) m_records.push_back({sector.code, sector.description});
        m_complete = true;
        return true;
    }
    if (CompareNoCase(argument.substr(0, kIndustries.size()), kIndustries) == 0) {
        const size_t comma = argument.find(',');
        const std::string name = comma == argument.npos ? "" : argument.substr(comma + 1);
        const auto found = std::ranges::find_if(sectors, [&](const auto& entry) { return entry.second.description == name; });
        if (found != sectors.end())
            for (const SectorIndustryItem& industry : found->second.industries) m_records.push_back({industry.code, industry.description});
        m_complete = true;
        return true;
    }
    for (const auto& [order, sector] : sectors)
        for (const SectorIndustryItem& industry : sector.industries) {
            if (industry.description != argument) continue;
            m_pending = true;
            lists.requestIndustrySymbols(industry, *this);
            return true;
        }
    return false;
}

void OpSymbolSet::onSymbols(const std::vector<std::string>& symbols) {
    for (const std::string& symbol : symbols) m_records.push_back({symbol, ""});
    Notify(1, 0, int32_t(m_records.size()) - 1);
}

void OpSymbolSet::Complete() {
    m_pending = false;
    m_complete = true;
    Notify(3, 0, 0);
}

// A list is empty, too, when the service could not be asked; whoever comes next must have it asked again.
bool OpSymbolSet::IsWorthKeeping() const { return !m_complete || !m_records.empty(); }

void OpSymbolSet::OnFirstFlag(bool) {
    if (!std::exchange(m_unanswered, false)) return;
    m_repeated.emplace();
    for (const Record& record : m_records) m_repeated->insert(record.symbol);
    Request();
}

void OpSymbolSet::OnSecondFlag(uint8_t lostServices) {
    if (IsServiceLost(lostServices)) m_unanswered = m_pending && m_kind != kIndustryGroups;
    if (m_deleteTimer.IsActive()) m_manager.DeleteOperator(this);
}

int OpSymbolSet::Compare(const Operator& other) const {
    if (!IsWorthKeeping() || !static_cast<const OpSymbolSet&>(other).IsWorthKeeping()) return 1;
    return std::strcmp(m_request.GetSymbol(), other.GetRequest().GetSymbol());
}

std::string OpSymbolSet::GetTitle() const { return std::string(m_request.GetSymbol()) + (m_complete ? "" : " (Looking up..)"); }

// Sets

bool OpSymbolSet::Attach(SymbolSet* set) {
    OnUserAttached(m_sets.Add(set));
    return true;
}
void OpSymbolSet::Detach(SymbolSet* set) {
    if (m_sets.Remove(set) == 0) m_deleteTimer.Start(IsWorthKeeping() ? kKeepMs : 1);
}
void OpSymbolSet::Notify(int code, int32_t a, int32_t b) {
    m_sets.ForEach(*this, [&](SymbolSet& set) { set.Notify(code, a, b); });
}
void OpSymbolSet::Start() {
    if (!m_complete) return; // the set will hear it
    const DispatchGuard guard(*this);
    Notify(1, 0, int32_t(m_records.size()) - 1);
    Notify(3, 0, 0);
}

// Data

bool OpSymbolSet::OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) {
    if (type != KWOMSG_SYMBOL_LIST && type != KWOMSG_SYMBOL_LIST_ZENTRIK) return false;
    SymbolListAnswer answer;
    if (!answer.Read({static_cast<const uint8_t*>(data), length}) || answer.setType != m_kind) return false;
    if (m_complete) return true; // it was asked for twice
    if (answer.closing) {
        E_LOG("Request (%d) Complete", m_kind);
        Complete();
        return true;
    }
    const auto first = int32_t(m_records.size());
    for (std::string& symbol : answer.symbols) {
        if (type == KWOMSG_SYMBOL_LIST) symbol = Symbology::InternalSymbolToUserSymbol(symbol.c_str());
        if (!symbol.empty() && !(m_repeated && m_repeated->contains(symbol))) m_records.push_back({std::move(symbol), ""});
    }
    E_LOG("Request (%d) %d items, total %d", m_kind, answer.symbols.size(), m_records.size());
    if (const auto last = int32_t(m_records.size()) - 1; last >= first) Notify(1, first, last);
    return true;
}

const char* OpSymbolSet::GetString(int32_t record, int16_t field) {
    if (record < 0 || size_t(record) >= m_records.size()) return nullptr;
    Record& entry = m_records[size_t(record)];
    if (field == 0) return entry.symbol.c_str();
    if (field != 1) return nullptr;
    if (entry.text.empty()) {
        const bool isSymbol = entry.symbol[0] != ';';
        const SymbolHandle symbol = isSymbol ? m_session.GetEASymbol(entry.symbol.c_str(), nullptr, this) : 0;
        if (!symbol || !m_session.GetSymbolTitle(symbol, entry.text)) entry.text = entry.symbol;
    }
    return entry.text.c_str();
}

bool OpSymbolSet::OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t) {
    const auto found = std::ranges::find(m_records, std::string_view(lookup), &Record::text);
    if (found == m_records.end() || !m_session.GetSymbolTitle(symbol, found->text)) return true;
    const auto record = int32_t(found - m_records.begin());
    Notify(2, record, record);
    return true;
}
