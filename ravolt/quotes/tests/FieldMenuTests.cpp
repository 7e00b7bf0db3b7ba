#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/Profile.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/LabelledMenu.h"
#include "ravolt/quotes/LiveRows.h"
#include "ravolt/quotes/SelectCleardownFields.h"
#include "ravolt/tests/ScriptedQuotes.h"
#include "tests/support/PageText.h"

#include <gtest/gtest.h>

#include <set>

namespace {

void Gather(const CMenu& menu, std::map<UINT, std::string>& items) {
    for (const CMenu::Item& item : menu.Items()) {
        if (item.popup) {
            EXPECT_GT(item.popup->GetMenuItemCount(), 0) << item.text;
            Gather(*item.popup, items);
        } else {
            EXPECT_TRUE(items.emplace(item.id, item.text).second) << item.text;
        }
    }
}

TEST(FieldMenu, EachCommandMeansTheFieldThatItsItemShowsWithEitherService) {
    ScriptedQuotes quotes;
    const FieldMenu fields{44100, 44500};
    for (const bool zentrik : {true, false}) {
        quotes.globals.m_LogonSettings.UseZentrik = zentrik;
        CMenu menu;
        menu.CreatePopupMenu();
        fields.AppendTo(menu);
        std::map<UINT, std::string> items;
        Gather(menu, items);
        std::set<FieldId> offered;
        for (const auto& [command, text] : items) {
            const QuoteField& field = FindQuoteField(fields.FieldOf(command));
            EXPECT_EQ(text, std::string(field.name) + " (" + field.abbreviation + ")");
            offered.insert(field.id);
        }
        EXPECT_TRUE(offered.contains(Snap::Last) && offered.contains(Field::Comment5) && offered.contains(Field::Risk));
        EXPECT_FALSE(offered.contains(Field::Delta));
        EXPECT_EQ(offered.contains(Snap::ExtendedLast), zentrik);
        EXPECT_EQ(offered.contains(Snap::Sector), !zentrik);
    }
    EXPECT_EQ(fields.FieldOf(44099), Field::None);

    CMenu ofSingleQuote;
    ofSingleQuote.CreatePopupMenu();
    AppendFieldColumn(ofSingleQuote, fields, Field::None);
    std::map<UINT, std::string> items;
    Gather(ofSingleQuote, items);
    for (const auto& [command, text] : items) EXPECT_FALSE(IsCommentField(fields.FieldOf(command))) << text << " would stay empty";
}

TEST(FieldCatalogue, HelpHasTheMeaningOfEachField) {
    std::map<FieldGroup, std::string> tables;
    for (const QuoteField& field : BuiltInQuoteFields()) {
        if (field.flags & QuoteField::kArkwellOnly || field.id == Field::AllOptionFields) continue;
        EXPECT_TRUE(*field.meaning) << field.name;
        const std::string code = *field.abbreviation ? Format(" (%s)", field.abbreviation) : "";
        tables[field.group] += HelpRow(field.name + code, field.meaning);
    }
    std::string page;
    for (const auto& [group, table] : tables) page += Format("<h2>%s</h2>\n<table>\n%s</table>\n", FieldGroupTitle(group), table);
    ExpectInPage("ravolt/help/columns.html", page);
    EXPECT_EQ(FieldHint(Snap::Ticks), "Tick Vol: How many trades there have been today.");
    EXPECT_EQ(FieldHint(Field::None), "");
}

TEST(FieldCatalogue, OldLayoutsHaveOtherNumbers) {
    for (const auto& [stored, field] : {std::pair<FieldId, FieldId>{5, 35}, {-19, -8}, {1024, 32}, {1026, 34}, {1027, 36}, {3, 3}})
        EXPECT_EQ(FieldOfStoredId(stored), field);
    for (const FieldId unknown : std::initializer_list<FieldId>{52, -19, -107, 179, 300, INT16_MIN})
        EXPECT_EQ(FindQuoteField(unknown).id, Field::None);
}

TEST(CleardownFields, StoredNamesCountOnlyAsWholeItems) {
    ScriptedQuotes quotes;
    const auto& cleared = quotes.globals.m_abClearField;
    ASSERT_TRUE(WriteProfileStringById("PreMarket", "CleardownFields", "BBid,TickVolAtAsk,"));
    CDlgSelectCleardownFields::ReadCleardownArrayFromRegistry();
    EXPECT_EQ(std::ranges::count(cleared, 1), 2);
    EXPECT_TRUE(cleared[Snap::BestBid] && cleared[Snap::TicksAtAsk]);
    ASSERT_TRUE(WriteProfileStringById("PreMarket", "CleardownFields", ""));
    CDlgSelectCleardownFields::ReadCleardownArrayFromRegistry();
    EXPECT_EQ(std::ranges::count(cleared, 1), 0);
}

TEST(CleardownFields, OpenQuotesShowTheChoiceWhileTheDialogIsOpen) {
    constexpr UINT kDialog = 1778, kHigh = 1715, kCheckNone = 2584;
    ScriptedQuotes quotes;
    quotes.globals.m_nPreMarketAction = 0;
    quotes.globals.m_bCleardownForceOpen = 1;
    quotes.globals.m_abClearField[Snap::Low] = 1;
    LiveRows rows([] {});
    LiveRow row(rows);
    ASSERT_TRUE(row.Open("AAA"));
    quotes.Send("AAA", {{IQuote::FIELD_HIGH, 12}, {IQuote::FIELD_LOW, 9}, {IQuote::FIELD_BASE_CODE, 'm'}});
    const auto shown = [&] { return ScreenText(row, Snap::High, {}).text + '/' + ScreenText(row, Snap::Low, {}).text; };
    const auto run = [&](UINT button, const char* expected) {
        drive::OnNextDialog(kDialog, [&](CDialog& dialog) {
            EXPECT_EQ(shown(), "12.00/");
            drive::Click(dialog, kCheckNone);
            drive::Click(dialog, kHigh);
            EXPECT_EQ(shown(), "/9.00");
            drive::Click(dialog, button);
        });
        CDlgSelectCleardownFields(nullptr).DoModal();
        EXPECT_EQ(shown(), "12.00/9.00");
        CDlgSelectCleardownFields::WriteCleardownArrayToRegistry();
        std::string stored;
        EXPECT_TRUE(GetProfileStringById("PreMarket", "CleardownFields", stored));
        EXPECT_EQ(stored, expected);
    };
    run(IDCANCEL, "Low,");
    run(IDOK, "High,");
}

} // namespace
