#include "daskel/dialogs/SymbolMonitor.h"

#include "daskel/app/MainWindow.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"

namespace {

using D = SymbolMonitor;
using namespace dlg;
constexpr UINT kRefreshTimer = 1, kRefreshMs = 200;
constexpr unsigned kTicksBetweenLooks = 5; // nobody tells when a record is only cleared
constexpr TableColumn kColumns[] = {{"Field", 60, LVCFMT_RIGHT}, {"Name", 150}, {"Value", 190}};

const DlgRow kRows[] = {Group("Record"),          Text(D::kSymbol, "&Symbol:").Style(ES_UPPERCASE).Focus(),
                        Label(D::kState, ""),     TableRow(D::kFields, 430, 340),
                        Buttons(DlgRow::kBottom), Push(IDCANCEL, "Close")};

// clang-format off
constexpr struct { fields::Id id; const char* name; } kFieldNames[] = {
    {fields::Letter, "Kind"},             {fields::Key, "Symbol"},                {fields::ExchangeTime, "Exchange time"},
    {fields::UpdateTime, "Update time"},  {fields::TradeTime, "Trade time"},      {fields::Status, "Status"},
    {fields::Last, "Last"},               {fields::Bid, "Bid"},                   {fields::Ask, "Ask"},
    {fields::High, "High"},               {fields::Low, "Low"},                   {fields::Open, "Open"},
    {fields::Previous, "Previous close"}, {fields::Change, "Change"},             {fields::MidPrice, "Mid price"},
    {fields::LastSize, "Trade size"},     {fields::Volume, "Volume"},             {fields::BidSize, "Bid size"},
    {fields::AskSize, "Ask size"},        {fields::BidVenue, "Bid exchange"},     {fields::AskVenue, "Ask exchange"},
    {fields::LastVenue, "Trade exchange"}, {fields::Home, "Exchange"},            {fields::Unit, "Base code"},
    {fields::Ticks, "Ticks"},             {fields::TickHistory, "Tick history"},  {fields::HeadlineCount, "Headlines"},
    {fields::Delay, "Delay"},             {fields::Subcategory, "Subcategory"},   {fields::YearHigh, "52-week high"},
    {fields::YearLow, "52-week low"},     {fields::EarningsPerShare, "Earnings"}, {fields::Dividend, "Dividend"},
    {fields::ExDividendDate, "Ex-dividend date"}, {fields::DividendYield, "Yield"}, {fields::PriceEarnings, "P/E"},
    {fields::Name, "Name"},               {fields::Shares, "Shares"},             {fields::Interest, "Open interest"},
    {fields::Underlying, "Underlying"},   {fields::Side, "Call or put"},          {fields::ExpiryText, "Expiry"},
    {fields::Strike, "Strike"},           {fields::OuterPrice, "Extended hours"}, {fields::Conditions, "Conditions"},
    {fields::Currency, "Currency"},       {fields::SourceId, "Source"},           {fields::Description, "Description"},
    {fields::Close, "Close"},             {fields::LastTime, "Time of last"},     {fields::BidTime, "Time of bid"},
    {fields::AskTime, "Time of ask"},     {fields::NetAssetValue, "Net asset value"}, {fields::LargeVolume, "Total volume"},
    {fields::Settlement, "Settlement"},   {fields::ExpiryDate, "Expiry date"},    {fields::OpenTime, "Time of open"},
    {fields::Alias, "Forward"},           {fields::TradingDay, "Trading day"}};
// clang-format on

const char* FieldName(int id) {
    const auto row = std::ranges::find_if(kFieldNames, [&](const auto& each) { return each.id == id; });
    return row == std::end(kFieldNames) ? "" : row->name;
}

std::string FieldValue(const TypedField& field) {
    if (field.type == kFieldText) return std::string(field.Text());
    if (field.type == kFieldTime) return FormatDateTime(field.Int(), TimeText::DateAndTime);
    if (field.type == kFieldByte && field.Int() > ' ') return std::string(1, char(field.Int()));
    const std::optional<double> number = TypedNumber(field);
    return number ? ShortestDouble(*number) : Format("%u bytes", field.data.size());
}

TableRows FieldRowsOf(const CND& db, std::string_view symbol) {
    std::vector<uint8_t> block(CND::kLongestRecord);
    block.resize(size_t(
        db.AnswerSymbolRequest(symbol, block, kAskTypedStocks | kAskTypedFutures | kAskTypedFunds | kAskTypedIndices | kAskExtended)));
    TableRows rows;
    RecordGroup group;
    if (!FlatBlockReader(block).Next(group) || (group.type != kTypedRecord && group.type != kProcessedRecord)) return rows;
    TypedField field;
    for (FieldCursor cursor(group.records); cursor.Next(field);)
        rows.push_back({std::to_string(field.id), FieldName(field.id), FieldValue(field)});
    return rows;
}

} // namespace

SymbolMonitor::SymbolMonitor(CMainWindow& shell) : SideDialog(kNumber, "Symbol Monitor", kRows), m_shell(shell) {
    OnControl(kSymbol, EN_CHANGE, &SymbolMonitor::OnSymbolChanged);
}

BOOL SymbolMonitor::OnInitDialog() {
    const BOOL focusUnset = SideDialog::OnInitDialog();
    m_fields = &SetUpTable(*this, kFields, kColumns);
    Refresh();
    SetTimer(kRefreshTimer, kRefreshMs, [this] { OnTick(); });
    return focusUnset;
}

void SymbolMonitor::OnDestroy() {
    m_shell.SetMonitoredSymbol("");
    SideDialog::OnDestroy();
}

void SymbolMonitor::OnSymbolChanged() {
    m_shell.SetMonitoredSymbol(NormalizeSymbol(GetDlgItemText(kSymbol)));
    if (m_fields) Refresh();
}

void SymbolMonitor::OnTick() {
    if (std::exchange(m_stale, false) || ++m_ticks % kTicksBetweenLooks == 0) Refresh();
}

void SymbolMonitor::Refresh() {
    const std::string& symbol = m_shell.GetMonitoredSymbol();
    const TableRows rows = symbol.empty() ? TableRows() : FieldRowsOf(m_shell.Database(), symbol);
    FillTable(*m_fields, rows);
    if (symbol.empty())
        SetDlgItemText(kState, "Enter a symbol that a client has subscribed.");
    else
        SetDlgItemText(kState, rows.empty() ? "No quote of this symbol is stored." : Format("%u fields are stored.", rows.size()));
}
