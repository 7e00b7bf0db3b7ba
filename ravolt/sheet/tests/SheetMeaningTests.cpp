#include "ravolt/quotes/QuoteRecord.h"
#include "ravolt/sheet/SheetMeaning.h"

#include <gtest/gtest.h>

TEST(SheetMeaning, FollowsWhatHeHasDone) {
    using Event = std::function<void(SheetMeaning&)>;
    LiveRows rows([] {});
    const QuoteRecord stock(rows), other(rows);
    const auto key = [](UINT code, bool isCombined = false) -> Event {
        return [=](SheetMeaning& meaning) { meaning.NoteKey(code, isCombined); };
    };
    const auto type = [](const QuoteRecord* row) -> Event { return [=](SheetMeaning& meaning) { meaning.NoteSymbol(row); }; };
    const auto goUpTo = [](const QuoteRecord* row) -> Event { return [=](SheetMeaning& meaning) { meaning.NoteWayUp(row); }; };
    const auto remove = [](const QuoteRecord* row) -> Event { return [=](SheetMeaning& meaning) { meaning.NoteDeletion(row); }; };
    const Event title = &SheetMeaning::NoteTitleClick, row = &SheetMeaning::NoteRowClick, elsewhere = &SheetMeaning::NoteOtherSymbol,
                comment = [&](SheetMeaning&meaning) { meaning.NoteComment(&stock); };
    const struct {
        std::vector<Event> events;
        std::string meaning; // which keys are in doubt, and what he goes on with
    } kCases[] = {
        {{}, ""},
        {{key(VK_RIGHT)}, "Delete F2 "},
        {{key(VK_TAB), key(VK_DOWN)}, "F2 "},
        {{key(VK_LEFT), title, row}, ""},
        {{key(VK_HOME)}, "Delete "},
        {{key(VK_SPACE, true)}, "Delete "},
        {{title}, "Delete "},
        {{title, key(VK_DELETE)}, "Delete "},
        {{title, key(VK_SPACE)}, ""},
        {{type(&stock), key(VK_UP), goUpTo(&stock)}, ""},
        {{type(&stock), key(VK_UP), goUpTo(&other)}, "Delete "},
        {{comment, title, key(VK_RETURN)}, "comment "},
        {{comment, row}, ""},
        {{type(&stock), row, remove(&stock)}, "list "},
        {{type(&stock), remove(&stock), remove(&other)}, ""},
        {{type(&stock), elsewhere, remove(&stock)}, ""},
        {{type(&stock), comment, remove(&stock), remove(&stock)}, ""}, // another one in the same place
        {{type(nullptr), remove(nullptr)}, ""},
    };
    for (const auto& test : kCases) {
        SheetMeaning meaning;
        for (const Event& event : test.events) event(meaning);
        std::string found = meaning.TakeDoubtOfDelete() ? "Delete " : "";
        if (meaning.TakeDoubtOfF2()) found += "F2 ";
        if (meaning.AddsToComment(&stock)) found += "comment ";
        if (meaning.HasTakenBack()) found += "list ";
        EXPECT_EQ(found, test.meaning) << "case " << &test - kCases;
        EXPECT_FALSE(meaning.TakeDoubtOfDelete() || meaning.TakeDoubtOfF2()) << "pressed again, the key is meant";
    }
}
