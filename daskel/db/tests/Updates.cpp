// The database by itself: no subscriptions, no sockets.
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/db/ND.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/tables/DkTables.h"

#include <gmock/gmock.h>

namespace {

struct Listener : RecordAudience {
    uint32_t Interest(const DerivedNames& names, InterestMode) const override {
        return names.symbol == "IBM" ? interest::SymbolEntry | interest::SymbolSocket : names.symbol == "XYZ" ? interest::SymbolSocket : 0u;
    }
    void Updated(const CDBBase& record, const CDBBase&, uint32_t, UpdateMode) override { updated.push_back(record.GetSymbol()); }
    void Stored(std::string_view symbol) override { stored.emplace_back(symbol); }
    void Removed(std::string_view symbol) override { removed.emplace_back(symbol); }

    std::vector<std::string> updated, stored, removed;
};

} // namespace

TEST(Database, TellsItsAudienceWhatHasChanged) {
    const CCmdLine options;
    const CDkTables tables;
    const FeedState feed;
    CRecDiag counters;
    CND db(tables, feed, counters);
    const auto trade = [&](const char* symbol) {
        CLastRecType record;
        record.AddByteField(fields::Letter, 'B');
        record.AddStringField(fields::Key, symbol);
        record.AddStringField(fields::Status, "B@@@@H");
        record.AddDoubleField(fields::Last, 12.5);
        db.HandleTypedRecord(record.FieldArea(), kFromLink);
    };
    trade("IBM"); // nobody listens yet

    Listener listener;
    db.SetAudience(&listener);
    for (const char* symbol : {"IBM", "XYZ", "ABC", "IBM"}) trade(symbol);
    EXPECT_THAT(listener.updated, testing::ElementsAre("IBM", "XYZ", "IBM"));
    EXPECT_THAT(listener.stored, testing::ElementsAre("IBM", "IBM"));
    EXPECT_EQ(db.TotalCount(), 1);
    EXPECT_EQ(db.FindQuote("IBM")->issue.tickCount, 1); // the first made the record
    EXPECT_TRUE(db.RemoveRecord("IBM", kStock));
    EXPECT_FALSE(db.RemoveRecord("XYZ", kStock));
    EXPECT_THAT(listener.removed, testing::ElementsAre("IBM"));
}
