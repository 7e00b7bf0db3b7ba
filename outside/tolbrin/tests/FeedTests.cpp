// How feeds come, go and are told of, and the feeds of books and headlines.
#include "formats/records/RecordProtocol.h"
#include "outside/tolbrin/BookRecords.h"
#include "outside/tolbrin/QuoteText.h"
#include "outside/tolbrin/tests/Client.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Pump.h"

#include <csignal>
#include <memory>

static constexpr int32_t kNoon = 1331130600 + 9000;

TEST(Feeds, AMarketThatDiesComesBack) {
    auto market = std::make_unique<MarketProcess>(kNoon);
    Client days(tolbrin::kHistory), quotes(tolbrin::kQuotes, "*.localhost");
    const auto bytesCounted = [&] {
        uint8_t statistics[108];
        EXPECT_EQ(tolbrin::GetStatistics(quotes.handle, statistics), 0);
        EXPECT_STREQ(reinterpret_cast<char*>(statistics), "Sample market");
        return Get32le(statistics + 68);
    };
    tolbrin::Request(quotes.handle, "XYZ", tolbrin::kOnce);
    quotes.NextOf(28);
    EXPECT_GT(bytesCounted(), 100u);
    market->Kill();
    EXPECT_EQ(days.Next().kind, tolbrin::kLost);
    EXPECT_EQ(quotes.NextOf(tolbrin::kLost).kind, tolbrin::kLost);
    EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 0, 0, 0, 0, "", 1), tolbrin::kNotConnected);
    market->Start();
    EXPECT_EQ(days.Next().kind, tolbrin::kRetrying);
    EXPECT_EQ(days.NextOf(tolbrin::kConnected).sub, 0);
    EXPECT_EQ(quotes.NextOf(tolbrin::kConnected).sub, 0);
    EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 0, 0, 0, 0, "", 1), 0);
    EXPECT_EQ(days.NextOf(77).Int(4), 3);
    EXPECT_EQ(bytesCounted(), 0u);
}

TEST(Feeds, AMissingMarketIsStarted) {
    CStreamListener other; // whoever else has the usual port
    std::ignore = other.Listen(2290);
    Client days(tolbrin::kHistory);
    EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 2, 0, 0, 0, 0, "", 1), 0);
    EXPECT_EQ(days.NextOf(77).Int(4), 2);
    const int process = GetPrivateProfileInt("market", "process", 0, RunFolder() + "market");
    ASSERT_GT(process, 1);
    kill(process, SIGTERM);
    EXPECT_EQ(days.NextOf(tolbrin::kLost).kind, tolbrin::kLost);
}

// Reading a few at a time must not leave messages behind, and a closed feed says nothing more.
TEST(Feeds, EachMessageIsAnnounced) {
    MarketProcess market(kNoon);
    Client days(tolbrin::kHistory);
    for (int id = 0; id < 10; ++id) tolbrin::RequestHistoryCount(days.handle, "XYZ", 1, 0, 0, 0, 0, "", id);
    int read = 0;
    while (read < 10 && days.event.Wait(10000)) {
        Received message;
        for (int i = 0; i < 3 && days.Read(message) == 0; ++i) EXPECT_EQ(message.Int(172), read++);
    }
    EXPECT_EQ(read, 10);

    struct Window : CMsgWnd {
        int told = 0;
        Window() { OnMessage(1025, &Window::OnTold); }
        LRESULT OnTold(WPARAM, LPARAM) {
            ++told;
            return 0;
        }
    } window;
    window.CreateMessageWindow("test", "test");
    tolbrin::Handle handle = 0;
    EXPECT_EQ(tolbrin::Open("", "", "", tolbrin::kHistory, &handle, nullptr, window.m_hWnd, 1025, 0), 0);
    EXPECT_TRUE(PumpFor(10000, [&] { return window.told == 1; }));
    int kind = -1;
    EXPECT_EQ(tolbrin::Read(handle, &kind, nullptr, nullptr, nullptr, nullptr, nullptr, 1), 0);
    EXPECT_EQ(kind, tolbrin::kConnected);
    for (int id = 0; id < 5; ++id) tolbrin::RequestHistoryCount(handle, "XYZ", 1, 0, 0, 0, 0, "", id);
    EXPECT_TRUE(PumpFor(10000, [&] { return window.told == 6; }));
    uint32_t size = 10;
    uint8_t small[10];
    EXPECT_EQ(tolbrin::Read(handle, &kind, nullptr, nullptr, nullptr, small, &size, 1), tolbrin::kTooSmall);
    EXPECT_EQ(size, 176u + 116);

    tolbrin::RequestHistoryCount(handle, "XYZ", 1, 0, 0, 0, 0, "", 9);
    tolbrin::Close(handle);
    PumpUntilIdle(); // a notice that was posted before may still wait
    const int told = window.told;
    tolbrin::RequestHistoryCount(days.handle, "XYZ", 1, 0, 0, 0, 0, "", 10); // the closed one would get its answer before this one
    days.NextOf(77);
    PumpUntilIdle();
    EXPECT_EQ(window.told, told);
    EXPECT_EQ(tolbrin::Read(handle, &kind, nullptr, nullptr, nullptr, nullptr, nullptr, 1), tolbrin::kNoSuchHandle);
    EXPECT_EQ(tolbrin::RequestHistoryCount(handle, "XYZ", 1, 0, 0, 0, 0, "", 9), tolbrin::kNoSuchHandle);
}

TEST(Feeds, AWrongPasswordIsRefused) {
    MarketProcess market(kNoon);
    EXPECT_TRUE(WritePrivateProfileString("users", "Trader", "other", "market.ini"));
    Client quotes(tolbrin::kQuotes, market.DataServer(), false);
    const Received refused = quotes.Next();
    EXPECT_EQ(refused.kind, tolbrin::kConnected);
    EXPECT_EQ(refused.sub, -100);
    EXPECT_EQ(tolbrin::Request(quotes.handle, "XYZ", 1), tolbrin::kNotConnected);
    DeleteFile(WindowsFolder() + "market.ini");
}

// Whatever a peer says, the caller gets an answer, or hears that the connection is lost.
TEST(Feeds, PeersMayTalkNonsense) {
    std::string noise(20000, 0);
    for (uint32_t i = 0, x = 1; i < noise.size(); ++i) noise[i] = char((x = x * 1664525 + 1013904223) >> 24);
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    const std::string place = "127.0.0.1:" + std::to_string(listener.Port());
    CThread peer;
    const auto serve = [&](std::function<void(CStreamSocket&)> talk) {
        peer.Start([&listener, talk] {
            CStreamSocket socket;
            if (!listener.Accept(socket, 10000)) return 1;
            talk(socket);
            for (char rest[4096]; socket.Receive(rest, sizeof rest) > 0;) {}
            return 0;
        });
    };
    const auto say = [&](CStreamSocket& socket) { std::ignore = socket.SendAll(noise.data(), int(noise.size())); };
    {
        serve(say);
        Client quotes(tolbrin::kQuotes, place, false);
        EXPECT_TRUE(peer.Join(10000)) << "not hung up on";
        serve([&](CStreamSocket& socket) {
            ConnectionHeader header;
            header.status = kAccepted;
            const auto greeting = header.Write();
            std::ignore = socket.SendAll(greeting.data(), int(greeting.size()));
            say(socket);
            socket.Close();
        });
        EXPECT_EQ(quotes.NextOf(tolbrin::kConnected).sub, 0);
        EXPECT_EQ(quotes.NextOf(tolbrin::kLost).kind, tolbrin::kLost);
    }
    peer.Join();
    EXPECT_TRUE(WritePrivateProfileString("market", "address", place, "tolbrin.ini"));
    serve([&](CStreamSocket& socket) {
        std::string line;
        for (char c; socket.Receive(&c, 1) == 1;) {
            line += c;
            if (c != '\n') continue;
            const std::string id = line.substr(0, line.find('\t')),
                              answer = noise + "\n" + id + "\t\n" + id + "\t" + noise + "\n" + id + "\tEND\tx\n";
            std::ignore = socket.SendAll(answer.data(), int(answer.size()));
            line.clear();
        }
    });
    {
        Client days(tolbrin::kHistory);
        EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 0, 0, 0, 0, "", 9), 0);
        EXPECT_EQ(days.NextOf(77).Int(172), 9);
    }
    peer.Join();
    DeletePrivateProfileKey("market", "address", "tolbrin.ini");
}

// The length of a short unit is damaged, so that all that follows seems to belong to it.
TEST(Feeds, DamagedQuotesMakeTheConnectionBeginAnew) {
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    int greeted = 0;
    CThread server;
    server.Start([&] {
        for (; greeted < 2; ++greeted) {
            CStreamSocket socket;
            if (!listener.Accept(socket, 10000)) return 1;
            const auto greeting = ConnectionHeader{.status = kAccepted}.Write();
            std::ignore = socket.SendAll(greeting.data(), int(greeting.size()));
            const uint8_t endless[] = {'u', 0x40, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
            while (socket.SendAll(endless, sizeof endless)) Sleep(50); // no pause is long enough to end the unit
        }
        return 0;
    });
    {
        Client quotes(tolbrin::kQuotes, "127.0.0.1:" + std::to_string(listener.Port()));
        EXPECT_EQ(quotes.NextOf(tolbrin::kLost).kind, tolbrin::kLost);
        EXPECT_EQ(quotes.NextOf(tolbrin::kConnected).kind, tolbrin::kConnected);
    }
    server.Join();
    EXPECT_EQ(greeted, 2);
}

// A proxy that takes any target and is the data server itself.
TEST(Feeds, DistantServersAreReachedThroughTheProxy) {
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    std::string asked;
    CThread proxy;
    proxy.Start([&] {
        CStreamSocket peer;
        if (!listener.Accept(peer, 10000)) return 1;
        const auto take = [&](size_t size) {
            std::string bytes;
            for (char c; bytes.size() < size && peer.Receive(&c, 1) == 1;) bytes += c;
            return bytes;
        };
        const auto give = [&](std::string_view bytes) { std::ignore = peer.SendAll(bytes.data(), int(bytes.size())); };
        asked = take(3);
        give(std::string_view("\x05\x02", 2));
        asked += take(2 + 5 + 1 + 6);
        give(std::string_view("\x01\x00", 2));
        asked += take(5 + 16 + 2);
        give(std::string_view("\x05\x00\x00\x01\x7F\x00\x00\x01\x08\x8D", 10));
        take(kConnectionHeaderSize);
        ConnectionHeader header;
        header.status = kAccepted;
        const auto answer = header.Write();
        give({reinterpret_cast<const char*>(answer.data()), answer.size()});
        return 0;
    });
    tolbrin::SetProxy("127.0.0.1", listener.Port(), 5, "proxy", "secret");
    {
        Client quotes(tolbrin::kQuotes, "data.example.com:2189"); // waits for the connection
        proxy.Join();
    }
    tolbrin::SetProxy("", 0, 5, "", "");
    EXPECT_EQ(asked, std::string("\x05\x01\x02\x01\x05proxy\x06secret\x05\x01\x00\x03\x10"
                                 "data.example.com\x08\x8D",
                                 3 + 14 + 5 + 16 + 2));
}

TEST(Feeds, BooksAreFullFirstAndThenChange) {
    MarketProcess market(kNoon, 10);
    const struct {
        tolbrin::Book book;
        int flag;
        const char* symbol;
        int kind, head, size;
    } cases[] = {
        {tolbrin::Book::Nasdaq, 0, "XYZ", 36, 8, 64}, {tolbrin::Book::TotalView, 0, "XYZ", 64, 8, 72},
        {tolbrin::Book::Ecn, 0x20, "XYZ", 56, 8, 96}, {tolbrin::Book::NyseOpen, 0, "IBM", 57, 8, 40},
        {tolbrin::Book::Cme, 0, "ES H2", 61, 12, 36}, {tolbrin::Book::Lse, 0, "ABC-LSE", 66, 8, 80},
        {tolbrin::Book::Tsx, 1, "ABC-TC", 87, 8, 72},
    };
    for (const auto& c : cases) {
        Client depth(tolbrin::kDepth);
        ASSERT_EQ(tolbrin::OpenBook(depth.handle, c.book, c.symbol, c.flag), 0);
        const Received full = depth.Next();
        ASSERT_EQ(full.kind, c.kind) << c.symbol;
        EXPECT_EQ(full.text, c.symbol);
        EXPECT_EQ(full.Int(4), 0);
        EXPECT_EQ((int(full.data.size()) - c.head) % c.size, 0) << c.kind;
        EXPECT_GE((int(full.data.size()) - c.head) / c.size, 10) << c.kind;
        const Received change = depth.Next();
        EXPECT_EQ(change.kind, c.kind);
        EXPECT_EQ(change.Int(4), 1);
        EXPECT_EQ(tolbrin::CloseBook(depth.handle, c.book, c.symbol, c.flag), 0);
        while (depth.Next(300).kind >= 0) {} // at most what was under way
    }
    Client depth(tolbrin::kDepth);
    ASSERT_EQ(tolbrin::OpenBook(depth.handle, tolbrin::Book::TotalView, "SAMPX", 0), 0); // a fund has no quotes
    const Received empty = depth.Next();
    EXPECT_EQ(empty.kind, tolbrin::kBookStatus);
    EXPECT_EQ(empty.text, "SAMPX");
}

TEST(Feeds, HeadlinesAndTheirStories) {
    MarketProcess market(kNoon);
    Client news(tolbrin::kNews);
    const Received services = news.Next();
    EXPECT_EQ(services.kind, 5);
    EXPECT_EQ(std::count(services.data.begin(), services.data.end(), '\n'), 2);

    char request[1392] = "XYZ", parameters[92] = {};
    Put32le(parameters + 16, 4);
    EXPECT_EQ(tolbrin::RequestNews(news.handle, tolbrin::kNewsOfSymbol, request, sizeof request, parameters, sizeof parameters, 21), 0);
    const Received headlines = news.Next();
    ASSERT_EQ(headlines.kind, 72);
    ASSERT_EQ(headlines.data.size(), 4 * 596u);
    EXPECT_NE(headlines.Text(288, 120).find("XYZ"), std::string::npos);
    EXPECT_FALSE(headlines.Text(27).empty());
    EXPECT_EQ(headlines.Int(556), 1);
    EXPECT_EQ(headlines.Int(560), 21);

    // Nothing found still ends the request.
    std::strcpy(request, "NOSUCH");
    tolbrin::RequestNews(news.handle, tolbrin::kNewsOfSymbol, request, sizeof request, parameters, sizeof parameters, 22);
    const Received none = news.Next();
    EXPECT_EQ(none.kind, 74);
    EXPECT_EQ(none.Int(556), 1);
    EXPECT_EQ(none.Int(560), 22);

    EXPECT_EQ(tolbrin::RequestStory(news.handle, &headlines.data[548], "XYZ", 77), 0);
    const Received story = news.Next();
    ASSERT_EQ(story.kind, 10);
    EXPECT_EQ(story.Int(152), 77);
    std::string address;
    ASSERT_TRUE(ReadWholeFile(story.Text(12, 140), address));
    EXPECT_TRUE(address.starts_with("http://127.0.0.1:")) << address;
    EXPECT_EQ(DeleteFile(story.Text(12, 140)), 0);
}

TEST(Symbols, AreCheckedByTheirForm) {
    for (const char* good : {"XYZ", "IBM AT", "ES 1!", "$INDU", "EUR-FX", "ES H2:M2", "IBM=N"})
        EXPECT_EQ(tolbrin::CheckSymbol(good), 0) << good;
    for (const char* bad : {"", " XYZ", "A,B", "VESKCOMMAND_OPT(X)", "A\tB", "ABCDEFGHIJKLMNOPQRSTUVWX"})
        EXPECT_NE(tolbrin::CheckSymbol(bad), 0) << bad;
}

TEST(QuoteText, TellsChainsFromSymbols) {
    using tolbrin::QuoteText;
    const struct {
        const char* text;
        QuoteText::Kind kind;
        const char *symbol, *key;
        int number;
    } cases[] = {
        {"XYZ", QuoteText::Symbol, "XYZ", "XYZ", 0},
        {"XYZ [FA]", QuoteText::Symbol, "XYZ", "XYZ", 0},
        {"LIST_A*", QuoteText::Symbol, "LIST_A*", "LIST_A*", 0},
        {"101,59,VESKCOMMAND_SET(user|p[a] *1!|||0)", QuoteText::Symbol, "101,59,VESKCOMMAND_SET(user|p[a] *1!|||0)",
         "101,59,VESKCOMMAND_SET(user|p[a] *1!|||0)", 0},
        {"LIST_ES *F-XY [FA|R8]", QuoteText::Futures, "ES-XY", "LIST_ES *F-XY", 8},
        {"LIST_ES *F(SUFX:#RS) [FA|R8]", QuoteText::Futures, "ES", "LIST_ES *F", 8},
        {"ES *F", QuoteText::Futures, "ES", "ES *F", 0},
        {"IBM=* [FP|R7|1|13]", QuoteText::Regionals, "IBM", "IBM=*", 7},
        {"IBM *", QuoteText::Strikes, "IBM", "IBM *", 0},
        {"ES 12!-XY", QuoteText::Position, "ES 12!-XY", "ES 12!-XY", 0},
    };
    for (const auto& c : cases) {
        const QuoteText text(c.text);
        EXPECT_EQ(std::tuple(text.kind, text.symbol, text.key, text.number), std::tuple(c.kind, c.symbol, c.key, c.number)) << c.text;
    }
}

TEST(Library, AttachingTellsTheVersion) {
    const char identity[26] = "watch";
    uint8_t reply[390], again[390];
    EXPECT_EQ(tolbrin::Attach(175, identity, reply), 0);
    EXPECT_EQ(tolbrin::Attach(175, identity, again), 0);
    EXPECT_EQ(std::memcmp(reply, again, sizeof reply), 0);
    EXPECT_EQ(Get16le(reply + 128), 140);
    EXPECT_LT(std::strlen(reinterpret_cast<char*>(reply)), 128u);
    tolbrin::Detach();
    tolbrin::Detach();
}
