#include "ravolt/quotes/RowCommands.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/LiveRows.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>

namespace {

constexpr CommandRow kCommands[] = {
    {ID_ROW_HEADLINES, "&Headlines", "Open the headlines of this symbol"},
    {ID_ROW_SEC, "&SEC Filings", "Open the SEC filings of this symbol"},
    {ID_ROW_PRESS, "Press &Releases", "Open the press releases of this symbol"},
    {ID_ROW_COMPANY, "&Company Profile", "Open the company profile of this symbol"},
    {ID_ROW_PREMIUM, "&Premium Profile", "Open the premium profile of this symbol"},
    {ID_ROW_FIRST_CALL, "Earnings Estimates (&First Call)", "Open the earnings estimates of this symbol"},
    {ID_ROW_ZACKS, "Earnings Estimates (&Zacks)", "Open the earnings estimates of this symbol"},
    {ID_ROW_INSIDER, "&Insider Trading", "Open the insider trades of this symbol"},
    {ID_ROW_ADD_ALERT, "&Add Alert...", "Add an alert for this symbol"},
};
const CommandTable s_commands(kCommands);

enum class Opens { Symbol, SymbolAndInterval, Chain, Page };
constexpr struct Target {
    UINT command;
    ChildWindowKind kind;
    Opens opens;
    const char* page = ""; // among the named addresses
} kTargets[] = {
    {ID_SYMBOL_CHART, kChartWindow, Opens::SymbolAndInterval},
    {ID_SYMBOL_BAR_DATA, kBarDataWindow, Opens::SymbolAndInterval},
    {ID_SYMBOL_TIME_AND_SALES, kTimeAndSalesWindow, Opens::Symbol},
    {ID_SYMBOL_SINGLE_QUOTE, kSingleQuoteWindow, Opens::Symbol},
    {ID_SYMBOL_DEPTH, kMarketDepthWindow, Opens::Symbol},
    {ID_SYMBOL_REGIONALS, kRegionalsWindow, Opens::Symbol},
    {ID_SYMBOL_OPTION_MONTAGE, kOptionMontageWindow, Opens::Symbol},
    {ID_SYMBOL_OPTION_CHAIN, kQuoteWindow, Opens::Chain},
    {ID_ROW_HEADLINES, kBrowserWindow, Opens::Page, "HEADLINES"},
    {ID_ROW_SEC, kBrowserWindow, Opens::Page, "SEC_S"},
    {ID_ROW_PRESS, kBrowserWindow, Opens::Page, "PRESS_S"},
    {ID_ROW_COMPANY, kBrowserWindow, Opens::Page, "COMPANY_PROFILE_S"},
    {ID_ROW_PREMIUM, kBrowserWindow, Opens::Page, "PREMIUM_PROFILE_S"},
    {ID_ROW_FIRST_CALL, kBrowserWindow, Opens::Page, "FIRST_CALL_S"},
    {ID_ROW_ZACKS, kBrowserWindow, Opens::Page, "ZACKS_S"},
    {ID_ROW_INSIDER, kBrowserWindow, Opens::Page, "INSIDER_TRADING_S"},
};

// Without a row, the windows of options take the symbol of the expression bar.
std::string SymbolFor(const Target& target, std::string expression) {
    if (expression.empty() && (target.opens == Opens::Chain || target.kind == kOptionMontageWindow))
        Frame().GetToolbarExpression(expression, false, false);
    return expression;
}

void Open(const Target& target, const std::string& symbol) {
    switch (target.opens) {
    case Opens::Symbol: OpenWindowOfKind(target.kind, symbol.c_str()); break;
    case Opens::SymbolAndInterval: {
        std::string interval;
        const bool chosen = Frame().GetToolbarInterval(interval) && !interval.empty();
        OpenWindowOfKind(target.kind, Format("%s,%s", symbol, chosen ? interval.c_str() : "5").c_str());
        break;
    }
    case Opens::Chain: OpenStockOptionsWindow(symbol); break;
    case Opens::Page: OpenBrowserWindow(NamedUrl(target.page) + ' ' + symbol); break;
    }
}

} // namespace

RowCommands::RowCommands(std::function<std::string()> expression) : m_expression(std::move(expression)) {
    for (const Target& target : kTargets) {
        BindCommand(target.command, target.command, CN_COMMAND, [this, &target](UINT) {
            if (const std::string symbol = SymbolFor(target, m_expression()); !symbol.empty()) Open(target, symbol);
            return TRUE;
        });
        BindUpdate(target.command, target.command, [this, &target](CCmdUI& ui) {
            ui.Enable(Frame().IsReady() && OpenedKind(target.kind) != kNoWindow && !SymbolFor(target, m_expression()).empty());
        });
    }
}

bool CanAddAlertForCell(const LiveRow* row) { return Frame().IsReady() && row && row->GetSet(); }

void AddAlertByDoubleClick(CWnd& window) {
    if (Frame().IsReady())
        window.PostMessage(WM_COMMAND, ID_ROW_ADD_ALERT);
    else
        Frame().AskNewAlarm({});
}

constexpr char kNoAlertText[] = "No alert can watch \"%s\". Do you want one on the last price?";

// Who clicks a name, or what he has entered himself, means the price.
static bool IsFigure(const QuoteField& field) {
    constexpr FieldId kEntered[] = {Field::Shares, Field::Basis, Field::PositionDate, Field::Commission, Field::Multiplier, Field::Stop};
    constexpr FieldId kWritten[] = {Snap::Sizes, Snap::TradeTime, Snap::TradeDate, Snap::SinceTrade, Snap::BidTime, Snap::AskTime};
    if (std::ranges::count(kWritten, field.id)) return true;
    return field.format != FieldFormat::Unsorted && field.format != FieldFormat::Text && !std::ranges::count(kEntered, field.id);
}

void AddAlertForCell(CWnd* parent, const LiveRow& row, FieldId field) {
    if (!CanAddAlertForCell(&row)) return;
    const SnapshotSet& quote = *row.GetSet();
    AlarmPreset preset{.symbol = row.GetExpr()};
    const QuoteField& clicked = FindQuoteField(field);
    if (clicked.AllowsAlerts()) preset.field = field;
    const auto ownPrice = field == Field::Basis || field == Field::Stop ? row.OwnNumber(field) : std::nullopt;
    const auto present = ValueInNewShares(row.GetExpr(true), quote, preset.field);
    if (const auto target = ownPrice ? ownPrice : present) {
        preset.target = EditableValue(preset.symbol, preset.field, *target, quote.GetPriceType(preset.field));
        preset.isPresentValue = !ownPrice;
        preset.atOrBelow = present && *target < *present;
    }
    // Last, since the row may go while the question stands.
    if (clicked.AllowsAlerts() || !IsFigure(clicked)
        || parent->MessageBox(Format(kNoAlertText, clicked.name), "", MB_YESNO | MB_ICONQUESTION) == IDYES)
        Frame().AskNewAlarm(preset);
}
