#include "platform/core/include/SuiteFolder.h"
#include "ravolt/alerts/AlarmCheck.h"
#include "ravolt/alerts/AlarmFile.h"
#include "ravolt/alerts/AlarmText.h"
#include "ravolt/alerts/tests/TestAlarms.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/tests/ScriptedQuotes.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/Shell.h"

using namespace testing;

namespace {

class Alarms : public Test {
protected:
    void SetUp() override {
        if (RunsInOwnProcess()) GTEST_SKIP() << "it has run in a process of its own";
        ASSERT_TRUE(WriteWholeFile(ProgramFolder() + "CorpActs.inf", "19691231\nSPL,2/1\n")); // today, where no service tells the time
        quotes.emplace();
        Restart();
    }
    bool Restart() { // without a last save, as after a crash
        manager.reset();
        return manager.emplace(path).Load();
    }
    void Quote(std::map<int32_t, double> values, bool tell = true) {
        values.insert({IQuote::FIELD_ASK_CHANGED, 1});
        quotes->Send("XYZ", values, tell);
    }
    void Last(double price, bool tell = true) { Quote({{IQuote::FIELD_LAST, price}}, tell); }
    AlarmId Add(const CAlarm& alarm, const char* symbol = "XYZ") { return manager->AddAlarm(symbol, alarm); }
    std::string FiredAt(AlarmId id) const { return manager->Find(id)->IsPending() ? "pending" : manager->Find(id)->TriggerValueText(""); }
    std::vector<AlarmState> States() const {
        std::vector<AlarmState> states;
        for (const CAlarm& alarm : AllAlarms(*manager)) states.push_back(alarm.m_state);
        return states;
    }

    const std::string path = TempFolder() + "user/Alerts.dat";
    std::optional<ScriptedQuotes> quotes;
    std::optional<CAlarmManager> manager;
};

using enum AlarmState;

} // namespace

TEST_F(Alarms, FireOnceAtTheFirstValueThatReachesTheTarget) {
    const AlarmId touched = Add(AlarmAt(kAtOrAbove, "20.06")), passed = Add(AlarmAt(kAtOrAbove, "20.10"), "xyz");
    const AlarmId below = Add(AlarmAt(kAtOrBelow, "19'4", Snap::Last, 3)), far = Add(AlarmAt(kAtOrAbove, "20.31"));
    const AlarmId net = Add(AlarmAt(kAtOrBelow, "-0.30", Snap::Net));
    EXPECT_EQ(manager->Symbols().size(), 1u);
    Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_PREVIOUS_CLOSE, 20}});
    for (const double price : {20.0599, 20.06, 20.12, 20.30, 19.5, 19.25, 20.0}) Last(price, false);
    quotes->Tell();
    EXPECT_THAT((std::vector{FiredAt(touched), FiredAt(passed), FiredAt(below), FiredAt(far), FiredAt(net)}),
                ElementsAre("20.06", "20.12", "19'4", "pending", "-0.50"));
    Last(20.2);
    EXPECT_EQ(FiredAt(touched), "20.06");
}

TEST_F(Alarms, AreJudgedOnlyByValuesThatArriveAfterArming) {
    const AlarmId keeper = Add(AlarmAt(kAtOrAbove, "99")), early = Add(AlarmAt(kAtOrAbove, "21"));
    Last(22, false);
    const AlarmId late = Add(AlarmAt(kAtOrAbove, "21"));
    Quote({{IQuote::FIELD_BID, 21.9}});
    EXPECT_THAT((std::vector{FiredAt(early), FiredAt(late)}), ElementsAre("22.00", "pending"));

    manager->Rearm(*manager->Find(early));
    EXPECT_EQ(manager->Find(early)->m_tTriggered, ETime());
    Quote({{IQuote::FIELD_ASK_CHANGED, 0}}); // the whole record, as after a reconnect
    EXPECT_THAT(manager->Fired(), ElementsAre(early, late));

    manager->MarkSeen(early);
    manager->DeleteAllPending(); // what has fired stays, seen or not, as the list shows it
    EXPECT_EQ(manager->Find(keeper), nullptr);
    EXPECT_THAT(States(), ElementsAre(kSeen, kFired));
    manager->DeleteAlarms(manager->Select(false));
    EXPECT_THAT(manager->Symbols(), IsEmpty());
}

TEST_F(Alarms, CompareThePricesOfOneContractOnly) {
    const AlarmId above = Add(AlarmAt(kAtOrAbove, "85"), "ES 1!"), below = Add(AlarmAt(kAtOrBelow, "83"), "ES 1!");
    const auto price = [&](const char* contract, double last) {
        quotes->manager.quotes.at("ES 1!").quote->texts[IQuote::FIELD_DESCRIPTION] = contract;
        quotes->Send("ES 1!", {{IQuote::FIELD_LAST, last}, {IQuote::FIELD_ASK_CHANGED, 1}});
    };
    price("ES DEC 2012", 84);
    price("ES MAR 2013", 85.1);
    manager->Rearm(*manager->Find(above)); // by OK in its dialog
    price("ES MAR 2013", 85.2);
    EXPECT_THAT((std::vector{FiredAt(above), FiredAt(below)}), ElementsAre("pending", "pending"));
    for (const double last : {84.9, 85.0, 82.9}) price("ES MAR 2013", last);
    EXPECT_THAT((std::vector{FiredAt(above), FiredAt(below)}), ElementsAre("85.00", "82.90"));

    // It rolls while the program is off, so the first quote is the next contract's.
    Add(AlarmAt(kAtOrAbove, "86"), "ES 1!");
    EndTurn();
    manager.reset();
    SnapshotSet* window = pArkwellClient->CreateSnapshotSet("ES 1!");
    window->Init();
    price("ES JUN 2013", 87);
    Restart();
    pArkwellClient->DeleteSnapshotSet(window);
    price("ES JUN 2013", 88);
    EndTurn();
    Restart();
    price("ES JUN 2013", 87.5);
    EXPECT_THAT(States(), Contains(kPending));
    for (const double last : {85.9, 86.0}) price("ES JUN 2013", last);
    EXPECT_THAT(States(), Not(Contains(kPending)));
}

TEST_F(Alarms, EndWithTheContractThatTheyWereSetFor) {
    const char* put = "O:AAA 12C10";
    const auto price = [&](double last, int expiry) {
        quotes->Send(put, {{IQuote::FIELD_LAST, last}, {IQuote::FIELD_EXPIRATION_DATE, expiry}, {IQuote::FIELD_ASK_CHANGED, 1}});
    };
    Add(AlarmAt(kAtOrBelow, "3"), put);
    price(4, 20990115);
    EndTurn();
    manager.reset();
    price(2, 21000115); // by now the name means the next one
    Restart();
    const AlarmId next = Add(AlarmAt(kAtOrBelow, "1"), put);
    price(0.5, 21000115);
    EXPECT_THAT(States(), ElementsAre(kPending, kFired));
    EXPECT_TRUE(AllAlarms(*manager).front().m_isOver);

    manager->DeleteAlarms({next});
    EndTurn();
    Restart();
    price(0.4, 21000115);
    EXPECT_THAT(States(), ElementsAre(kPending));

    const AlarmId past = Add(AlarmAt(kAtOrBelow, "3"), "O:AAA 12C20");
    quotes->Send("O:AAA 12C20", {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_EXPIRATION_DATE, 19690117}, {IQuote::FIELD_ASK_CHANGED, 1}});
    manager->Trigger(past);
    EXPECT_EQ(FiredAt(past), "pending");
}

TEST_F(Alarms, FollowASplit) {
    struct Hearing : FrameCalls {
        Hearing() { SetFrame(this); }
        ~Hearing() override { SetFrame(nullptr); }
        void TellLater(const std::string& text) override { told += text; }
        std::string told;
    } frame;
    CAlarmSymbol stock{"SPL", "", {{1, AlarmAt(kAtOrBelow, "135")}, {2, AlarmAt(kAtOrAbove, "1000", Snap::Volume, kPriceCommas)}}};
    CAlarmSymbol option{"NYSE:SPL FI", "", {{3, AlarmAt(kAtOrAbove, "40")}}};
    for (CAlarmSymbol* symbol : {&stock, &option})
        for (auto& [id, alarm] : symbol->m_alarms) alarm.m_countedOn = pArkwellClient->GetServerETime().GetDate() - ETime::kDay;
    ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&stock, &option}));
    for (int start = 0; start < 2; ++start) {
        Restart();
        quotes->Send("SPL", {{IQuote::FIELD_LAST, 88}, {IQuote::FIELD_ASK_CHANGED, 1}});
        EndTurn();
    }
    std::vector<CAlarm> alarms = AllAlarms(*manager);
    std::ranges::sort(alarms, {}, &CAlarm::Target);
    EXPECT_THAT(States(), Each(kPending));
    EXPECT_THAT(alarms, ElementsAre(Field(&CAlarm::m_isOver, true), Property(&CAlarm::Target, 67.5), Property(&CAlarm::Target, 1000)));
    EXPECT_EQ(frame.told, "SPL has been split, and SPL FI names another option now.\nYour alert on it has ended. Please set it anew."
                          "SPL has been split, and the target of your alert with it.\nBefore: Last <= 135.00\nNow: 67.50");

    // One that had fired before counts as it did then when it is armed again.
    CAlarm fired = AlarmAt(kAtOrAbove, "190");
    fired.m_state = kSeen;
    fired.m_tTriggered = pArkwellClient->GetServerETime(); // seen this morning
    fired.m_countedOn = fired.m_tTriggered.GetDate() - ETime::kDay;
    stock.m_alarms = {{1, fired}};
    ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&stock}));
    Restart();
    manager->Rearm(AllAlarms(*manager).front());
    EXPECT_EQ(AllAlarms(*manager).front().Target(), 95);

    for (const char* symbol : {"SPL", "NYSE:SPL FJ"}) { // set since midnight, in today's shares and for today's option
        const AlarmId added = manager->AddAlarm(symbol, AlarmAt(kAtOrAbove, "95"));
        quotes->Send(GetSymbolWithoutPrefix(symbol), {{IQuote::FIELD_LAST, 40}});
        EndTurn();
        EXPECT_EQ(manager->Find(added)->Target(), 95);
        EXPECT_FALSE(manager->Find(added)->m_isOver);
    }

    // Until the open the quote tells Friday's prices.
    const AlarmId high = manager->AddAlarm("SPL", AlarmAt(kAtOrAbove, "95", Snap::YearHigh));
    const auto tell = [&](double value, int day) {
        quotes->Send("SPL", {{IQuote::FIELD_LAST, value}, {IQuote::FIELD_YEAR_HIGH, value}, {IQuote::FIELD_TRADING_DAY, day}});
        EndTurn();
    };
    tell(187.31, 19691230);
    EXPECT_EQ(FiredAt(high), "pending");
    tell(95.5, 19691231);
    EXPECT_EQ(FiredAt(high), "95.50");
}

TEST_F(Alarms, CountLargeVolumesAndIgnoreWhatIsMissingOrClearedDown) {
    const AlarmId volume = Add(AlarmAt(kAtOrAbove, "3,000,000,000", Snap::Volume, kPriceCommas));
    const AlarmId bid = Add(AlarmAt(kAtOrBelow, "5", Snap::Bid)), last = Add(AlarmAt(kAtOrBelow, "5"));
    Quote({{IQuote::FIELD_TOTAL_VOLUME, 2.5e9}});
    EXPECT_THAT(manager->Fired(), IsEmpty());
    Quote({{IQuote::FIELD_TOTAL_VOLUME, 3.1e9}});
    EXPECT_EQ(FiredAt(volume), "3,100,000,000");

    manager->Trigger(bid);
    EXPECT_EQ(FiredAt(bid), "pending");
    Quote({{IQuote::FIELD_BID, 7}});
    EXPECT_EQ(FiredAt(bid), "7.00");

    quotes->globals.m_bEnable_TurnCleardownFilterOn = quotes->globals.m_abClearField[Snap::Last] = 1;
    Last(4);
    EXPECT_EQ(FiredAt(last), "pending");
}

TEST_F(Alarms, OutlastACrashInEachState) {
    CAlarm mailed = AlarmAt(kAtOrAbove, "10");
    mailed.m_dwEvent = ALARM_EVENT_EMAIL | ALARM_EVENT_SOUND | ALARM_EVENT_EXTRA;
    mailed.m_strComment = "comment", mailed.m_strSound = "a.wav", mailed.m_strEmailMemo = "memo", mailed.m_strWorkspace = "w.rws";
    Add(AlarmAt(kAtOrAbove, "30"));
    Add(mailed);
    const AlarmId seen = Add(AlarmAt(kAtOrAbove, "11"));
    const std::string refused = "?" + std::string(300, 'X'); // gets no quote
    Add(AlarmAt(kAtOrAbove, "1"), refused.c_str());
    Last(20);
    manager->MarkSeen(seen);
    std::vector<CAlarm> before = AllAlarms(*manager);
    EndTurn();
    EXPECT_FALSE(manager->IsModified());

    ASSERT_TRUE(Restart());
    std::vector<CAlarm> after = AllAlarms(*manager);
    for (auto* alarms : {&before, &after})
        for (CAlarm& alarm : *alarms) alarm.m_id = 0;
    EXPECT_THAT(after, UnorderedElementsAreArray(before));
    EXPECT_EQ(manager->Symbols().front()->m_strExpr, refused);
    EXPECT_EQ(manager->OwingMail().size(), 1u);

    // The target is passed while the program is off, and a window has the quote before the alerts are loaded.
    manager.reset();
    SnapshotSet* window = pArkwellClient->CreateSnapshotSet("XYZ");
    window->Init();
    Last(31);
    Restart();
    EXPECT_EQ(manager->Fired().size(), 2u);
    pArkwellClient->DeleteSnapshotSet(window);
}

TEST_F(Alarms, KeepTheNameOfTheirCompanyInEachState) {
    for (const AlarmState state : {kPending, kFired, kSeen}) {
        CAlarmSymbol symbol{"XYZ", "XYZ Corporation"};
        symbol.m_alarms.emplace(1, CAlarm{.m_state = state});
        ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&symbol}));
        EXPECT_EQ(ReadAlarmFile(path).symbols.at(0).title, symbol.m_strTitle) << int(state);
    }
}

TEST_F(Alarms, ExpireByTheirDaysButNeverUnseen) {
    const ETime now = pArkwellClient->GetServerETime(), yesterday = now - ETime::kDay;
    CAlarmSymbol symbol{"XYZ"};
    for (const AlarmState state : {kPending, kFired, kSeen})
        for (const ETime time : {yesterday, now})
            symbol.m_alarms.emplace(AlarmId(symbol.m_alarms.size()),
                                    CAlarm{.m_state = state, .m_tCreated = time, .m_tTriggered = state == kPending ? 0 : time});
    ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&symbol}));
    Restart();
    EXPECT_THAT(States(), ElementsAre(kPending, kPending, kFired, kFired, kSeen));
    for (const int32_t days : {1, 0}) { // what has gone doesn't come back with another setting
        Prefs().m_alertState = {days, 2 * days, 1};
        Restart();
        EXPECT_THAT(States(), ElementsAre(kPending, kFired, kFired, kSeen, kSeen));
        EndTurn();
    }
}

TEST_F(Alarms, SetAtTheDaysHighAwaitTheNextOneOverARestart) {
    Add(AlarmAt(kAtOrAbove, "99", Snap::High)); // so that the quote is known
    Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_HIGH, 20.5}});
    for (const char* target : {"20.45", "20.50", "21"}) Add(AlarmAt(kAtOrAbove, target, Snap::High));
    EndTurn();
    const auto fired = [&](double high, bool editsComments = false) {
        manager.reset();
        quotes.emplace(); // which knows no quote yet
        Restart();
        if (editsComments)
            for (const AlarmId id : manager->Select(true)) manager->Rearm(*manager->Find(id));
        EndTurn();
        Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_HIGH, high}});
        return manager->Fired().size();
    };
    EXPECT_EQ(fired(20.5), 0u);
    EXPECT_EQ(fired(20.5, true), 0u);
    EXPECT_EQ(fired(21), 3u);
}

TEST_F(Alarms, SetAtTheDaysHighAwaitTheNextOneUntilTheExchangesMidnight) {
    struct Case {
        int16_t field;
        uint32_t hours; // since he set it
        bool fires;
    };
    SetDisplayTimeZone(9 * 60); // his own midnight was nine hours ago
    for (const auto& [field, hours, fires] : {Case{Snap::High, 10, false}, {Snap::High, 24, true}, {Snap::YearHigh, 24, false}}) {
        CAlarm alarm = AlarmAt(kAtOrAbove, "20.50", field);
        alarm.m_tCreated = pArkwellClient->GetServerETime() - hours * ETime::kHour;
        alarm.m_awaitedExtreme = AwaitedExtreme::kNext;
        alarm.m_dwExtreme = alarm.m_dwTarget;
        CAlarmSymbol symbol{"XYZ"};
        symbol.m_alarms.emplace(AlarmId(1), alarm);
        ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&symbol}));
        Restart();
        EndTurn();
        Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_HIGH, 20.5}, {IQuote::FIELD_YEAR_HIGH, 20.5}});
        EXPECT_EQ(manager->Fired().size(), size_t(fires)) << field << " " << hours;
    }
    SetDisplayTimeZone(-5 * 60);
}

TEST_F(Alarms, OnAYearsHighAwaitANewOneWhileTheOldOnesLeaveTheYear) {
    const auto fired = [&](double high, bool tell = true) {
        Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_YEAR_HIGH, high}}, tell);
        return manager->Fired().size();
    };
    Add(AlarmAt(kAtOrAbove, "99", Snap::YearHigh)); // so that the quote is known
    fired(41.5);
    Add(AlarmAt(kAtOrAbove, "30", Snap::YearHigh));
    EXPECT_EQ(fired(41), 0u);
    EXPECT_EQ(fired(40.5), 0u);
    fired(40.4, false);
    Add(AlarmAt(kAtOrAbove, "99")); // judges what has arrived so far
    EXPECT_EQ(manager->Fired().size(), 0u);
    EXPECT_EQ(fired(40.6), 1u) << "a new one";
}

TEST_F(Alarms, RearmedOnAHighAwaitTheNextOneAlsoWhenTheQuoteIsNewlyAskedFor) {
    const AlarmId id = Add(AlarmAt(kAtOrAbove, "20.50", Snap::High));
    const auto isFired = [&](double high) {
        Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_HIGH, high}});
        return !manager->Find(id)->IsPending();
    };
    EXPECT_TRUE(isFired(20.5));
    EndTurn();
    manager.reset();
    quotes.emplace();
    Restart();
    manager->Rearm(*manager->Find(id));
    EndTurn();
    EXPECT_FALSE(isFired(21)) << "it has risen since";
    EndTurn();
    manager.reset();
    quotes.emplace();
    Restart();
    EXPECT_FALSE(isFired(21));
    EXPECT_TRUE(isFired(21.5));
}

TEST_F(Alarms, RearmedBeforeTheDaysFirstTradeFireAtItsHigh) {
    const auto quote = [&](double price, int volume) {
        Quote({{IQuote::FIELD_LAST, price},
               {IQuote::FIELD_OPEN, price},
               {IQuote::FIELD_HIGH, price},
               {IQuote::FIELD_TOTAL_VOLUME, volume},
               {IQuote::FIELD_TICK_VOLUME, volume / 100}});
    };
    Add(AlarmAt(kAtOrAbove, "99", Snap::High)); // so that the quote is known
    const AlarmId id = Add(AlarmAt(kAtOrAbove, "20.50", Snap::High));
    quote(20.5, 300);
    EXPECT_EQ(FiredAt(id), "20.50");
    Quote({{IQuote::FIELD_TOTAL_VOLUME, 0}, {IQuote::FIELD_TICK_VOLUME, 0}}); // the next morning
    manager->Rearm(*manager->Find(id));
    Quote({{IQuote::FIELD_BID, 19}});
    EXPECT_EQ(FiredAt(id), "pending");
    quote(21, 100);
    EXPECT_EQ(FiredAt(id), "21.00");
}

TEST_F(Alarms, RearmedDuringAnOutageFireAtTheHighBehindIt) {
    const AlarmId id = Add(AlarmAt(kAtOrAbove, "20.50", Snap::High));
    const auto high = [&](double value) {
        Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_OPEN, 20}, {IQuote::FIELD_HIGH, value}});
        return FiredAt(id);
    };
    EXPECT_EQ(high(20.5), "20.50");
    EndTurn();
    manager.reset();
    quotes.emplace();
    quotes->globals.m_tsClockOffset = -3 * 3600;
    Restart();
    manager->Rearm(*manager->Find(id));
    quotes->globals.m_tsClockOffset = 0;
    EXPECT_EQ(high(22), "22.00");
}

TEST_F(Alarms, FireAtAYearsHighThatHasGoneBackAndComesAgain) {
    const auto year = [&](double high) { Quote({{IQuote::FIELD_LAST, 20}, {IQuote::FIELD_YEAR_HIGH, high}}); };
    Add(AlarmAt(kAtOrAbove, "99", Snap::YearHigh));
    year(20.5);
    const AlarmId id = Add(AlarmAt(kAtOrAbove, "20.50", Snap::YearHigh));
    EndTurn();
    Restart();
    year(20.5);
    EXPECT_EQ(FiredAt(id), "pending");
    year(20.1); // the old one is more than a year ago
    year(20.5);
    EXPECT_EQ(FiredAt(id), "20.50");
}

TEST_F(Alarms, SetAtAYearsHighOnASplitsMorningAwaitTheNextOne) {
    const auto fires = [&](double high, int day) {
        quotes->Send("SPL", {{IQuote::FIELD_LAST, high},
                             {IQuote::FIELD_ASK_CHANGED, 1},
                             {IQuote::FIELD_YEAR_HIGH, high},
                             {IQuote::FIELD_BASE_CODE, 'm'}, // two decimals
                             {IQuote::FIELD_TRADING_DAY, day}});
        EndTurn();
        return !manager->Fired().empty();
    };
    Add(AlarmAt(kAtOrAbove, "999", Snap::YearHigh), "SPL"); // so that the quote is known
    // Half of the second one lies between two prices.
    for (const auto& [old, proposed, halved] : {std::tuple(187.30, "93.65", 93.65), {187.31, "93.66", 93.66}}) {
        fires(old, 19691230);
        const AlarmId id = Add(AlarmAt(kAtOrAbove, proposed, Snap::YearHigh), "SPL");
        EXPECT_FALSE(fires(old, 19691230));
        EXPECT_FALSE(fires(halved, 19691231)) << old;
        EXPECT_TRUE(fires(halved + 0.05, 19691231));
        manager->DeleteAlarms({id});
    }

    // Also when the old quote comes once more, at a start. Divided as numbers, this half would be a little less.
    fires(16.83, 19691230);
    Add(AlarmAt(kAtOrAbove, "8.41", Snap::YearHigh), "SPL");
    EndTurn();
    Restart();
    EXPECT_FALSE(fires(16.83, 19691230));
    EXPECT_TRUE(fires(8.43, 19691231));

    CAlarm friday = AlarmAt(kAtOrAbove, "187.31", Snap::YearHigh);
    friday.m_countedOn = pArkwellClient->GetServerETime().GetDate() - ETime::kDay;
    friday.m_awaitedExtreme = AwaitedExtreme::kNext;
    friday.m_dwExtreme = friday.m_dwTarget;
    const CAlarmSymbol stock{"SPL", "", {{1, friday}}};
    fires(187.31, 19691230);
    ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&stock}));
    Restart();
    EXPECT_FALSE(fires(187.31, 19691230));
    EXPECT_FALSE(fires(93.66, 19691231));
    EXPECT_TRUE(fires(93.67, 19691231));
}

TEST_F(Alarms, ExpireByTheDayThatTheUserSees) {
    const ETime now = pArkwellClient->GetServerETime(); // seven in the evening
    CAlarmSymbol symbol{"XYZ"};
    for (const uint32_t hours : {1, 10})
        symbol.m_alarms.emplace(AlarmId(hours), CAlarm{.m_state = kPending, .m_tCreated = now - hours * ETime::kHour});
    ASSERT_TRUE(WriteAlarmFile(path, std::vector<const CAlarmSymbol*>{&symbol}));
    Prefs().m_alertState = {1, 1, 1};
    Restart();
    EXPECT_THAT(States(), ElementsAre(kPending, kPending));
    SetDisplayTimeZone(9 * 60); // nine in the morning in Tokyo
    Restart();
    SetDisplayTimeZone(-5 * 60);
    EXPECT_THAT(States(), ElementsAre(kPending));
}

TEST_F(Alarms, ADamagedFileIsReadAsFarAsItGoesAndKept) {
    for (const char* target : {"1", "2", "3"}) Add(AlarmAt(kAtOrBelow, target));
    EndTurn();
    const std::string whole = FileText(path);
    size_t most = 0;
    for (size_t length = 0; length < whole.size(); length += 5) {
        ASSERT_TRUE(WriteWholeFile(path, whole.substr(0, length)));
        ASSERT_FALSE(Restart()) << length;
        EXPECT_EQ(FileText(manager->BackupPath()), whole.substr(0, length));
        const std::vector<CAlarm> alarms = AllAlarms(*manager);
        EXPECT_GE(alarms.size(), std::exchange(most, alarms.size()));
        for (size_t i = 0; i < alarms.size(); ++i) EXPECT_EQ(alarms[i].Target(), double(i + 1));
    }
    EXPECT_EQ(most, 3u);

    for (size_t place = 0; place < whole.size() / 3; ++place) { // counts of 2^31 among them
        std::string damaged = whole;
        damaged[place] = '\x7F';
        ASSERT_TRUE(WriteWholeFile(path, damaged));
        for (const StoredAlarmSymbol& symbol : ReadAlarmFile(path).symbols) EXPECT_LE(symbol.alarms.size(), 3u);
    }
}

TEST_F(Alarms, AFailedSaveIsTriedAgain) {
    ASSERT_TRUE(CreateFolders(path + "/in the way"));
    Add(AlarmAt(kAtOrBelow, "1"));
    EndTurn();
    EXPECT_TRUE(manager->HasFailedToSave());
    Shell("rm -r " + Quoted(path));
    manager->RetryWhatFailed();
    EndTurn();
    EXPECT_FALSE(manager->HasFailedToSave());
    Restart();
    EXPECT_THAT(States(), ElementsAre(kPending));
}

TEST(Alarm, TakesOnlyTargetsThatFit) {
    const std::tuple<int16_t, uint8_t, const char*, const char*> cases[] = {{Snap::Last, kPriceDecimal2, " -1,234.5 ", "-1234.50"},
                                                                            {Snap::Last, kPriceDecimal2, "", nullptr},
                                                                            {Snap::Last, kPriceDecimal2, "12abc", nullptr},
                                                                            {Snap::Last, kPriceDecimal4, "214749", nullptr},
                                                                            {Snap::Volume, kPriceCommas, "4294967295", "4,294,967,295"},
                                                                            {Snap::Volume, kPriceCommas, "4294967296", nullptr},
                                                                            {Snap::Volume, kPriceCommas, "-5", nullptr},
                                                                            {Snap::Volume, kPriceCommas, "443.55k", "443,550"},
                                                                            {Snap::Volume, kPriceCommas, "5 B", nullptr},
                                                                            {Snap::Last, kPriceDecimal2, "5K", nullptr}};
    for (const auto& [field, type, typed, shown] : cases) {
        CAlarm alarm{.m_nField = field, .m_nPriceType = type};
        EXPECT_EQ(alarm.SetTarget(typed) ? alarm.TargetText("") : "refused", shown ? shown : "refused") << typed;
    }
}

TEST(Alarm, ABondTakesADecimalOnlyWhereItHasAPrice) {
    constexpr uint8_t k32nds = 5;
    const std::pair<const char*, const char*> cases[] = {{"126'30", "126'30"},    {"126 30", "126'30"}, {"126.5", "126'16"},
                                                         {"126.03125", "126'01"}, {"127", "127'0"},     {"126.30", nullptr},
                                                         {"127.05", nullptr},     {"126-30", nullptr}};
    for (const auto& [typed, shown] : cases) {
        CAlarm alarm{.m_nField = Snap::Last, .m_nCondition = kAtOrBelow, .m_nPriceType = k32nds};
        const auto complaint = CheckTarget(typed, alarm);
        EXPECT_EQ(complaint ? complaint->text : alarm.TargetText(""),
                  shown ? shown : "Enter the target in fractions, such as 100'16 or 100 1/2.")
            << typed;
    }
}

TEST(Alarm, NeverFiresSoonerThanTyped) {
    const std::tuple<AlarmCondition, const char*, const char*> cases[] = {
        {kAtOrBelow, "17.405", "17.40"}, {kAtOrAbove, "17.401", "17.41"}, {kAtOrBelow, "-0.001", "-0.01"}, {kAtOrAbove, "17.41", "17.41"}};
    for (const auto& [condition, typed, shown] : cases) EXPECT_EQ(AlarmAt(condition, typed).TargetText(""), shown) << typed;
    const std::pair<double, AlarmCondition> sides[] = {{17.40, kAtOrAbove}, {17.41, kAtOrBelow}};
    for (const auto& [present, side] : sides) EXPECT_EQ(AlarmAt(kAtOrAbove, "17.405").SideOf("17.405", present), side) << present;
}

TEST(Alarm, StaysAStopWhenItIsRaisedCloseToThePrice) {
    const std::tuple<const char*, double, double, AlarmCondition> cases[] = {{"45.00", 45.10, 44.80, kAtOrBelow},
                                                                             {"45.00", 45.10, 45.20, kAtOrBelow},
                                                                             {"45.00", 44.90, 44.80, kAtOrAbove},
                                                                             {"50.00", 45.10, 45.10, kAtOrAbove}};
    for (const auto& [typed, seen, present, side] : cases)
        EXPECT_EQ(SideOfChanged(AlarmAt(kAtOrBelow, "44.50"), typed, seen, present), side) << typed << " at " << present;
}

TEST(Alarm, WaitsForALargeTradeThoughTheLastOneWasLarger) {
    const std::pair<int16_t, AlarmCondition> sides[] = {
        {Snap::TradeSize, kAtOrAbove}, {Snap::BestAskSize, kAtOrAbove}, {Snap::Volume, kAtOrAbove}, {Snap::AverageTradeSize, kAtOrBelow}};
    for (const auto& [field, side] : sides) EXPECT_EQ(CAlarm{.m_nField = field}.SideOf("1000", 2200), side) << field;
}

TEST(Alarm, SetAtTheDaysLowWaitsForALowerOne) {
    const std::pair<int16_t, AlarmCondition> sides[] = {{Snap::Low, kAtOrBelow}, {Snap::High, kAtOrAbove}, {Snap::Last, kAtOrAbove}};
    for (const auto& [field, side] : sides) {
        const CAlarm alarm{.m_nField = field, .m_nPriceType = kPriceDecimal2};
        EXPECT_EQ(alarm.SideOf("17.40", 17.40), side) << field;
    }
}

TEST(Alarm, TellsWhatMayBeOverlookedInItsTarget) {
    constexpr AlarmId kNew = 0, kStored = 7;
    const struct {
        AlarmId id;
        int16_t field;
        AlarmCondition condition;
        const char* typed;
        std::optional<double> present, shown;
        const char* caution;
    } cases[] = {
        {kNew, Snap::Last, kAtOrAbove, "314.99", 105, 105, ""},
        {kNew, Snap::Last, kAtOrAbove, "315", 105, 105, "The alert's target is far away: Last of IBM is 105.00."},
        {kStored, Snap::Last, kAtOrBelow, "35", 105, 105, "The alert's target is far away: Last of IBM is 105.00."},
        {kNew, Snap::Last, kAtOrBelow, "35.01", 105, 105, ""},
        {kNew, Snap::Last, kAtOrAbove, "315", {}, {}, ""},
        {kNew, Snap::Bid, kAtOrAbove, "315", 105, 105, ""},
        {kNew, Snap::Net, kAtOrAbove, "9.99", 0.5, 0.5, ""},
        {kNew, Snap::Net, kAtOrAbove, "105", -0.5, -0.5, "The alert's target is far away: Net of IBM is -0.50."},
        {kNew, Snap::Net, kAtOrAbove, "11", 4, 4, ""},
        // Before the open
        {kNew, Snap::Last, kAtOrBelow, "100", 101, 99, "IBM is at 101.00 by now, so this alert waits for a fall."},
        {kNew, Snap::Last, kAtOrAbove, "100", 99, 101, "IBM is at 99.00 by now, so this alert waits for a rise."},
        {kNew, Snap::Last, kAtOrAbove, "100", 101, 99, ""}, // which he has chosen himself
        {kNew, Snap::Last, kAtOrBelow, "100", 98, 99, ""},
        {kNew, Snap::Last, kAtOrBelow, "100", 350, 99, "IBM is at 350.00 by now, so this alert waits for a fall."},
        {kStored, Snap::Last, kAtOrBelow, "100", 101, 99, ""},
    };
    for (const auto& [id, field, condition, typed, present, shown, caution] : cases) {
        CAlarm alarm = AlarmAt(condition, typed, field);
        alarm.m_id = id;
        const AlarmCheck check{.symbol = "IBM", .presentValue = present, .shownValue = shown};
        EXPECT_EQ(CautionAboutTarget(typed, alarm, check), caution) << typed << " at " << present.value_or(0);
    }
}

TEST(Alarm, TakesAndTellsMoneyInFullThoughItsQuoteCountsThousands) {
    const struct {
        int16_t field;
        const char* typed;
        std::optional<int64_t> target;
        const char* told;
    } cases[] = {{Snap::DayValue, "109.5M", 109500, "109,500,000"},
                 {Snap::DayValue, "109,114k", 109114, "109,114,000"},
                 {Snap::DayValue, "109,114,000", 109114, "109,114,000"},
                 {Snap::DayValue, "4294967295000", UINT32_MAX, "4,294,967,295,000"},
                 {Snap::DayValue, "4294967296000", {}, ""},
                 {Snap::DayValue, "-5M", {}, ""},
                 {Snap::MoneyFlow, "-5000", -5, "-5,000"},
                 {Snap::MoneyFlow, "-1.25M", -1250, "-1,250,000"},
                 {Snap::MoneyFlow, "-3,000B", {}, ""},
                 {Snap::ValueAtBid, "2.5b", 2500000, "2,500,000,000"},
                 {Snap::ValueAtAsk, "443.50K", 444, "444,000"},
                 {Snap::UpValue, "7000", 7, "7,000"},
                 {Snap::DownValue, "7M", 7000, "7,000,000"},
                 {Snap::UpVolume, "7000", 7000, "7,000"}};
    for (const auto& [field, typed, target, told] : cases) {
        CAlarm alarm{.m_nField = field, .m_nCondition = kAtOrAbove, .m_nPriceType = kPriceCommas};
        ASSERT_EQ(alarm.SetTarget(typed), target.has_value()) << typed;
        if (!target) continue;
        EXPECT_EQ(alarm.Target(), double(*target)) << typed;
        EXPECT_EQ(alarm.TargetText(""), told);
        alarm.SetTriggerValue(double(*target));
        EXPECT_EQ(alarm.TriggerValueText(""), told);
    }
}

TEST(AlarmText, TellsAnAlertInItsMailAndInTheDump) {
    CAlarm alarm = AlarmAt(kAtOrBelow, "20.5");
    alarm.m_state = kSeen, alarm.m_strComment = "100%s", alarm.m_dwEvent = ALARM_EVENT_DIALOG | ALARM_EVENT_EMAIL;
    alarm.m_tTriggered.SetYMD(2012, 3, 7), alarm.m_tTriggered.SetHMS(11, 1, 30), alarm.SetTriggerValue(20.49);
    const CAlarmSymbol symbol{"ES H2&", "Future", {{1, alarm}, {2, AlarmAt(kAtOrAbove, "1")}}};
    const MailMessage mail = BuildAlarmMail(symbol, alarm);
    EXPECT_EQ(mail.subject, "Ravolt(tm) Alarm! ES H2& Last <= 20.50 at 03/07/2012 11:01:30  100%s");
    EXPECT_THAT(mail.body, AllOf(StartsWith("Desc: ES H2& Last <= 20.50 at 03/07/2012 11:01:30  100%s\nLink: http"),
                                 EndsWith("symbols=ES%20H2%26\n")));
    EXPECT_THAT(
        DumpToText({&symbol}),
        StartsWith("SECTION = TRIGGEREDALERTS\r\n\r\n\r\n\r\nEXPR=ES H2&\r\nTITLE=Future\r\nALERTFIELD = Last\r\nALERTWHEN = ATORBELOW\r\n"
                   "TARGET = 20.50\r\nONTRIGGERDO = POPUPDIALOG + EMAIL\r\nWORKSPACE = \r\nDATETIME = \r\nTRIGGER = 20.49\r\n"
                   "DATETIMETRIGGERED = 2012/03/07 11:01:30\r\nSOUND = \r\nEMAILRECIPS = \r\nEMAILMEMO = \r\nCOMMENT = 100%s\r\n"
                   "SOUNDALERT = NO\r\nDIALOGALERT = YES\r\nEMAILALERT = YES\r\nTRIGGERED = YES\r\n"
                   "\r\n\r\nSECTION = UNTRIGGEREDALERTS\r\n\r\n\r\n\r\nEXPR=ES H2&\r\n"));
}
