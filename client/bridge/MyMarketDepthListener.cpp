#include "client/bridge/MyMarketDepthListener.h"

#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"
#include "client/transport/EServer.h"
#include "client/transport/Messages.h"
#include "client/transport/TradeCompression.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

constexpr uint32_t kPauseMs = 250;
constexpr uint16_t kBidFlags = kTradeBid | kTradeBest | kTradeNoTrace, kAskFlags = kTradeAsk | kTradeBest | kTradeNoTrace;

// A row's number has its maker in the low half, for the name, and tells the maker's rows apart in the other one. That comes from the row's
// key, so that all windows of the symbol know the row by the same number, whenever they were opened.
constexpr unsigned kMakerBits = 16;

// Where other books have a quote's condition, these have the code of its price.
char IndicatorOf(const IMarketDepthData& row) {
    for (const char* book : {"NL2", "CBT", "CME"})
        if (std::string_view(row.GetKey()).starts_with(book)) return 0;
    return row.GetCondition() == ' ' ? 0 : row.GetCondition();
}

void ServeDepth(EServer&, std::span<const uint8_t> packet) {
    DepthRequest request;
    if (!request.Read(packet) || !request.pOperator) return;
    if (!request.key) request.key = TheRefData().serverKeys.AddZentrikAtom(request.symbol.c_str(), 0);
    const char* internal = TheRefData().serverKeys.GetSymbol(request.key);
    if (!internal || !internal[0] || !E_ASSERT(internal[1])) return;
    MyMarketDepthListener& listener = MarketDepthListeners().FindOrMake(Format("%s__%08X", internal + 1, request.pOperator), [&] {
        return std::make_unique<MyMarketDepthListener>(internal + 1, request.key, request.pOperator,
                                                       "Created in EServer at " + ETime::GetNowText());
    });
    listener.Refresh(); // who asks again has lost what it had
}
const RequestHandler s_depth(KWOMSG_LEVELII_INFO_ZENTRIK, ServeDepth);

} // namespace

MyMarketDepthListener::MyMarketDepthListener(const std::string& symbol, ServerKey key, OpId op, const std::string& description)
    : MyListener(symbol, key, op, description) {}

void MyMarketDepthListener::Subscribe() {
    if (!m_book) AskForBook();
}

void MyMarketDepthListener::AskForBook() {
    Quillmod* manager = Globals().m_pQuillmod;
    m_waitsForDataManager = !manager;
    if (!manager || Globals().m_bClientClosing) return;
    Touch();
    m_book = manager->SubscribeMarketDepth(m_symbol.c_str(), this, Quillmod::kLevel2);
    if (!m_book) SendBook(); // the empty one: nobody waits any longer
}

void MyMarketDepthListener::Unsubscribe() {
    StopTimer();
    m_sent.clear();
    m_numbers.clear();
    m_everything = true;
    IMarketDepth* book = std::exchange(m_book, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && book) manager->UnsubscribeMarketDepth(book, this);
}

// A book that the market has sent comes at once, also to who follows it already. What is held before that is no answer.
void MyMarketDepthListener::Refresh() {
    m_everything = true;
    AskForBook();
}

void MyMarketDepthListener::OnTimer(uint32_t) {
    if (m_waitsForDataManager) Subscribe();
}

void MyMarketDepthListener::StopTimer() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
}

void MyMarketDepthListener::OnMarketDepthUpdate(IMarketDepth* book) {
    m_book = book; // it may tell so inside its subscription
    Touch();
    if (m_timer) return;
    const uint32_t passed = m_lastActivity - m_lastSent;
    if (!m_lastSent || passed >= kPauseMs) return Send();
    m_timer = SetThreadTimer(kPauseMs - passed, [this] { Send(); });
}

void MyMarketDepthListener::Send() {
    StopTimer();
    MyQuoteListener& quote = QuoteListeners().GetAdapter(m_serverKey);
    quote.Touch(); // an idle one gives its quote back, and with it how the prices are written
    quote.Subscribe();
    const std::optional<uint8_t> priceType = quote.GetPriceType();
    if (!priceType) { // soon
        m_timer = SetThreadTimer(kPauseMs, [this] { Send(); });
        return;
    }
    m_lastSent = std::max(uint32_t(ClockMs()), 1u);
    const Rows before = std::exchange(m_sent, ReadBook(*priceType));
    std::vector<ETrade> changes;
    for (const auto& [number, row] : m_sent)
        if (const auto old = before.find(number); old == before.end() || old->second != row) changes.push_back(row);
    for (const auto& [number, row] : before)
        if (!m_sent.contains(number)) {
            changes.push_back(row);
            changes.back().dwSize = 0;
        }
    if (std::exchange(m_everything, false) || changes.size() * 2 > std::max(m_sent.size(), before.size())) return SendBook();
    for (const ETrade& row : changes) SendRow(row);
}

MyMarketDepthListener::Rows MyMarketDepthListener::ReadBook(uint8_t priceType) {
    Rows rows;
    const IAutoLock lock(m_book);
    for (int i = 0; i < m_book->GetBidCount(); ++i) AddRow(*m_book->GetBid(i), true, priceType, rows);
    for (int i = 0; i < m_book->GetAskCount(); ++i) AddRow(*m_book->GetAsk(i), false, priceType, rows);
    std::erase_if(m_numbers, [&](const auto& number) { return !rows.contains(number.second); });
    return rows;
}

void MyMarketDepthListener::AddRow(const IMarketDepthData& row, bool bid, uint8_t priceType, Rows& rows) {
    if (row.IsExcluded() || !std::isnormal(row.GetPrice()) || row.GetSize() <= 0) return;
    constexpr size_t kNameLength = 4;
    const std::string key = (bid ? "B" : "A") + std::string(row.GetKey());
    uint32_t& number = m_numbers[key];
    if (!number) {
        const std::string_view shown = row.GetMarketMaker();
        const std::string name(shown.substr(0, std::min(kNameLength, shown.find(' ')))); // of "1 - 5" the level is left
        number = TheSession().GetMarketMakerId(name.c_str()) | uint32_t(std::hash<std::string>()(key)) << kMakerBits;
        while (m_sent.contains(number) || rows.contains(number)) number += 1u << kMakerBits;
    }
    ETrade record;
    bool odd = false;
    const ETime time = UtcToMarket(row.GetTime(), &odd);
    record.SetETime(time, odd);
    record.yPriceType = priceType;
    record.wFlags = bid ? kBidFlags : kAskFlags;
    record.dwIndcs_Container = uint8_t(IndicatorOf(row));
    record.dwCoExg = number;
    record.lPrice = DoubleToPrice(row.GetPrice(), priceType);
    record.dwSize = uint32_t(row.GetSize());
    rows[number] = record;
}

// The first part clears the operator's book. It brings all rows too, so that no window shows an empty book in between.
void MyMarketDepthListener::SendBook() const {
    constexpr uint8_t kFirstPart = 0, kLastPart = 0xFF;
    std::vector<ETrade> rows;
    for (const auto& [number, row] : m_sent) rows.push_back(row);
    std::sort(rows.begin(), rows.end(), [](const ETrade& a, const ETrade& b) {
        return std::tie(a.lPrice, a.dwTime, a.ySeconds, a.dwCoExg, a.wFlags)
               < std::tie(b.lPrice, b.dwTime, b.ySeconds, b.dwCoExg, b.wFlags);
    });
    const std::vector<uint8_t> records = rows.empty() ? std::vector<uint8_t>() : EncodeTrades(rows);
    DepthAnswer answer;
    answer.pOperator = m_operator;
    answer.key = m_serverKey;
    answer.part = kFirstPart;
    answer.trades = records;
    TheSession().ReceiveLocal(answer);
    answer.part = kLastPart;
    answer.trades = {};
    TheSession().ReceiveLocal(answer);
}

void MyMarketDepthListener::SendRow(const ETrade& row) const {
    DepthUpdate update;
    update.pOperator = m_operator;
    update.row = row;
    TheSession().ReceiveLocal(update);
}

MyListenerMap<MyMarketDepthListener>& MarketDepthListeners() {
    static MyListenerMap<MyMarketDepthListener> listeners("MARKET DEPTH", true);
    return listeners;
}
