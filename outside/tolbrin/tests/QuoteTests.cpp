// Live quotes, chains and other names through the library's functions alone.
#include "outside/tolbrin/tests/Client.h"
#include "tests/support/DaskelProcess.h"
#include "tests/support/MarketProcess.h"

#include <map>
#include <memory>
#include <set>

static constexpr int32_t kNoon = 1331130600 + 9000; // 7 March 2012, 12:00 in New York

struct Record {
    std::map<int, std::string> texts;
    std::map<int, int32_t> numbers;
    std::map<int, std::vector<uint8_t>> bytes;
    std::map<int, std::vector<std::string>> lists;
    std::string Key() const { return texts.contains(13) ? texts.at(13) : ""; }
};

// Walks a message with the cursor, as the data manager does.
static std::vector<Record> Records(const Received& message) {
    std::vector<Record> records;
    tolbrin::Block* block = nullptr;
    EXPECT_EQ(tolbrin::CreateBlock(int(message.data.size()), &block), 0);
    EXPECT_EQ(tolbrin::LoadBlock(block, message.data.data(), int(message.data.size())), 0);
    Record record;
    for (int found = tolbrin::FirstField(block); found == 0; found = tolbrin::NextField(block)) {
        const int id = tolbrin::FieldId(block), format = tolbrin::FieldFormat(block);
        if (!id) {
            records.push_back(std::move(record));
            record = {};
            continue;
        }
        int size = tolbrin::FieldSize(block) + 1;
        std::vector<char> buffer(size_t(size) + 8);
        if (format == 2 && tolbrin::FieldText(block, buffer.data(), &size) == 0)
            record.texts[id] = buffer.data();
        else if (format == 3) {
            const char* const* list = tolbrin::FieldList(block, buffer.data() + 1, &size);
            EXPECT_NE(list, nullptr);
            for (; list && *list; ++list) record.lists[id].emplace_back(*list);
        } else if (format == 10 && tolbrin::FieldBinary(block, buffer.data(), &size) == 0)
            record.bytes[id].assign(buffer.begin(), buffer.begin() + size);
        else
            record.numbers[id] = format == 1 ? tolbrin::FieldChar(block) : tolbrin::FieldInt(block);
    }
    tolbrin::FreeBlock(block);
    return records;
}

enum class Road { Direct, DataManager };
void PrintTo(Road road, std::ostream* out) { *out << (road == Road::Direct ? "Direct" : "DataManager"); }

class Quotes : public testing::TestWithParam<Road> {
protected:
    void SetUp() override {
        market = std::make_unique<MarketProcess>(kNoon, 20);
        if (GetParam() == Road::DataManager) daskel = std::make_unique<DaskelProcess>();
        client = std::make_unique<Client>(tolbrin::kQuotes, daskel ? DaskelProcess::kServer : market->DataServer(), false);
        ASSERT_EQ(client->NextOf(tolbrin::kConnected).kind, tolbrin::kConnected);
    }
    // Everything that comes until `done` says so.
    std::vector<Record> Collect(std::function<bool(const Received&, const std::vector<Record>&)> done) {
        std::vector<Record> all;
        for (;;) {
            const Received message = client->Next(15000);
            EXPECT_GE(message.kind, 0) << "nothing more came after " << all.size() << " records";
            std::vector<Record> records;
            if (message.kind == 28) records = Records(message);
            all.insert(all.end(), records.begin(), records.end());
            if (message.kind < 0 || done(message, all)) return all;
        }
    }
    std::vector<Record> UntilEnd(const std::string& text, int number) {
        return Collect([&](const Received& message, auto&) {
            return message.kind == 78 && message.text == text && message.Int(312) == 4 && message.Int(316) & 0x10000000
                   && message.Int(320) == number;
        });
    }
    std::vector<Record> UntilRecord() {
        return Collect([](const Received&, const std::vector<Record>& all) { return !all.empty(); });
    }

    std::unique_ptr<MarketProcess> market;
    std::unique_ptr<DaskelProcess> daskel;
    std::unique_ptr<Client> client;
};
INSTANTIATE_TEST_SUITE_P(OnEitherRoad, Quotes, testing::Values(Road::Direct, Road::DataManager));

TEST_P(Quotes, ImagesAndUpdatesFollowTheTrades) {
    for (const char* symbol : {"XYZ", "IBM [FA]", "$INDU"}) EXPECT_EQ(tolbrin::Request(client->handle, symbol, tolbrin::kLasting), 0);
    std::map<std::string, std::vector<Record>> bySymbol;
    Collect([&](const Received&, const std::vector<Record>& all) {
        bySymbol.clear();
        for (const Record& record : all) bySymbol[record.Key()].push_back(record);
        return bySymbol["XYZ"].size() > 8 && bySymbol["IBM"].size() > 1 && bySymbol.contains("$INDU");
    });
    const Record& image = bySymbol["XYZ"].front();
    EXPECT_EQ(image.texts.at(17), "G@@@@@");

    // The image's last price and volume are those of the ticks up to its time.
    Client ticks(tolbrin::kTicks);
    const int32_t time = image.numbers.at(15);
    tolbrin::RequestTicks(ticks.handle, "XYZ", 0, time, "TRADESONLY=T NTICS=1", 1);
    const Received answer = ticks.NextOf(82);
    ASSERT_EQ(answer.Int(68), 1);
    EXPECT_NEAR(image.numbers.at(19) * 0.01, answer.Double(348 + 24), 1e-9);
    EXPECT_EQ(image.numbers.at(29), answer.Int(348 + 36));

    // After the end no more updates come.
    EXPECT_EQ(tolbrin::Cancel(client->handle, "XYZ"), 0);
    EXPECT_EQ(tolbrin::Cancel(client->handle, "$INDU"), 0);
    tolbrin::Request(client->handle, "MSFT", tolbrin::kOnce); // answered in turn
    Collect([](const Received&, const std::vector<Record>& all) { return all.back().Key() == "MSFT"; });
    for (const Record& record : Collect([](const Received&, const std::vector<Record>& all) { return all.size() >= 3; }))
        EXPECT_EQ(record.Key(), "IBM");
}

TEST_P(Quotes, UnknownSymbolsAreTold) {
    tolbrin::Request(client->handle, "ZZTOP", tolbrin::kLasting);
    const Received status = client->NextOf(78);
    EXPECT_EQ(status.text, "ZZTOP");
    EXPECT_EQ(status.Text(0), "ZZTOP");
    EXPECT_EQ(status.Int(312), 3);
    EXPECT_EQ(status.Int(320), 1);
    EXPECT_EQ(tolbrin::Request(client->handle, std::string(130, 'X').c_str(), 0), tolbrin::kRefused);
    EXPECT_EQ(tolbrin::Request(client->handle, "", 0), tolbrin::kRefused);
}

TEST_P(Quotes, ListsOfTheServerEndUnderTheirText) {
    size_t records = 0;
    for (const int64_t later = Now() + 300; records <= 3 && Now() < later;) { // the data manager lists only what it has got by then
        tolbrin::Request(client->handle, "LIST_GAINER [FA|R12]", tolbrin::kOnceNoImage);
        records = UntilEnd("LIST_GAINER [FA|R12]", 12).size();
    }
    EXPECT_GT(records, 3u);
}

TEST_P(Quotes, ChainsOfContracts) {
    const std::string options = "LIST_IBM *O[B100|R7|1|13]";
    tolbrin::Request(client->handle, options.c_str(), tolbrin::kOnceNoImage);
    const auto list = UntilEnd(options, 7);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].Key(), "LIST_IBM *O");
    EXPECT_EQ(list[0].numbers.at(1), 'Z');
    ASSERT_EQ(list[0].lists.at(495).size(), 104u); // four months, thirteen strikes, calls and puts
    EXPECT_TRUE(list[0].lists.at(495)[0].starts_with("345|IBM ")) << list[0].lists.at(495)[0];

    const std::string futures = "LIST_ES *F [FA|R8|1|13|119|123|350|274|141]";
    tolbrin::Request(client->handle, futures.c_str(), tolbrin::kOnceNoImage);
    const auto contracts = UntilEnd(futures, 8);
    EXPECT_GE(contracts.size(), 4u);
    for (const Record& contract : contracts) {
        EXPECT_EQ(contract.numbers.at(1), 'H');
        EXPECT_EQ(contract.numbers.at(141), 8);
        EXPECT_TRUE(contract.Key().starts_with("ES "));
        EXPECT_TRUE(contract.numbers.contains(19)) << "no price of " << contract.Key();
    }

    const std::string under = "LIST_ES *FO (UNDER:SEP2012) [FA|R9]";
    tolbrin::Request(client->handle, under.c_str(), tolbrin::kOnceNoImage);
    const auto futureOptions = UntilEnd(under, 9);
    EXPECT_GT(futureOptions.size(), 10u);
    for (const Record& option : futureOptions)
        EXPECT_EQ(option.texts.at(119), "ES U2"); // not among the next months, which the root alone stands for
}

TEST_P(Quotes, TwoListsOfTheSameContractsAreBothPriced) {
    const std::pair<std::string, int> lists[] = {{"LIST_ES *F [FA|R8]", 8}, {"LIST_ES *F [FA|R9]", 9}};
    for (const auto& [text, number] : lists) tolbrin::Request(client->handle, text.c_str(), tolbrin::kOnceNoImage);
    std::vector<Record> contracts = UntilEnd(lists[0].first, 8);
    for (Record& contract : UntilEnd(lists[1].first, 9)) contracts.push_back(std::move(contract));
    std::map<int, int> priced;
    for (const Record& contract : contracts)
        if (contract.numbers.contains(141)) priced[contract.numbers.at(141)] += contract.numbers.contains(19);
    EXPECT_GE(priced[8], 4);
    EXPECT_EQ(priced[9], priced[8]);
}

TEST_P(Quotes, OptionRootsLeadToStrikes) {
    tolbrin::Request(client->handle, "VESKCOMMAND_OPT(IBM)", tolbrin::kOnceNoImage);
    const auto roots = UntilRecord();
    EXPECT_EQ(roots[0].Key(), "VESKCOMMAND_OPT(IBM)");
    ASSERT_EQ(roots[0].lists.at(128).size(), 1u);
    EXPECT_TRUE(roots[0].lists.at(128)[0].starts_with("IBM "));

    tolbrin::Request(client->handle, "IBM *", tolbrin::kOnceNoImage);
    tolbrin::Request(client->handle, "LIST_IBM *", tolbrin::kOnceNoImage); // its end, which comes after them
    const auto strikes = UntilRecord();
    EXPECT_EQ(client->NextOf(78).text, "LIST_IBM *");
    ASSERT_TRUE(strikes[0].bytes.contains(167));
    const auto& block = strikes[0].bytes.at(167);
    ASSERT_EQ(block.size(), 16 + 104 * 232u);
    EXPECT_EQ(Get32le(&block[4]), 104u);
    int priced = 0;
    for (size_t at = 16; at < block.size(); at += 232) {
        EXPECT_EQ(std::string(block.begin() + long(at) + 48, block.begin() + long(at) + 52), "IBM ");
        EXPECT_TRUE(block[at + 64] == 'C' || block[at + 64] == 'P');
        EXPECT_GE(GetDoubleLe(&block[at + 96]), 5);
        priced += Get32le(&block[at + 152]) != 0; // the bid
    }
    EXPECT_GT(priced, 50);

    tolbrin::Request(client->handle, "LIST_IBM *", tolbrin::kOnceNoImage);
    EXPECT_EQ(client->NextOf(78).text, "LIST_IBM *");
    tolbrin::Request(client->handle, "VESKCOMMAND_OPT($SPX)", tolbrin::kOnceNoImage);
    const auto none = UntilRecord();
    EXPECT_TRUE(none[0].lists.empty());
    EXPECT_TRUE(none[0].numbers.contains(287));
}

TEST_P(Quotes, RegionalExchangesInOneBlock) {
    tolbrin::Request(client->handle, "IBM=* [FP|R5|1|13|141|166]", tolbrin::kOnceNoImage);
    const auto records = UntilRecord();
    EXPECT_EQ(records[0].Key(), "IBM=*");
    const auto& block = records[0].bytes.at(166);
    const uint32_t count = Get32le(&block[4]);
    ASSERT_EQ(block.size(), 16 + count * 104);
    std::set<char> exchanges;
    for (size_t at = 16; at < block.size(); at += 104) {
        exchanges.insert(char(block[at + 96]));
        EXPECT_NE(Get32le(&block[at + 36]), 0u); // the last price
    }
    EXPECT_EQ(exchanges.size(), count);
    EXPECT_GE(count, 4u);
}

TEST_P(Quotes, OtherNames) {
    tolbrin::Request(client->handle, "ES 1![FA]", tolbrin::kOnceNoImage);
    const auto position = UntilRecord();
    EXPECT_EQ(position[0].Key(), "ES H2");
    EXPECT_EQ(position[0].texts.at(397), "ES 1!");

    tolbrin::Request(client->handle, "VESKCOMMAND_OPT(%ES;5e)", tolbrin::kOnceNoImage);
    const auto contract = UntilRecord();
    EXPECT_EQ(contract[0].texts.at(415), "%ES;5e");
    EXPECT_TRUE(contract[0].texts.at(416).starts_with("ES "));

    tolbrin::Request(client->handle, "LIST_IBM *O[B100|R1]", tolbrin::kOnceNoImage);
    const std::string item = UntilEnd("LIST_IBM *O[B100|R1]", 1)[0].lists.at(495)[0];
    const std::string option = item.substr(4, item.find('|', 4) - 4);
    tolbrin::Request(client->handle, ("VESKCOMMAND_OPT(L2S_" + option + ")").c_str(), tolbrin::kOnceNoImage);
    const std::string longName = UntilRecord()[0].texts.at(131);
    tolbrin::Request(client->handle, ("VESKCOMMAND_OPT(L2S_" + longName + ")").c_str(), tolbrin::kOnceNoImage);
    EXPECT_EQ(UntilRecord()[0].texts.at(131), option);
    tolbrin::Request(client->handle, "VESKCOMMAND_OPT(L2S_IBM FOO)", tolbrin::kOnceNoImage);
    EXPECT_FALSE(UntilRecord()[0].texts.contains(131));
}

TEST_P(Quotes, APositionAndAChainGoOn) {
    tolbrin::Request(client->handle, "ES 1!", tolbrin::kLasting);
    tolbrin::Request(client->handle, "CL *F", tolbrin::kLasting);
    std::map<std::string, int> updates;
    Collect([&](const Received&, const std::vector<Record>& all) {
        updates.clear();
        for (const Record& record : all) ++updates[record.Key()];
        int moving = 0;
        for (const auto& [symbol, count] : updates) moving += symbol.starts_with("CL ") && count > 1;
        return updates["ES H2"] > 2 && moving > 2;
    });
}

TEST(Positions, MoveOnWithTheMarket) {
    constexpr int64_t kMidnightAfterExpiry = 1331956800; // 17 March 2012 in New York
    MarketProcess market(kMidnightAfterExpiry - 100, 20);
    Client client(tolbrin::kQuotes, market.DataServer());
    for (const char* position : {"ES 1!", "ES 2!"}) tolbrin::Request(client.handle, position, tolbrin::kLasting);
    const std::map<std::string, std::string> expected{{"ES 1!", "ES M2"}, {"ES 2!", "ES U2"}};
    for (std::map<std::string, std::string> contracts; contracts != expected;) {
        const Received message = client.NextOf(28);
        ASSERT_EQ(message.kind, 28) << testing::PrintToString(contracts);
        for (const Record& record : Records(message)) // the contract before has none
            if (const auto position = record.texts.find(397); position != record.texts.end()) contracts[position->second] = record.Key();
    }
}
