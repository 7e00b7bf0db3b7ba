#include "platform/core/include/Bytes.h"
#include "platform/core/include/Dde.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"

#include <gmock/gmock.h>

namespace {

constexpr DWORD kLong = 30000;

// Serves the topic "Last"; every item's value is the item and a count.
struct Dde : testing::Test {
    Dde() {
        EXPECT_TRUE(DdeInitialize([this](const DdeTransaction& call) { return Transact(call); }));
        EXPECT_TRUE(DdeNameService(service, true));
    }
    ~Dde() override { DdeUninitialize(); }

    uint32_t Transact(const DdeTransaction& call) {
        ++calls[call.type];
        switch (call.type) {
        case DdeType::Connect: return call.topic == topic;
        case DdeType::WildConnect: {
            ByteWriter pairs;
            for (HSZ handle : {service, topic, 0u, 0u}) pairs.U32(handle);
            return DdeCreateDataHandle({pairs.Bytes().begin(), pairs.Bytes().end()});
        }
        case DdeType::Request:
        case DdeType::AdviseRequest: return call.item == item ? DdeCreateDataHandle("XYZ " + std::to_string(count) + '\0') : 0;
        case DdeType::Execute: return DdeGetData(call.data) == "[GO]" ? kDdeDone : 0;
        default: return 1;
        }
    }

    static bool Start(CProcess& program, const std::string& arguments) {
        return program.Start({.application = "suite", .commandLine = "suite dde " + arguments, .output = true});
    }
    static std::string Suite(const std::string& arguments) {
        CProcess program;
        EXPECT_TRUE(Start(program, arguments));
        EXPECT_TRUE(PumpFor(kLong, [&] { return program.Wait(0); }));
        return program.ReadAvailable();
    }

    const HSZ service = DdeCreateStringHandle("Quotes"), topic = DdeCreateStringHandle("Last"), item = DdeCreateStringHandle("XYZ");
    std::map<DdeType, int> calls;
    int count = 0;
    CMsgWnd pulse; // wakes the loop, so that it looks at the other process
    const bool pulsing = pulse.CreateMessageWindow("Pulse", "") && pulse.SetTimer(1, 10, [] {});
};

} // namespace

TEST_F(Dde, TheToolAsksListsAndExecutes) {
    const std::pair<const char*, const char*> cases[] = {
        {"request quotes last xyz", "XYZ 0\n"},
        {"request quotes last IBM", "no answer for \"IBM\"\n"},
        {"request quotes Bid XYZ", "no topic \"Bid\"; \"suite dde topics quotes\" lists them\n"},
        {"request other Last XYZ", "no program serves \"other\"\n"},
        {"topics quotes", "Last\n"},
        {"execute quotes Last [GO]", ""},
        {"execute quotes Last [GO] [STOP]", "not carried out: [STOP]\n"},
    };
    for (const auto& [arguments, output] : cases) EXPECT_EQ(Suite(arguments), output) << arguments;
    EXPECT_TRUE(PumpFor(kLong, [&] { return calls[DdeType::Disconnect] == calls[DdeType::ConnectConfirm]; }));
}

TEST_F(Dde, TheToolPrintsChangesUntilTheServerEnds) {
    CProcess program;
    ASSERT_TRUE(Start(program, "advise quotes Last xyz"));
    ASSERT_TRUE(PumpFor(kLong, [&] { return calls[DdeType::AdviseStart] == 1; }));
    DdePostAdvise(topic, item);
    std::string output;
    ASSERT_TRUE(PumpFor(kLong, [&] { return (output += program.ReadAvailable()) == "xyz\tXYZ 0\n"; })) << output;
    DdeUninitialize();
    ASSERT_TRUE(program.Wait(kLong));
    EXPECT_EQ(program.ReadAvailable(), "quotes has ended\n");
}

TEST_F(Dde, ALinkIsNotAskedAgainUntilItsClientHasTakenTheValue) {
    const HCONV conversation = DdeConnect("quotes", "Last");
    std::vector<std::string> values;
    ASSERT_TRUE(DdeAdvise(conversation, "XYZ", CF_TEXT, [&](const std::string& value) { values.emplace_back(value.c_str()); }));
    while (count < 100) {
        ++count;
        DdePostAdvise(topic, item);
    }
    EXPECT_EQ(calls[DdeType::AdviseRequest], 1);
    ASSERT_TRUE(PumpFor(kLong, [&] { return values.size() == 2; }));
    EXPECT_THAT(values, testing::ElementsAre("XYZ 1", "XYZ 100"));

    EXPECT_TRUE(DdeUnadvise(conversation, "XYZ"));
    DdePostAdvise(topic, item);
    EXPECT_EQ(calls[DdeType::AdviseRequest], 2);
    DdeDisconnect(conversation);
}

TEST_F(Dde, AServiceHasOneServerAndItsEndIsTold) {
    EXPECT_FALSE(DdeNameService(service, true));
    bool gone = false;
    const HCONV conversation = DdeConnect("quotes", "Last", [&] { gone = true; });
    DdeUninitialize();
    EXPECT_FALSE(DdeRequest(conversation, "XYZ"));
    EXPECT_TRUE(gone);
    EXPECT_EQ(DdeGetLastError(), kDdeServerDied);
    EXPECT_EQ(DdeGetLastError(), kDdeOk);
    EXPECT_FALSE(DdeConnect("quotes", "Last"));
}
