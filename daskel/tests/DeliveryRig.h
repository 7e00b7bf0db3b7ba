// The data manager without its shell and feed: database, subscriptions, users and socket server, with the passes on a timer.
// Records are put in by hand. For tests and benchmarks.
#pragma once
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tables/DkTables.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/RecordClient.h"
#include "tests/support/TestHome.h"

// A typed record as the data server sends it.
struct FeedRecord : CLastRecType {
    static constexpr char kImage[] = "C@@@@@", kTrade[] = "B@@@@H";

    FeedRecord(char letter, std::string_view symbol, const char* status = kImage, int64_t time = Now()) {
        AddByteField(fields::Letter, uint8_t(letter));
        AddStringField(fields::Key, symbol);
        AddByteField(fields::Unit, kHundredths);
        AddStringField(fields::Status, status);
        AddIntField(fields::UpdateTime, kFieldTime, int32_t(time));
    }
    FeedRecord& Price(int id, int32_t cents) {
        AddPriceField(id, cents, kHundredths);
        return *this;
    }
    FeedRecord& Whole(int id, int32_t value) {
        AddLongField(id, value);
        return *this;
    }
    FeedRecord& Real(int id, double value) {
        AddDoubleField(id, value);
        return *this;
    }
    FeedRecord& Text(int id, std::string_view text) {
        AddStringField(id, text);
        return *this;
    }
    void Load() const { s_database->LoadFlatDB(ToBlock(), kFromLink); }
    static inline CND* s_database = nullptr; // of the rig that lives

private:
    static constexpr uint8_t kHundredths = 'M';
};

inline FeedRecord StockTrade(std::string_view symbol, int32_t cents, std::string_view exchange = "NYSE") {
    return FeedRecord('B', symbol, FeedRecord::kTrade).Price(fields::Last, cents).Whole(fields::LastSize, 100).Text(fields::Home, exchange);
}

inline FeedRecord OptionImage(std::string_view symbol, double strike) {
    return FeedRecord('G', symbol).Price(fields::Last, 250).Real(fields::Strike, strike).Text(fields::ExpiryText, "20270115");
}

class DeliveryRig {
public:
    static constexpr DWORD kPatience = RecordClient::kPatience;

    DeliveryRig() {
        static int s_rigs = 0;
        FeedRecord::s_database = &db;
        options.startPath = TestHome::Folder() + "daskel" + std::to_string(++s_rigs) + '/';
        CreateFolders(options.FileFolder());
        m_timer = SetThreadTimer(1, [this] { Tick(); });
    }
    ~DeliveryRig() { KillThreadTimer(m_timer); }

    void Tick() {
        constexpr int kPerPass = 20;
        vesk.ProcessDropQueue();
        while (const auto request = feedListens ? vesk.TakeFeedRequest() : std::nullopt)
            toFeed.push_back((request->kind == FeedRequest::Subscribe ? '+' : '-') + request->symbol);
        if (delivery.links) delivery.links->PostPendingAdvises();
        if (delivery.links) delivery.links->ServeListTopics();
        server.ProcessPendingDeletes(kPerPass);
        server.OutputRetrys(kPerPass);
        server.OutputRequests(kPerPass);
        server.OutputLists();
    }

    // All that the client gets until the server has served what was asked so far.
    static std::vector<ReceivedRecord> Drain(RecordClient& client) {
        client.Ask("MESSAGE_BADSYM,MARK", kAskOnce);
        std::vector<ReceivedRecord> records;
        while (auto record = client.Next()) {
            if (record->name == "MARK") return records;
            records.push_back(std::move(*record));
        }
        throw std::runtime_error("The server has stopped answering");
    }

    // A client that has logged on, takes typed records and has its first answers behind it.
    std::unique_ptr<RecordClient> Connect(const std::vector<std::string>& symbols = {}, ConnectionHeader header = {.program = "Test"}) {
        auto client = std::make_unique<RecordClient>(server.Port());
        if (client->LogOn(std::move(header)) != kAccepted) throw std::runtime_error("The client was refused");
        client->AskForTypedRecords();
        for (const std::string& symbol : symbols) client->Ask(symbol);
        Drain(*client);
        return client;
    }

    void TreatAllClientsAsRemote() { options.terminalServer = 2; }
    bool HasLogged(std::string_view text) {
        for (const bool on : {true, false}) options.SetLogging(on); // writes what was only remembered
        std::string log;
        return ReadWholeFile(options.StartFolder() + "daskel.log", log) && log.find(text) != std::string::npos;
    }

    CCmdLine options;
    CRecDiag diag;
    FeedState feed;
    CDkTables tables;
    CND db{tables, feed, diag};
    SubscriptionHost subscriptionHost;
    CVesk vesk{db, subscriptionHost};
    CDkAuths users;
    ClientHost clientHost;
    Delivery delivery{db, vesk, users, clientHost};
    CDkSocks server{delivery, 0};
    bool feedListens = true;
    std::vector<std::string> toFeed; // "+IBM" and "-IBM"

private:
    UINT m_timer = 0;
};
