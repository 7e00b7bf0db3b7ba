#include "ravolt/quotes/PositionDialog.h"

#include "ECommon/ExactPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedDate.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Edit.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/messages.h"
#include "ravolt/grid/ColorRows.h"
#include "ravolt/quotes/QuoteRecord.h"
#include "ravolt/quotes/SplitSince.h"
#include "ravolt/quotes/StockPrice.h"

#include <algorithm>
#include <cmath>

namespace {

// clang-format off
enum Control : UINT {
    kSymbol = 1058, kShares = 1004, kSharesSpin = 1041, kLong = 1086, kShort = 1087, kPrice = 1088, kMonth = 1089, kDay = 1090, kYear = 1091,
    kDateSpin = 1095, kCommission = 1005, kMultiplier = 1179, kStop = 1006, kUseBidAsk = 1697
};
constexpr int kFirstYear = 1900, kLastYear = 2050, kMonths = 12, kMostShares = INT32_MAX, kFieldWidth = 200;

const DlgRows& Rows() {
    using namespace dlg;
    using V = CDlgPosition::Values;
    static const DlgRows rows = DlgRows{
        Group("Entry"),
            Text(kSymbol, "Symbol:", &V::symbol).ReadOnly().Size(kFieldWidth),
            Custom(kShares, [] { return std::make_unique<CFloatEdit>(); }, "# Shares:").Spin(kSharesSpin).SpinRange(0, INT16_MAX).Size(kFieldWidth, 26),
            Radio(&V::side, {{kLong, "Long"}, {kShort, "Short"}}),
            Text(kPrice, "Price:", &V::price).Size(kFieldWidth),
            Line("Entry Date (m/d/y):"), Number(kMonth, "", &V::month, 1, kMonths).Size(36), Label(1096, "/"), Number(kDay, "", &V::day, 1, 31).Size(36),
                Label(1097, "/"), Number(kYear, "", &V::year, kFirstYear, kLastYear).Spin(kDateSpin).SpinRange(-1, 1).Size(70),
        Group("Profit and Risk"),
            Number(kCommission, "Commission:", &V::commission).Size(kFieldWidth),
            Number(kMultiplier, "Multiplier:", &V::multiplier, 1, 100'000'000).Size(kFieldWidth),
            Text(kStop, "Stop:", &V::stop).Size(kFieldWidth),
            Check(kUseBidAsk, "Use Bid/Ask to calculate Profit/Loss", &V::useBidAsk)} + OkCancelRows();
    return rows;
}

constexpr std::pair<FieldId, UINT> kControlOfField[] = {{Field::Shares, kShares}, {Field::Basis, kPrice}, {Field::PositionDate, kMonth},
                                                        {Field::Commission, kCommission}, {Field::Multiplier, kMultiplier}, {Field::Stop, kStop}};
// clang-format on

std::string PriceText(std::optional<double> price, uint8_t type) { return price ? ExactPriceToText(*price, type) : ""; }

// An empty text is no price, and 0 is one, as of shares that were a gift. `before` is what the dialog itself may have shown.
std::optional<double> ExchangePrice(CDataExchange& dx, UINT control, uint8_t type, std::optional<double> before, bool isStock) {
    std::string text;
    DDX_Text(dx, control, text);
    text = Trim(text);
    const std::optional<double> price = ReadExactPrice(text, type);
    if (!price && !text.empty()) dx.Fail("Enter a price." + MarksHint(text, TypedMarks(type)));
    if (price && MayMeanThousands(text, type) && text != PriceText(before, type))
        dx.Fail("Write the price without a point: 1130, or 1,13.");
    else if (price && *price < 0 && isStock)
        dx.Fail(kStockPriceRule);
    return price;
}

// In New York's evening it is tomorrow in Tokyo.
ETime TimeAtExchange(const std::string& symbol) {
    constexpr int kStandardMinutes = -300, kSummerMinutes = -240; // New York's
    const ETime now = pArkwellClient->GetServerETime();
    IMarketInfo* market = Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr;
    const char* exchange = market ? market->GetTimeZoneName(GetSymbolWithoutPrefix(symbol).c_str()) : "";
    if (!*exchange) return now;
    SYSTEMTIME unused;
    int summer = 0;
    pArkwellClient->GetServerTime(&unused, &summer);
    const int toUtc = -(summer ? kSummerMinutes : kStandardMinutes);
    std::tm fields{};
    now.GetYMD(fields.tm_year, fields.tm_mon, fields.tm_mday);
    fields.tm_year -= 1900;
    --fields.tm_mon;
    const int offset = market->GetExchangeOffsetAt(int32_t(MakeUtc(fields)), exchange);
    return ETime(now.GetValue() + uint32_t(toUtc + offset) * ETime::kMinute);
}

// The day of a trade that was made just now: in the evening some markets are in tomorrow's session already.
ETime TradeDate(const std::string& symbol, const SnapshotSet* set) {
    const ETime date = TimeAtExchange(symbol).GetDate();
    const auto session = set ? ShownDay(*set) : std::nullopt;
    return std::max(date, session.value_or(date));
}

bool IsBeforeOpen(const std::string& symbol, ETime atExchange) {
    IMarketInfo* market = Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr;
    const std::string name = GetSymbolWithoutPrefix(symbol);
    if (!market || market->GetSessionCount(name.c_str()) <= 0) return false;
    int32_t hour = 0, minute = 0, endHour, endMinute, length = 0, days;
    market->GetSessionDetails(name.c_str(), 0, hour, minute, endHour, endMinute, length, days, 0);
    const int open = hour * 60 + minute;
    return !IsEveningSession(open, length) && atExchange.GetTimeOfDay() < uint32_t(open) * ETime::kMinute;
}

// What is entered in the night or before the open was bought in the session that the quote still shows, unless there were early trades.
ETime LikelyEntry(const std::string& symbol, const SnapshotSet* set, ETime today) {
    const auto session = set ? ShownDay(*set) : std::nullopt;
    const ETime atExchange = TimeAtExchange(symbol);
    uint32_t lastTrade = 0; // in New York's time
    if (!session || *session >= today || !IsBeforeOpen(symbol, atExchange) || !set->GetDWord(Snap::TradeTime, &lastTrade)) return today;
    const ETime midnight(pArkwellClient->GetServerETime().GetValue() - atExchange.GetTimeOfDay());
    return ETime(lastTrade) < midnight ? *session : today;
}

std::string SharesText(double shares) {
    std::string text = Format("%.5f", shares);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text;
}

} // namespace

CDlgPosition::CDlgPosition(const LiveRow& row, const Position& position, FieldId focus, CWnd* parent)
    : CDialog(220, "Position", ::Rows(), &m_values, parent), m_position(position), m_openedOn(pArkwellClient->GetServerETime().GetDate()),
      m_priceType(row.GetSet() ? row.GetSet()->GetPriceType(Snap::Last)
                               : uint8_t(row.OwnNumber(Field::PriceType).value_or(kPriceDecimal2))),
      m_isStock(row.GetSet() && IsStock(*row.GetSet())), m_focus(focus), m_steppedPart(kDay) {
    constexpr UINT kHelpTopic = 8; // of quote sheets, which tells of positions
    m_helpContext = kHelpTopic;
    const bool anew = !position.IsHeld() || position.isOfOther; // whose prices were another contract's
    const ETime today = TradeDate(row.GetExpr(), row.GetSet());
    const auto last = row.GetSet() && anew ? PriceInSharesOf(today, row.GetExpr(true), *row.GetSet(), Snap::Last) : std::nullopt;
    const int usualMultiplier = UsualMultiplier(row.GetExpr());
    m_values = {.symbol = row.GetExpr(),
                .price = PriceText(position.basis && !position.isOfOther ? position.basis : last, m_priceType),
                .stop = position.isOfOther ? "" : PriceText(position.stop, m_priceType),
                .side = position.shares < 0,
                .multiplier = position.IsHeld() || usualMultiplier == 1 ? position.multiplier : usualMultiplier,
                .useBidAsk = position.useBidAsk,
                .commission = position.commission};
    m_proposedPrice = m_values.price;
    m_latestEntry = std::max(today, position.date);
    const bool isDated = position.date != ETime() && !position.isOfOther;
    (isDated ? position.date : LikelyEntry(row.GetExpr(), row.GetSet(), today)).GetYMD(m_values.year, m_values.month, m_values.day);

    OnNotify(kSharesSpin, UDN_DELTAPOS, &CDlgPosition::OnSharesStep);
    OnNotify(kDateSpin, UDN_DELTAPOS, &CDlgPosition::OnDateStep);
    BindCommand(kMonth, kYear, EN_SETFOCUS, [this](UINT id) {
        m_steppedPart = id;
        return TRUE;
    });
    BindMessage(WM_CONTROL_MINUS, [this](WPARAM place, LPARAM) {
        if (place) // behind a digit it is a slip, which OK is to refuse
            static_cast<CEdit&>(*GetDlgItem(kShares)).ReplaceSel("-");
        else
            SetSide(kShort);
        return 1;
    });
    BindCommand(kLong, kShort, BN_CLICKED, [this](UINT) {
        const bool isNext = GetDlgItemText(kShares) == SharesText(std::abs(m_position.shares));
        if (IsHandOnMouse() && isNext) GotoDlgCtrl(GetDlgItem(kShares)); // "short 900"
        return FALSE;
    });
    BindCommand(kShares, kShares, EN_CHANGE, [this](UINT) {
        TakeSign();
        return TRUE;
    });
}

BOOL CDlgPosition::OnInitDialog() {
    CDialog::OnInitDialog();
    ShowShares(std::abs(m_position.shares));
    const auto chosen = std::ranges::find(kControlOfField, m_focus, &std::pair<FieldId, UINT>::first);
    GotoDlgCtrl(GetDlgItem(chosen != std::end(kControlOfField) ? chosen->second : UINT(kShares)));
    return FALSE;
}

// Who types or pastes the price right behind the shares has got to Long and Short, which have no use for it. A date's slash leads on, but
// not behind a year: that date stays whole, since the boxes have another order.
BOOL CDlgPosition::PreTranslateMessage(MSG& message) {
    const CWnd* focus = GetFocus();
    if (message.message == WM_KEYDOWN && focus == GetDlgItem(kShares)) {
        if (message.wParam == VK_BACK) TakeSignBack();
        if (message.wParam == VK_UP) return TRUE; // in tables arrows end an entry. Here they would buy or sell a share
        if (message.wParam == VK_DOWN) return GotoDlgCtrl(GetDlgItem(kPrice)), TRUE;
    }
    constexpr size_t kPartLength = 2;
    for (const UINT part : {kMonth, kDay})
        if (message.message == WM_CHAR && message.wParam == '/' && focus == GetDlgItem(part) && GetDlgItemText(part).size() <= kPartLength)
            return GotoDlgCtrl(GetDlgItem(part + 1)), TRUE;
    const bool atSide = focus && (focus == GetDlgItem(kLong) || focus == GetDlgItem(kShort));
    const auto key = UINT(message.wParam);
    if (message.message != WM_CHAR || !atSide || !(IsDigit(key) || key == '.' || key == ',' || key == '-' || key == kCtrlV))
        return CDialog::PreTranslateMessage(message);
    const std::string text = key == kCtrlV ? Trim(GetCopiedText()) : LetterOf(key);
    if (text.empty()) return TRUE; // a picture is copied
    auto& price = static_cast<CEdit&>(*GetDlgItem(kPrice));
    price.SetFocus();
    price.SetWindowText(text);
    price.SetSel(int(text.size()), int(text.size()));
    return TRUE;
}

// A sign in front tells the side. Only a pasted minus gets here.
void CDlgPosition::TakeSign() {
    auto& shares = static_cast<CEdit&>(*GetDlgItem(kShares));
    const std::string text = shares.GetWindowText();
    if (!text.starts_with('+') && !text.starts_with('-')) return;
    SetSide(text[0] == '+' ? kLong : kShort);
    shares.SetSel(0, 1);
    shares.ReplaceSel("");
}

void CDlgPosition::SetSide(UINT side) {
    if (!m_beforeSign) m_beforeSign = IsDlgButtonChecked(kShort) ? kShort : kLong;
    CheckRadioButton(kLong, kShort, side);
}

// The sign isn't seen, but stands before the first digit for him.
void CDlgPosition::TakeSignBack() {
    int start = 0, end = 0;
    const auto& shares = static_cast<const CEdit&>(*GetDlgItem(kShares));
    shares.GetSel(start, end);
    const bool erasesSign = start == 0 && (end == 0 || end == int(shares.GetWindowText().size()));
    if (erasesSign && m_beforeSign) CheckRadioButton(kLong, kShort, std::exchange(m_beforeSign, 0));
}

void CDlgPosition::ShowShares(double shares) { SetDlgItemText(kShares, SharesText(shares)); }

void CDlgPosition::DoDataExchange(CDataExchange& dx) {
    if (!dx.m_bSaveAndValidate) return CDialog::DoDataExchange(dx);
    if (const SplitSince split(m_values.symbol, m_openedOn, pArkwellClient->GetServerETime().GetDate()); !split.optionOf.empty())
        return dx.Fail(
            Format("%s has been split, and %s names another option now. Cancel, and choose yours anew.", split.optionOf, m_values.symbol));
    std::string text;
    DDX_Text(dx, kShares, text);
    if (text != SharesText(std::abs(m_position.shares)) && MayCountThousands(Trim(text)))
        return dx.Fail("Write the number of shares without a point or comma: 1500, or 1,5 for one and a half. "
                       "A fraction of three decimals needs a zero behind it: 1,2340.");
    const std::string plain = PlainNumber(Trim(text)).value_or("?");
    const double shares = ParseDouble(plain);
    const bool isTyped = plain.empty() || (IsNumber(plain) && plain.find_first_of("eE") == plain.npos); // 4e3 is a slip for 43
    if (!(shares >= 0 && shares <= kMostShares) || !isTyped)
        return dx.Fail(Format("Enter a number of shares, %d at most. A minus in front means short.", kMostShares) + MarksHint(text));
    if (plain.empty() && m_position.IsHeld()) return dx.Fail("Enter the number of shares. 0 removes the position.");
    if (const auto date = ReadDate(GetDlgItemText(kMonth))) ShowDate(*date); // typed as a whole into the first of its boxes
    if (const int year = GetDlgItemInt(kYear); year > 0 && year < 100) SetDlgItemInt(kYear, 2000 + year);
    CDialog::DoDataExchange(dx);
    if (dx.failed) return;
    if (!(std::chrono::year(m_values.year) / m_values.month / m_values.day).ok()) {
        dx.m_lastControl = kDay;
        return dx.Fail("The month of the entry date has no such day.");
    }
    const std::optional<double> basis = ExchangePrice(dx, kPrice, m_priceType, m_position.basis, m_isStock),
                                stop = dx.failed ? std::nullopt : ExchangePrice(dx, kStop, m_priceType, m_position.stop, m_isStock);
    if (dx.failed) return;
    if (shares == 0 && !m_position.IsHeld() && (GetDlgItemText(kPrice) != m_proposedPrice || stop)) {
        dx.m_lastControl = kShares;
        return dx.Fail("Enter the number of shares, too.");
    }
    ETime date;
    date.SetYMD(m_values.year, m_values.month, m_values.day);
    if (date > m_latestEntry) {
        dx.m_lastControl = kMonth;
        m_latestEntry.GetYMD(m_values.year, m_values.month, m_values.day);
        return dx.Fail(Format("The entry date is %d/%d/%d at the latest, the market's today. Its order is month, day, year.",
                              m_values.month, m_values.day, m_values.year));
    }
    m_position = {.shares = m_values.side ? -shares : shares,
                  .basis = basis,
                  .stop = stop,
                  .date = date,
                  .commission = m_values.commission,
                  .multiplier = m_values.multiplier,
                  .useBidAsk = m_values.useBidAsk != 0,
                  .contract = m_position.isOfOther ? "" : m_position.contract,
                  // A split that came while the dialog was open changes these figures too.
                  .countedOn = m_position.isOfOther ? ETime() : m_position.countedOn};
}

void CDlgPosition::OnOK() {
    const Position before = m_position;
    const HWND typedIn = GetFocus() ? GetFocus()->m_hWnd : 0;
    if (!UpdateData(TRUE)) return;
    if (m_replaceQuestion.empty() || m_position == before
        || MessageBox(m_replaceQuestion, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES)
        return EndDialog(IDOK);
    m_position = before;
    GotoDlgCtrl(FromWindowHandle(typedIn)); // selected, or the next number would join the refused one
}

// The spins only tell the direction: they know neither fractions nor dates.
void CDlgPosition::OnSharesStep(NMHDR& notice, LRESULT& refused) {
    refused = 1;
    if (const double shares = ParseDouble(PlainNumber(GetDlgItemText(kShares)).value_or("")) + static_cast<NMUPDOWN&>(notice).iDelta;
        shares >= 0)
        ShowShares(shares);
}

void CDlgPosition::OnDateStep(NMHDR& notice, LRESULT& refused) {
    using namespace std::chrono;
    refused = 1;
    const auto part = [&](UINT control, int low, int high) {
        return std::clamp(GetDlgItemInt(control), low, high) + (control == m_steppedPart ? static_cast<NMUPDOWN&>(notice).iDelta : 0);
    };
    year_month first = year(part(kYear, kFirstYear, kLastYear)) / January + months(part(kMonth, 1, kMonths) - 1);
    first = std::clamp(first.year(), year(kFirstYear), year(kLastYear)) / first.month();
    const year_month_day date(sys_days(first / 1) + days(part(kDay, 1, 31) - 1));
    ShowDate(date);
}

void CDlgPosition::ShowDate(std::chrono::year_month_day date) {
    SetDlgItemInt(kYear, int(date.year()));
    SetDlgItemInt(kMonth, int(unsigned(date.month())));
    SetDlgItemInt(kDay, int(unsigned(date.day())));
}

int AskToKeepEntries(CWnd& window, const QuoteRecord& old, const QuoteRecord& typed) {
    const std::string from = old.GetExpr(), to = typed.GetExpr();
    const bool isHeld = old.GetPosition().IsHeld();
    const std::string question = Format(isHeld ? "Take the position in %s over to %s?" : "Take the comments on %s over to %s?", from, to)
                                 + "\n\n"
                                 + (isHeld ? Format("Yes: %s has it from now on, with the price paid for %s.\n", to, from)
                                           : Format("Yes: %s has them from now on.\n", to))
                                 + Format("No: %s deleted.\nCancel: the row stays %s.",
                                          !isHeld             ? "they are"
                                          : old.HasComments() ? "it and the comments are"
                                                              : "it is",
                                          from);
    return window.MessageBox(question, "", MB_YESNOCANCEL | MB_DEFBUTTON3 | MB_ICONQUESTION);
}
