#include "platform/core/include/Text.h"
#include "quillmod/depth/MarketDepthMgr.h"
#include "quillmod/tests/QuoteFeedTest.h"

#include <cmath>
#include <random>
#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Bytes of a record at their fixed places.
class Bytes {
public:
    explicit Bytes(size_t size) : m_data(size, '\0') {}
    Bytes& Text(size_t at, std::string_view text) { return m_data.replace(at, text.size(), text), *this; }
    Bytes& Int(size_t at, int32_t value) { return Put32le(&m_data[at], uint32_t(value)), *this; }
    Bytes& Price(size_t at, double value) { return PutDoubleLe(&m_data[at], value), *this; }
    operator std::string() const { return m_data; }

private:
    std::string m_data;
};
std::string Message(int head, std::initializer_list<std::string> records, bool update = true) {
    std::string data = Bytes(size_t(head)).Int(4, update);
    for (const std::string& record : records) data += record;
    return data;
}
std::string TotalView(char side, const char* maker, double price, int size, char action = 'A', int time = 1) {
    return Bytes(72)
        .Text(0, std::string(1, side))
        .Text(1, maker)
        .Price(40, price)
        .Int(48, size)
        .Int(60, time)
        .Text(64, std::string(1, action));
}

std::vector<std::string> Describe(const IMarketDepth& book) {
    std::vector<std::string> rows;
    const auto add = [&](char side, const IMarketDepthData& row) {
        rows.push_back(Format("%c %s %g %d", side, row.GetMarketMaker(), row.GetPrice(), row.GetSize()));
    };
    for (int i = 0; i < book.GetBidCount(); ++i) add('B', *book.GetBid(i));
    for (int i = 0; i < book.GetAskCount(); ++i) add('A', *book.GetAsk(i));
    return rows;
}

struct DepthListener : IMarketDepthListener {
    int calls = 0;
    std::function<void()> then;
    void OnMarketDepthUpdate(IMarketDepth*) override {
        ++calls;
        if (then) then();
    }
};

class Depth : public QuoteFeedTest {
protected:
    void SetUp() override {
        manager.SetIntSetting(kSettingFeedMask, kFeedQuotes | kFeedDepth);
        manager.Start("user", "secret", 1, 0);
        feed = manager.GetQuoteMgr();
        Connect();
        tolbrin.Connect(tolbrin::kDepth);
        PumpDepth();
        tolbrin.ForgetCalls();
    }
    void PumpDepth() { manager.GetMarketDepthMgr()->ReadMessages(0); }
    void Send(int kind, const std::string& symbol, const std::string& data, int code = 0) {
        tolbrin.Send(tolbrin::kDepth, kind, code, symbol, data);
        PumpDepth();
    }
    void PlayQuote(const std::string& symbol, const std::string& exchange) {
        Play(FakeRecords().Char(1, 'B').Text(13, symbol).Text(17, "B@@@@H").Text(35, exchange).Double(19, 10).End());
    }
    IMarketDepth* Open(const char* symbol, const std::string& exchange, Quillmod::DEPTHTYPE type = Quillmod::kLevel2) {
        IMarketDepth* book = manager.SubscribeMarketDepth(symbol, &listener, type);
        PlayQuote(symbol, exchange);
        return book;
    }
    std::vector<int> Opened() const {
        std::vector<int> books;
        for (const FakeTolbrin::Call& call : tolbrin.Calls("OpenBook")) books.push_back(call.mode);
        return books;
    }
    DepthListener listener, other;
};

} // namespace

TEST_F(Depth, TheExchangeDecidesWhichBookIsAskedFor) {
    const struct {
        const char *symbol, *exchange;
        Quillmod::DEPTHTYPE type;
        std::vector<int> books;
    } cases[] = {
        {"XYZ", "NASD", Quillmod::kLevel2, {int(tolbrin::Book::Nasdaq)}},
        {"IBM", "NYSE", Quillmod::kLevel2, {int(tolbrin::Book::TotalView)}},
        {"ES H2", "CME", Quillmod::kLevel2, {int(tolbrin::Book::Cme)}},
        {"RY-TC", "TC", Quillmod::kLevel2, {int(tolbrin::Book::Tsx)}},
        {"RY", "TC", Quillmod::kLevel2, {}},
        {"ABC", "NASD", Quillmod::kArca, {int(tolbrin::Book::Ecn)}},
        {"DEF", "NASD", Quillmod::kRegionals, {}},
    };
    for (const auto& row : cases) {
        tolbrin.ForgetCalls();
        IMarketDepth* book = Open(row.symbol, row.exchange, row.type);
        EXPECT_EQ(Opened(), row.books) << row.symbol;
        manager.UnsubscribeMarketDepth(book, &listener);
        EXPECT_EQ(tolbrin.Calls("CloseBook").size(), row.books.size()) << row.symbol;
    }
}

// Outside the session no update would open the book later.
TEST_F(Depth, AnOptionsBookIsAskedForAlsoWhenOthersFollowItsQuoteAlready) {
    constexpr char kOption[] = "WIDE DEC192.5C";
    QuoteListener chart{log};
    IQuote* quote = manager.SubscribeQuote(kOption, &chart, 1);
    Play(FakeRecords().Char(1, 'Z').Text(13, "VESKCOMMAND_OPT(L2S_WIDE DEC192.5C)").Text(131, kOption).End());
    Play(FakeRecords().Char(1, 'B').Text(13, kOption).Text(35, "CBOE").End());
    ASSERT_TRUE(quote->GetBool(IQuote::FIELD_FULL_SET));
    manager.SubscribeMarketDepth(kOption, &listener, Quillmod::kLevel2);
    EXPECT_TRUE(PumpFor(5000, [&] { return tolbrin.Calls("OpenBook").size() == 1; }));
}

TEST_F(Depth, RecordsBecomeRowsWithTheBestPriceLast) {
    IMarketDepth* book = Open("XYZ", "NYSE");
    Send(64, "XYZ",
         Message(8, {TotalView('B', "AAAA", 10.5, 3), TotalView('B', "BBBB", 10.4, 3), TotalView('A', "AAAA", 10.6, 1),
                     TotalView('A', "BBBB", 10.7, 1)}));
    EXPECT_THAT(Describe(*book), ElementsAre("B BBBB 10.4 3", "B AAAA 10.5 3", "A BBBB 10.7 1", "A AAAA 10.6 1"));
    EXPECT_EQ(listener.calls, 1);
    Send(64, "XYZ", Message(8, {TotalView('B', "AAAA", 10.5, 9, 'U'), TotalView('B', "BBBB", 10.4, 0, 'D')}));
    EXPECT_THAT(Describe(*book), ElementsAre("B AAAA 10.5 9", "A BBBB 10.7 1", "A AAAA 10.6 1"));
    EXPECT_EQ(book->GetBid(0)->GetSizeTick(), 1);

    // Nothing of this changes the book: unknown rows, other symbols and sources, half a record, half a head.
    listener.calls = 0;
    Send(64, "XYZ", Message(8, {TotalView('B', "CCCC", 1, 0, 'D')}));
    Send(64, "IBM", Message(8, {TotalView('B', "CCCC", 1, 1)}));
    Send(57, "XYZ", Message(8, {Bytes(40).Text(0, "B").Price(8, 5)}));
    Send(64, "XYZ", Message(8, {std::string(71, 'B')}));
    Send(64, "XYZ", "short");
    EXPECT_EQ(listener.calls, 0);
    EXPECT_EQ(book->GetBidCount(), 1);
    EXPECT_FALSE(book->GetBid(1));
}

TEST_F(Depth, EachKindOfRecordHasItsOwnRows) {
    const auto level2 = [](int flags, const char* maker, char present = 1) {
        return std::string(Bytes(64)
                               .Int(0, flags)
                               .Text(4, maker)
                               .Int(36, 1050)
                               .Int(40, 3)
                               .Int(44, 1060)
                               .Int(48, 4)
                               .Text(58, std::string(1, present))
                               .Text(59, "m"));
    };
    const struct {
        int kind;
        std::string data;
        std::vector<std::string> rows;
    } cases[] = {
        {36, Message(8, {level2(3, "ABCD"), level2(5, "EFGH")}), {"AB ABCD 10.5 3", "AB efgh 10.5 3 excluded", "AA ABCD 10.6 4"}},
        {55, Message(12, {level2(1, "ABCD", 0)}), {"DB ABCD 10.5 3"}},
        {56, Message(8, {Bytes(96).Text(0, "ARCA-XYZ").Price(32, 5).Int(40, 6).Text(48, "U").Int(52, 0x22)}), {"UA XYZ 5 6"}},
        {62, Message(8, {Bytes(48).Text(0, "LB").Price(8, 5).Int(16, 6).Text(28, "A")}), {"AB NYLQ* 5 6"}},
        {59, Message(8, {Bytes(32).Int(0, 0).Text(4, "B").Int(8, 7).Int(12, 6).Text(16, " ").Text(24, "A")}), {"AB 10 7 6"}},
        {61, Message(12, {Bytes(36).Int(0, 3).Text(4, "A").Int(8, 7).Int(12, 6).Int(16, 5).Text(20, " ").Text(28, "A")}), {"AA 3 - 5 7 6"}},
        {66, Message(8, {Bytes(80).Int(0, -1).Text(36, "B").Price(40, 5).Int(48, 6).Text(74, "A")}), {"AB 4294967295 5 6"}},
        {67,
         Message(8, {Bytes(72).Text(0, "ABCD").Text(32, "B").Price(40, 5).Int(48, 6).Text(61, "\2").Text(62, "A")}),
         {"AB ABCD (Bid Wanted) 5 6"}},
        {68, Message(8, {Bytes(56).Text(0, "A").Int(4, 12).Price(8, 5).Int(16, 6).Text(49, "A")}), {"AA 12 5 6"}},
        {71, Message(8, {Bytes(40).Price(0, 5).Text(8, "A").Int(12, 6).Text(28, "A")}), {"AA CDN 5 6"}},
        {87,
         Message(8, {Bytes(72).Int(0, 7).Text(4, "ID").Text(36, "A").Price(40, 5).Int(48, 6).Text(53, "T").Text(60, "A")}),
         {"AA  5 6"}},
    };
    for (const auto& row : cases) {
        DepthMessage message;
        ASSERT_TRUE(ReadDepthMessage(row.kind, {reinterpret_cast<const uint8_t*>(row.data.data()), row.data.size()}, message)) << row.kind;
        std::vector<std::string> rows;
        for (const CSuperMontageData& r : message.rows)
            rows.push_back(
                Format("%c%c %s %g %d%s", "DAUA"[r.action], "BA"[r.side], r.display, r.price, r.size, r.IsExcluded() ? " excluded" : ""));
        std::sort(rows.begin(), rows.end(), [](const auto& a, const auto& b) { return a[1] > b[1]; });
        EXPECT_EQ(rows, row.rows) << row.kind;
    }
}

TEST_F(Depth, OneBookServesAllUntilTheLastLeavesEvenInsideItsCall) {
    IMarketDepth* book = Open("XYZ", "NYSE");
    EXPECT_EQ(manager.SubscribeMarketDepth("XYZ", &other, Quillmod::kLevel2), book);
    EXPECT_NE(manager.SubscribeMarketDepth("XYZ", &other, Quillmod::kArca), book);
    other.then = [&] { manager.UnsubscribeMarketDepth(book, &other); };
    listener.then = [&] { manager.UnsubscribeMarketDepth(book, &listener); };
    Send(64, "XYZ", Message(8, {TotalView('B', "AAAA", 10, 1)}));
    EXPECT_EQ(listener.calls + other.calls, 2);
    EXPECT_EQ(tolbrin.Calls("CloseBook").size(), 1u);
    Send(64, "XYZ", Message(8, {TotalView('B', "AAAA", 10, 2)}));
    EXPECT_EQ(listener.calls + other.calls, 2);
}

TEST_F(Depth, TheFirstMessageAfterANewRequestReplacesTheRows) {
    IMarketDepth* book = Open("XYZ", "NYSE");
    Send(64, "XYZ", Message(8, {TotalView('B', "GONE", 10, 1), TotalView('A', "GONE", 11, 1)}));
    tolbrin.Connect(tolbrin::kDepth);
    PumpDepth();
    PlayQuote("XYZ", "NYSE");
    Send(64, "XYZ", Message(8, {TotalView('B', "AAAA", 9, 1)}, false));
    Send(64, "XYZ", Message(8, {TotalView('B', "BBBB", 8, 1)}, false));
    EXPECT_THAT(Describe(*book), ElementsAre("B BBBB 8 1", "B AAAA 9 1"));

    listener.calls = 0;
    for (const char* symbol : {"XYZ", "IBM"}) Send(65, symbol, std::string(48, '\0'));
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(book->GetBidCount(), 2);

    tolbrin.Connect(tolbrin::kDepth);
    PumpDepth();
    PlayQuote("XYZ", "NYSE");
    Send(65, "XYZ", std::string(48, '\0')); // the book has become empty meanwhile
    EXPECT_THAT(Describe(*book), IsEmpty());
}

TEST_F(Depth, ThePositionsBookIsThatOfItsPresentContract) {
    manager.SubscribeMarketDepth("ES 1!", &listener, Quillmod::kLevel2);
    const auto symbols = [&](const char* function) {
        std::vector<std::string> found;
        for (const FakeTolbrin::Call& call : tolbrin.Calls(function)) found.push_back(call.text);
        return found;
    };
    for (const char* contract : {"ES Z2", "ES Z2", "ES H3"})
        Play(FakeRecords().Char(1, 'H').Text(13, contract).Text(397, "ES 1!").Text(17, "B@@@@H").Text(35, "CME").Double(19, 10).End());
    EXPECT_THAT(symbols("OpenBook"), ElementsAre("ES Z2", "ES H3"));
    EXPECT_THAT(symbols("CloseBook"), ElementsAre("ES Z2"));
}

TEST_F(Depth, OneBookOfTheFeedServesTwoNamesUntilTheLastLeaves) {
    const auto play = [&](const char* contract) {
        Play(FakeRecords().Char(1, 'H').Text(13, contract).Text(397, "ES 1!").Text(17, "B@@@@H").Text(35, "CME").Double(19, 10).End());
    };
    IMarketDepth* position = manager.SubscribeMarketDepth("ES 1!", &listener, Quillmod::kLevel2);
    play("ES H7");
    IMarketDepth* contract = manager.SubscribeMarketDepth("ES H7", &other, Quillmod::kLevel2);
    play("ES H7");
    ASSERT_EQ(Opened().size(), 2u); // the second one needs the whole book, too
    play("ES M7");
    EXPECT_THAT(tolbrin.Calls("CloseBook"), IsEmpty()) << "the position has gone on, the contract stays";
    manager.UnsubscribeMarketDepth(contract, &other);
    EXPECT_EQ(tolbrin.Calls("CloseBook").size(), 1u);
    manager.UnsubscribeMarketDepth(position, &listener);
    EXPECT_EQ(tolbrin.Calls("CloseBook").size(), 2u);
}

TEST(DepthRows, KeepTheirOrderAmongLevelsAndPricesThatAreNoNumbers) {
    std::mt19937 random(1);
    DepthRows rows;
    std::set<std::string> keys;
    for (int step = 0; step < 3000; ++step) {
        CSuperMontageData row;
        row.key = std::to_string(random() % 40);
        row.action = random() % 4 ? row.kAdd : row.kDelete;
        row.level = int(random() % 3) - 1;
        row.price = random() % 5 ? double(random() % 4) : NAN;
        EXPECT_EQ(rows.Apply(row), row.action == row.kAdd ? (keys.insert(row.key), true) : keys.erase(row.key) > 0);
        ASSERT_EQ(rows.Count(), std::ssize(keys));
        for (int i = 0; i < rows.Count(); ++i) {
            ASSERT_TRUE(keys.contains(rows.At(i)->key));
            ASSERT_TRUE(i == 0 || (rows.At(i - 1)->IsBefore(*rows.At(i)) && !rows.At(i)->IsBefore(*rows.At(i - 1))));
        }
    }
}

TEST_F(Depth, BooksAreAskedForAgainWhenTheFeedIsBackAndOutliveTheManagersEnd) {
    IMarketDepth* book = Open("XYZ", "NYSE");
    Send(64, "XYZ", Message(8, {TotalView('B', "AAAA", 10, 1)}));
    tolbrin.ForgetCalls();
    tolbrin.Connect(tolbrin::kDepth);
    PumpDepth();
    EXPECT_THAT(Opened(), IsEmpty());
    PlayQuote("XYZ", "NYSE");
    EXPECT_THAT(Opened(), ElementsAre(int(tolbrin::Book::TotalView)));
    manager.Stop();
    EXPECT_EQ(book->GetBidCount(), 1);
    EXPECT_FALSE(manager.SubscribeMarketDepth("XYZ", &listener, Quillmod::kLevel2));
}
