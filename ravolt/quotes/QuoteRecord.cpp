#include "ravolt/quotes/QuoteRecord.h"

#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Categories.h"
#include "client/include/MapSymbol.h"
#include "client/include/QuoteAge.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/OptionSymbols.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <utility>

namespace {

constexpr FieldId kFollowThePrice[] = {Field::Profit, Field::ProfitPercent, Field::ProfitToday, Field::Value,
                                       Field::Risk,   Field::RiskPoints,    Field::RiskPercent};
constexpr FieldId kFollowSplits[] = {Field::Shares, Field::Basis, Field::Stop, Field::Cost};

size_t CommentPlace(FieldId field) { return field == Field::Comment ? 0 : size_t(Field::Comment2 - field + 1); }

ETime LastWeekday() {
    constexpr int kSunday = 0, kSaturday = 6;
    ETime date;
    if (pArkwellClient) date = pArkwellClient->GetServerETime().GetDate();
    while (date.GetDayOfWeek() == kSaturday || date.GetDayOfWeek() == kSunday) date -= ETime::kDay;
    return date;
}

// In New York's evening a future's is that of tomorrow, and a stock's still today's.
ETime PresentSession(const SnapshotSet* set) {
    const ETime today = pArkwellClient->GetServerETime().GetDate();
    return set ? std::max(today, ShownDay(*set).value_or(today)) : today;
}

// It has one value a day.
bool IsFund(const SnapshotSet& set) {
    uint32_t category;
    return set.GetDWord(Snap::Category, &category) && ::IsFund(category);
}

// Until a day's first trade the bid and ask can be of a later day than last and previous close.
bool IsAheadOfSession(const SnapshotSet& set, FieldId quoted, ETime session) {
    constexpr uint32_t kSameDateEverywhere = 4 * ETime::kHour; // in New York's morning all exchanges have its date
    return !IsFromEarlierDay(set, quoted) && IsOfEarlierDay(set, session + kSameDateEverywhere);
}

// Older versions stored midnight in the time zone of the display, which may lie up to 19 hours before the market's and 5 behind it.
ETime DateOfStored(ETime stored) {
    constexpr uint32_t kFarthestWest = 5 * ETime::kHour;
    return stored.GetTimeOfDay() > kFarthestWest ? ETime(stored + ETime(ETime::kDay)).GetDate() : stored.GetDate();
}

constexpr std::array kStoredColors = {&RowColors::text,   &RowColors::back, &RowColors::empty,
                                      &RowColors::change, &RowColors::high, &RowColors::low};

} // namespace

QuoteRecord::QuoteRecord(LiveRows& rows, QuoteRowKind kind) : LiveRow(rows), m_kind(kind) {}

QuoteRecord::~QuoteRecord() { Count({}); }

// The symbol

bool QuoteRecord::OpenMapped(const std::string& text, bool createSet) {
    constexpr int kSecondName = 2, kThirdName = 4;
    const MapSymbol_FindTagOrChain map(text.c_str(), Prefs().SymbolMapping());
    m_mappedExpr.clear();
    m_mappedTitle.clear();
    if (!map) return Open(text, createSet);
    m_mappedExpr = map.GetName(kSecondName);
    if (const std::string title = map.GetName(kThirdName); title != "-") m_mappedTitle = title;
    return Open(map.getOutFront(), createSet);
}

std::string QuoteRecord::GetExpr(bool full) const { return m_mappedExpr.empty() ? LiveRow::GetExpr(full) : m_mappedExpr; }
std::string QuoteRecord::GetTitle() const {
    if (!GetSet() && HasExpired()) return m_lastDay.Notice();
    return m_mappedTitle.empty() ? LiveRow::GetTitle() : m_mappedTitle;
}

bool QuoteRecord::IsOption(const std::string& name) const {
    const OptionContract option = OptionOfName(name);
    return option.IsKnown() && option == ParseOptionTitle(GetTitle());
}

std::string QuoteRecord::Label() const {
    switch (m_kind) {
    case QuoteRowKind::Quote: return "";
    case QuoteRowKind::Subtotal: return kSubtotalWord;
    case QuoteRowKind::Total: return kTotalWord;
    case QuoteRowKind::Divider: break;
    }
    const std::string text = GetComment();
    return text.starts_with('#') ? text : '#' + text;
}

// The position

void QuoteRecord::SetPosition(const Position& position) {
    m_position = position.IsHeld() ? position : Position();
    m_untypedPrices.reset();
    m_figures.reset();
    RecomputePosition();
    Recount();
}

void QuoteRecord::TakeUntypedPrices() {
    const SnapshotSet* set = GetSet();
    // A quote without prices has only a start value for a type.
    if (uint32_t price; !set || (!set->GetDWord(Snap::Last, &price) && !set->GetDWord(Snap::PreviousClose, &price))) return;
    m_priceType = set->GetPriceType(Snap::Last);
    if (!m_untypedPrices || m_priceType == kPriceUndefined) return;
    const auto [basis, stop] = *std::exchange(m_untypedPrices, {});
    if (basis) m_position.basis = ExactPrice(basis, m_priceType);
    if (stop) m_position.stop = ExactPrice(stop, m_priceType);
}

std::string QuoteRecord::PositionText() const {
    const auto shown = [&](FieldId field) { return ScreenText(*this, field, {}).text; };
    std::string text = shown(Field::Shares) + " shares";
    if (m_position.basis) text += " at " + shown(Field::Basis);
    if (m_position.stop) text += ", stop " + shown(Field::Stop);
    return text;
}

bool QuoteRecord::GoesOnToNext() const { return NamesPosition(GetExpr()); }

// Empty for a name that always means the same.
std::string QuoteRecord::ContractBehindName() const {
    constexpr int kLongestTitle = 256;
    char title[kLongestTitle] = "";
    if (GoesOnToNext() || SplitSince::IsOption(GetExpr(true))) GetSet()->GetTitle(title, sizeof title);
    return title;
}

// The next contract's price would be a profit or loss that nobody made. Each start tells it again until the position is entered anew.
void QuoteRecord::FollowRoll() {
    const std::string now = ContractBehindName();
    if (now.empty() || now == m_position.contract || std::exchange(m_toldContract, now) == now) return;
    if (!std::exchange(m_position.isOfOther, true)) Frame().MarkWorkspaceDirty();
    Frame().TellLater(
        Format("%s means %s now. Please enter your position anew.\n%s: %s", GetExpr(), now, m_position.contract, PositionText()));
}

// An option's name means another contract from the split's midnight on, long before its first trade.
std::optional<ETime> QuoteRecord::DayToCount() const {
    const auto shown = DayOfShares(GetExpr(true), *GetSet());
    if (!shown || !pArkwellClient) return shown;
    const ETime today = pArkwellClient->GetServerETime().GetDate(), counted = m_position.countedOn;
    return *shown < today && counted < today && SplitSince::IsOption(GetExpr(true)) ? today : shown;
}

// On a split's morning the price says which shares are meant, also of what was bought before: his broker already writes new ones.
ETime QuoteRecord::SharesDayOf(std::optional<double> entered, ETime shown) const {
    const ETime today = pArkwellClient->GetServerETime().GetDate();
    const auto last = PriceInSharesOf(shown, GetExpr(true), *GetSet(), Snap::Last);
    const double shares = shown < today ? SplitSince(GetExpr(true), shown, today).shares : 1;
    if (shares == 1 || !last || *last <= 0 || entered.value_or(0) <= 0) return shown;
    const double fromOld = std::abs(std::log(*entered / *last)), fromNew = std::abs(std::log(*entered * shares / *last));
    return fromNew < fromOld ? today : shown;
}

// The first trade behind a split came while the dialog was open, which still shows old shares.
static Position InSharesOf(const Position& entered, Position old, const std::string& symbol) {
    const double shares = SplitSince(symbol, entered.countedOn, old.countedOn).shares;
    const auto goBack = [](double value, std::optional<double> shown) {
        constexpr double kRounding = 1e-9;
        return shown && std::abs(value - *shown) <= kRounding * std::abs(value) ? *shown : value;
    };
    old.shares = goBack(old.shares / shares, entered.shares);
    if (old.basis) old.basis = goBack(*old.basis * shares, entered.basis);
    if (old.stop) old.stop = goBack(*old.stop * shares, entered.stop);
    old.countedOn = entered.countedOn;
    return old;
}

// What stays as it was then goes over to new shares together with the price that is typed.
void QuoteRecord::EnterPosition(Position position) {
    const bool wasSplit = position.countedOn != ETime() && position.countedOn < m_position.countedOn;
    const bool countsShares = GetSet() && !SplitSince::IsOption(GetExpr(true));
    const Position old = countsShares && wasSplit ? InSharesOf(position, m_position, GetExpr(true)) : m_position;
    const auto typed = position.basis != old.basis ? position.basis : position.stop != old.stop ? position.stop : std::nullopt;
    const ETime counted = position.countedOn;
    const bool changes = typed || position.shares != old.shares;
    bool countsNew = false;
    if (countsShares && changes && counted != ETime() && counted == old.countedOn) {
        const ETime meant = typed ? SharesDayOf(typed, counted) : pArkwellClient->GetServerETime().GetDate();
        const double shares = meant > counted ? SplitSince(GetExpr(true), counted, meant).shares : 1;
        if (shares != 1) position.countedOn = meant;
        countsNew = shares != 1;
        if (position.shares == old.shares) position.shares *= shares;
        if (position.basis && position.basis == old.basis) *position.basis /= shares;
        if (position.stop && position.stop == old.stop) *position.stop /= shares;
    }
    if (!position.contract.empty()) position.isOfOther = old.isOfOther; // the name went on to the next one while the dialog was open
    SetPosition(position);
    if (countsNew && m_position.IsHeld()) // the dialog has shown him old ones
        Frame().TellLater(Format("%s has been split, and what you have entered counts new shares.\nNow: %s", GetExpr(), PositionText()));
}

// As the broker's books do: else half of the value would seem lost on the morning after.
void QuoteRecord::FollowSplitsAndRolls() {
    if (!m_position.IsHeld() || m_untypedPrices) return;
    const auto day = DayToCount();
    if (!day) return;
    ETime& counted = m_position.countedOn;
    if (counted == ETime()) { // entered just now
        counted = SharesDayOf(m_position.basis, *day);
        m_position.contract = ContractBehindName();
    }
    if (!m_position.contract.empty() && GoesOnToNext()) FollowRoll();
    counted = std::max(counted, m_position.date); // what was bought on the morning of a split is in new shares already
    if (*day <= counted) return;
    if (*day > pArkwellClient->GetServerETime().GetDate())
        return; // a split counts from New York's midnight, and Tokyo's day begins before it
    const ETime before = std::exchange(counted, *day);
    const SplitSince split(GetExpr(true), before, *day);
    if (split.shares == 1) {
        if (m_position.contract.empty()) m_position.contract = ContractBehindName(); // its name came late
        return;
    }
    Frame().MarkWorkspaceDirty();
    const std::string old = PositionText();
    if (!split.optionOf.empty()) {
        m_position.isOfOther = true;
        const std::string contract = std::exchange(m_position.contract, {});
        return Frame().TellLater(
            Format("%s has been split, and the names of its options mean others now. Please enter your positions anew.\n"
                   "%s: %s",
                   split.optionOf, contract.empty() ? GetExpr() : contract, old));
    }
    m_hasSplit = true;
    m_position.shares *= split.shares;
    for (std::optional<double>* price : {&m_position.basis, &m_position.stop})
        if (*price) **price /= split.shares;
    Frame().TellLater(Format("%s has been split, and your position with it.\nBefore: %s\nNow: %s", GetExpr(), old, PositionText()));
}

bool QuoteRecord::RecomputePosition() {
    TakeUntypedPrices();
    if (GetSet()) FollowSplitsAndRolls();
    const SnapshotSet* set = GetSet();
    if (!set || !m_position.IsHeld() || !m_position.basis || m_position.isOfOther || HasExpired())
        return std::exchange(m_figures, {}).has_value();
    const auto priceOf = [&](FieldId field) { return PriceInSharesOf(m_position.countedOn, GetExpr(true), *set, field); };
    const auto last = priceOf(Snap::Last);
    auto previousClose = priceOf(Snap::PreviousClose);
    const FieldId quoted = m_position.shares < 0 ? Snap::BestAsk : Snap::BestBid;
    auto price = m_position.useBidAsk ? priceOf(quoted) : last;
    if (!price) price = last ? last : previousClose;
    if (!price) return false;
    const auto shownDay = ShownDay(*set);
    ETime today = shownDay && !IsFund(*set) ? *shownDay : LastWeekday();
    const bool hasBegunWithoutTrade = last == previousClose && HasNoTrades(*set);
    if (hasBegunWithoutTrade) today = std::max(today, LastWeekday());
    if (IsFund(*set) && shownDay != today) previousClose.reset(); // its last change is that of a day before
    const bool enteredToday = m_position.date != ETime() && m_position.date >= today;
    PositionFigures figures(m_position, *price, previousClose, enteredToday);
    if (m_position.useBidAsk && last && !hasBegunWithoutTrade && m_position.date <= today && IsAheadOfSession(*set, quoted, today))
        figures.amounts.profitToday = PositionFigures(m_position, *last, previousClose, enteredToday).amounts.profitToday;
    return std::exchange(m_figures, figures) != figures;
}

void QuoteRecord::ApplyChanges(FieldChangeSet& changed) {
    if (GetSet()) m_lastDay.Read(*GetSet());
    const bool priced = changed.Contains(Snap::Last) || changed.Contains(Snap::PreviousClose) || changed.Contains(Snap::CurrentDay)
                        || (m_position.useBidAsk && (changed.Contains(Snap::BestBid) || changed.Contains(Snap::BestAsk)))
                        || (m_figures && !m_figures->knowsToday && changed.Contains(Snap::TradeTime))
                        || (m_figures && changed.Contains(Snap::Ticks) && HasNoTrades(*GetSet())); // the next session has begun
    const bool moved = priced && RecomputePosition();
    if (moved)
        for (const FieldId field : kFollowThePrice) changed.Add(field);
    if (std::exchange(m_hasSplit, false))
        for (const FieldId field : kFollowSplits) changed.Add(field);
    if (moved || changed.Contains(Snap::Volume) || changed.Contains(Snap::Currency) || changed.Contains(Snap::ClearDown)) Recount();
}

void QuoteRecord::OnSetChanged() {
    m_figures.reset();
    m_lastDay.BeginQuote();
    if (GetSet()) m_lastDay.Read(*GetSet());
    RecomputePosition();
    Recount();
}

bool QuoteRecord::FollowDay() {
    if (!GetSet()) return false;
    if (HasExpired()) return Release(), true;
    if (!RecomputePosition()) return false;
    Recount();
    return true;
}

// The sums

void QuoteRecord::Recount() {
    if (!IsQuote() || (!m_subtotal && !m_total)) return;
    Totals share;
    if (const SnapshotSet* set = GetSet()) {
        if (m_figures) {
            share = m_figures->amounts;
            uint32_t currency = 0;
            set->GetDWord(Snap::Currency, &currency);
            share.rowsIn[currency] = 1;
        }
        if (uint32_t volume; !set->IsClearedDown(Snap::Volume) && set->GetDWord(Snap::Volume, &volume)) share.volume = volume;
        share.unfollowedVolumes = AddsUnfollowed(Snap::Volume);
        share.unfollowedValues = AddsUnfollowed(Field::Value);
    }
    Count(share);
}

void QuoteRecord::Count(const Totals& share) {
    if (!IsQuote()) return;
    for (Totals* sums : {m_subtotal.get(), m_total.get()}) {
        if (!sums) continue;
        sums->Add(m_counted, -1);
        sums->Add(share);
    }
    m_counted = share;
}

void QuoteRecord::LinkTotals(std::span<QuoteRecord* const> rows) {
    const auto isTotal = [](const QuoteRecord* row) { return row && row->m_kind == QuoteRowKind::Total; };
    const auto total = std::ranges::any_of(rows, isTotal) ? std::make_shared<Totals>() : nullptr;
    std::shared_ptr<Totals> subtotal; // the next one below, unless the total stands between
    for (QuoteRecord* row : rows | std::views::reverse) {
        if (!row) continue;
        switch (row->m_kind) {
        case QuoteRowKind::Divider: break;
        case QuoteRowKind::Subtotal: row->m_total = subtotal = std::make_shared<Totals>(); break;
        case QuoteRowKind::Total:
            row->m_total = total;
            subtotal = nullptr;
            break;
        case QuoteRowKind::Quote:
            row->m_total = total;
            row->m_subtotal = subtotal;
            row->m_counted = {};
            row->Recount();
        }
    }
}

bool QuoteRecord::IsFollowed(FieldId field) const { return IsSum() ? !m_total || m_total->IsFollowed(field) : ::IsFollowed(GetSet()); }

bool QuoteRecord::AddsUnfollowed(FieldId field) const { return !::IsFollowed(GetSet()) && (m_position.IsHeld() || field == Snap::Volume); }

// Fields

std::optional<double> QuoteRecord::OwnNumber(FieldId field) const {
    if (m_kind == QuoteRowKind::Divider) return std::nullopt;
    if (!IsQuote()) return (m_total ? *m_total : Totals()).Get(field);
    if (field == Snap::HotlistRank) return m_hotListRank > 0 ? std::optional(m_hotListRank) : std::nullopt;
    if (field == Snap::HotlistValue) return m_hotListValue.empty() ? std::nullopt : std::optional(ParseDouble(m_hotListValue));
    if (!m_position.IsHeld()) return std::nullopt;
    if (field == Field::PriceType) return m_priceType != kPriceUndefined ? std::optional(m_priceType) : std::nullopt;

    const auto unlessZero = [](double value) { return value != 0 ? std::optional(value) : std::nullopt; };
    switch (field) {
    case Field::Shares: return m_position.shares;
    case Field::Basis: return m_position.basis;
    case Field::Stop: return m_position.stop;
    case Field::PositionDate: return unlessZero(m_position.date.GetValue());
    case Field::Commission: return unlessZero(m_position.commission);
    case Field::Multiplier: return m_position.basis ? unlessZero(m_position.multiplier) : std::nullopt;
    default: break;
    }
    if (!m_figures) return std::nullopt;
    switch (field) {
    case Field::ProfitPercent: return m_figures->profitPercent;
    case Field::ProfitToday: return m_figures->knowsToday ? m_figures->amounts.Get(field) : std::nullopt;
    case Field::Risk: return m_position.stop ? m_figures->amounts.Get(field) : std::nullopt;
    case Field::RiskPoints: return m_figures->riskPoints;
    case Field::RiskPercent: return m_figures->riskPercent;
    default: return IsPositionField(field) ? m_figures->amounts.Get(field) : std::nullopt;
    }
}

std::string QuoteRecord::OwnText(FieldId field) const {
    if (field == Snap::HotlistValue) return m_hotListRank > 0 ? m_hotListValue : "";
    if (!IsQuote() && m_total && IsMoneyField(field)) return m_total->CurrenciesText();
    return GetComment(field);
}

// Comments

std::string QuoteRecord::GetComment(FieldId field) const {
    return IsCommentField(field) && CommentPlace(field) < m_comments.size() ? m_comments[CommentPlace(field)] : "";
}

void QuoteRecord::SetComment(FieldId field, const std::string& text) {
    if (!IsCommentField(field)) return;
    const size_t place = CommentPlace(field);
    if (place >= m_comments.size()) m_comments.resize(place + 1);
    std::string& comment = m_comments[place] = text;
    std::erase(comment, '\r');
    std::ranges::replace(comment, '\n', ' '); // of a pasted one; stored it would begin the next comment
}

void QuoteRecord::SplitComments(const std::string& text, char separator, bool skipEmpty) {
    m_comments.clear();
    for (const std::string& piece : Split(text, separator)) {
        if (m_comments.empty())
            m_comments.push_back(piece);
        else if (const std::string trimmed = Trim(piece); !trimmed.empty() || !skipEmpty)
            m_comments.push_back(trimmed);
    }
}

std::string QuoteRecord::JoinComments(char separator, bool skipEmpty) const {
    std::string text;
    bool first = true;
    for (const std::string& comment : m_comments) {
        if (skipEmpty && comment.empty()) continue;
        if (!std::exchange(first, false)) text += separator;
        text += comment;
    }
    return text;
}

bool QuoteRecord::HasComments() const {
    return !std::ranges::all_of(m_comments, [](const std::string& comment) { return comment.empty(); });
}

// An option's code alone doesn't tell its strike. Since a split the title is that of another one.
std::string QuoteRecord::FullName(const std::string& more) const {
    const bool isKnown = GetSet() ? GetSet()->GetSymbolStatus() == SymbolStatus::Known : HasExpired();
    std::string details = isKnown && !m_position.isOfOther && SplitSince::IsOption(GetExpr(true)) ? GetTitle() : "";
    if (!details.empty() && !more.empty()) details += ", ";
    details += more;
    return (IsQuote() ? GetExpr() : Label()) + (details.empty() ? "" : " (" + details + ")");
}

// Of several lots, the figures tell which one it is.
std::string QuoteRecord::NameEntries() const {
    if (!HasEntries() || m_kind == QuoteRowKind::Divider) return ""; // whose comment is its text
    const char* what = !m_position.IsHeld() ? "the comments on " : HasComments() ? "the position and comments of " : "the position in ";
    return what + FullName(m_position.IsHeld() ? PositionText() : "");
}

void QuoteRecord::CopyEntries(const QuoteRecord& from) {
    m_comments = from.m_comments;
    m_colors = from.m_colors;
    Position position = from.m_position;
    position.contract.clear(); // as entered just now: the name may be another one
    position.countedOn = 0;
    position.isOfOther &= SplitSince::IsOption(from.GetExpr(true)); // its price is one before the split
    const int usual = UsualMultiplier(GetExpr());
    if (usual != UsualMultiplier(from.GetExpr()) || (IsShareSymbol(GetExpr()) && !IsShareSymbol(from.GetExpr())))
        position.multiplier = usual;
    if (IsShareSymbol(GetExpr()) != IsShareSymbol(from.GetExpr()) && position.date >= PresentSession(from.GetSet()))
        position.date = PresentSession(GetSet());
    SetPosition(position);
}

void QuoteRecord::KeepPosition(const QuoteRecord& from) {
    m_lastDay = from.m_lastDay;
    m_priceType = from.m_priceType;
    SetPosition(from.m_position);
    m_untypedPrices = from.m_untypedPrices;
}

// Files

// The first elements are those that older versions read: whole shares, prices in the quote's units where 0 is none, and no dividers.
void QuoteRecord::Save(StreamData& stream) const {
    const uint8_t type = m_priceType == kPriceUndefined && !m_untypedPrices ? uint8_t(kPriceDecimal4) : m_priceType;
    const auto units = [&](const std::optional<double>& price, size_t place) {
        return m_untypedPrices ? (*m_untypedPrices)[place] : ToCoord(std::round(price.value_or(0) / PriceTypeFactor(type)));
    };
    const int32_t basis = units(m_position.basis, 0), stop = units(m_position.stop, 1);
    stream.PutLong(ToCoord(m_position.shares + 0.5));
    stream.PutInt(&basis);
    stream.PutDWord(m_position.date.GetValue());
    stream.PutString(JoinComments('\n', false));
    stream.PutDouble(m_position.commission);
    stream.PutInt(&m_position.multiplier);
    stream.PutLong(int32_t(m_kind == QuoteRowKind::Divider ? QuoteRowKind::Subtotal : m_kind));
    stream.PutLong(m_position.useBidAsk);
    stream.PutInt(&stop);
    for (const auto color : kStoredColors) stream.PutDWord(m_colors.*color);
    stream.OpenBlock();
    stream.PutLong(int32_t(m_kind));
    stream.PutDouble(m_position.shares);
    stream.OpenBlock();
    stream.PutByte(type);
    if (!m_untypedPrices) {
        stream.PutLong(m_lastDay.Stored());
        for (const auto& price : {m_position.basis, m_position.stop}) {
            stream.PutByte(price.has_value());
            stream.PutDouble(price.value_or(0));
        }
        stream.PutDWord(m_position.countedOn.GetValue());
        stream.PutString(m_position.contract);
        stream.PutString(m_knownTitle);
        stream.PutByte(m_position.isOfOther);
        stream.PutString(m_hotListSymbol);
    }
    stream.CloseBlock();
    stream.CloseBlock();
}

void QuoteRecord::Load(StreamData& stream) {
    const auto finite = [](double value) { return std::isfinite(value) ? value : 0; };
    Position position;
    std::array<int32_t, 2> units{};
    uint8_t type = kPriceUndefined;
    bool hasPrices = false;
    position.shares = stream.GetLong();
    stream.GetInt(&units[0]);
    position.date = DateOfStored(stream.GetDWord());
    SplitComments(stream.GetString(), '\n', false);
    position.commission = finite(stream.GetDouble());
    stream.GetInt(&position.multiplier);
    if (position.multiplier == 0) position.multiplier = 1;
    int32_t kind = stream.GetLong();
    position.useBidAsk = stream.GetLong() != 0;
    stream.GetInt(&units[1]);
    for (const auto color : kStoredColors) m_colors.*color = stream.GetDWord(RowColors().*color);
    if (stream.OpenBlock()) {
        kind = stream.GetLong(kind);
        position.shares = finite(stream.GetDouble(position.shares));
        if (stream.OpenBlock()) {
            type = stream.GetByte(kPriceUndefined);
            hasPrices = stream.BytesLeft() > 0;
            m_lastDay = LastDay(stream.GetLong());
            for (std::optional<double>* price : {&position.basis, &position.stop}) {
                const bool has = stream.GetByte() != 0;
                const double value = finite(stream.GetDouble());
                if (has) *price = value;
            }
            position.countedOn = stream.GetDWord();
            position.contract = stream.GetString();
            m_knownTitle = stream.GetString();
            position.isOfOther = stream.GetByte() != 0;
            m_hotListSymbol = stream.GetString();
        }
        stream.CloseBlock();
    }
    stream.CloseBlock();

    if (m_kind == QuoteRowKind::Subtotal && (kind == int32_t(QuoteRowKind::Divider) || GetComment().starts_with('#')))
        m_kind = QuoteRowKind::Divider;
    if (!IsQuote()) return;
    if (!hasPrices && type != kPriceUndefined) {
        if (units[0]) position.basis = ExactPrice(units[0], type);
        if (units[1]) position.stop = ExactPrice(units[1], type);
    }
    m_priceType = type;
    SetPosition(position);
    if (!hasPrices && type == kPriceUndefined && position.IsHeld()) m_untypedPrices = units; // until the quote tells their type
}
