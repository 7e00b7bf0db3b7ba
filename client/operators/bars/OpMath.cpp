#include "client/operators/bars/OpMath.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

namespace {
struct Sign {
    OperatorType type;
    char sign;
};

struct Span {
    uint32_t open = 0, close = 0;
    bool operator==(const Span&) const = default;
};
Span SpanOf(const TRecordSet& set, int32_t record) {
    Span span;
    return set.GetETime(record, TRecordSet::OpenTime, &span.open) && set.GetETime(record, TRecordSet::CloseTime, &span.close) ? span
                                                                                                                              : Span();
}
} // namespace
static constexpr Sign kSigns[] = {{OP_MUL, '*'}, {OP_DIV, '/'}, {OP_ADD, '+'}, {OP_SUB, '-'}, {OP_LT, '<'}, {OP_GT, '>'}, {OP_VBAR, '|'}};

static const OperatorMakerFor<OpMath> s_makers[] = {
    OperatorMakerFor<OpMath>(OP_MUL), OperatorMakerFor<OpMath>(OP_DIV), OperatorMakerFor<OpMath>(OP_ADD), OperatorMakerFor<OpMath>(OP_SUB),
    OperatorMakerFor<OpMath>(OP_LT),  OperatorMakerFor<OpMath>(OP_GT),  OperatorMakerFor<OpMath>(OP_VBAR)};

OpMath::OpMath(uint16_t type, SessionServices& session) : ComputedBars(type, session, kPriceUndefined) {}

bool OpMath::Parse(const OpRequest& request) {
    m_request = request;
    CTokenizer operands(request.GetSymbol(), ",");
    const char* left = operands.NextTokenOutsideParens();
    const char* right = request.GetSymbol() + operands.GetPosition();
    if (request.GetInterval().eTime == ETime::kTicks || !left || !*right) return false;
    for (const char* operand : {left, right})
        if (!m_inputs.emplace_back().request.ParseWithin(request, operand)) return false;
    return true;
}

// Frankfurt's last hour ends at 17:30, a currency's goes on. For what both have of it the currency is also asked for in half hours.
bool OpMath::Create() {
    if (!ComputedBars::Create()) return false;
    if (m_type == OP_VBAR) return true; // which has a bar of either
    for (const size_t cut : {0, 1}) {
        const uint32_t length = LengthOfCutBar(cut);
        OpRequest request = m_inputs[1 - cut].request;
        if (!length || request.GetType() != OP_BAR) continue; // a study of shorter bars is another study
        EInterval interval = request.GetInterval();
        interval.eTime = length;
        request.SetInterval(interval);
        m_finer[1 - cut] = m_inputs.size();
        if (!OpenInput(m_inputs.emplace_back(Input{.request = request}))) return false;
    }
    return true;
}

// Of the bar with which a session ends within a bar of the other input; 0 when none does.
uint32_t OpMath::LengthOfCutBar(size_t from) const {
    const Input &source = m_inputs[from], &target = m_inputs[1 - from];
    const uint32_t interval = source.set->GetIntervalDWord();
    if (!source.hasTimes || !target.hasTimes || interval >= ETime::kDaily || interval != target.set->GetIntervalDWord()) return 0;
    for (int32_t record = 0; record > -int32_t(ETime::kDay / interval); --record) {
        const Span cut = SpanOf(*source.set, record), whole = SpanOf(*target.set, target.set->GetIndex(cut.open, nullptr));
        if (cut.open == whole.open && cut.close < whole.close) return cut.close - cut.open;
    }
    return 0;
}

// Markets that open at different minutes have no hour in common, and the last bar of a session may be shorter than the other's.
static bool HaveOneSpan(const TRecordSet& a, int32_t recordA, const TRecordSet& b, int32_t recordB) {
    if (a.GetIntervalDWord() != b.GetIntervalDWord()) return true; // whoever mixes intervals wants the bar that holds the time
    const Span span = SpanOf(a, recordA);
    return span.open && span == SpanOf(b, recordB);
}

// Records of the same time belong together. Where the trading hours of the two series differ, so do the numbers of their records.
int32_t OpMath::Translate(size_t from, int32_t record, bool* outside) const {
    const Input &source = m_inputs[from], &target = m_inputs[1 - from];
    const bool days = GetIntervalDWord() == ETime::kDaily;
    uint32_t time;
    if (!source.hasTimes || !target.hasTimes || !source.set || !target.set
        || !source.set->GetETime(record, days ? TRecordSet::CloseTime : TRecordSet::OpenTime, &time))
        return record;
    if (!days) {
        const int32_t found = target.set->GetIndex(time, outside);
        if (outside && !*outside) *outside = !HaveOneSpan(*source.set, record, *target.set, found);
        return found;
    }
    const ETime day = time - 1;
    const int32_t found = target.set->GetOperator()->GetRecordOfDay(day);
    if (outside) *outside = found == kNoRecord;
    return found == kNoRecord ? target.set->GetIndex(day.GetValue(), nullptr) : found;
}

// Frankfurt and New York share three hours a day. Before the next ones the last common bar may lie a long weekend back.
int32_t OpMath::FirstToAsk(int32_t first) const {
    constexpr uint32_t kFarthest = 3 * ETime::kDay;
    const uint32_t interval = GetIntervalDWord();
    const auto hoursOf = [](const Input& input) { return input.set ? input.set->GetOperator()->GetSessionID() : uint16_t(0); };
    const Input &a = m_inputs[0], &b = m_inputs[1];
    if (m_type == OP_VBAR || !a.hasTimes || !b.hasTimes || interval >= ETime::kDaily || hoursOf(a) == hoursOf(b)) return first;
    return int32_t(std::max<int64_t>(int64_t(first) - kFarthest / interval, INT32_MIN + 1));
}

// Inputs that another formula has filled bring no notice of what lies farther back.
int OpMath::OnSize(int mode, int32_t first, int32_t last) {
    const int answer = ComputedBars::OnSize(mode, first, last);
    if (mode == AtTime || IsRequestPending()) return answer;
    const int32_t farthest = FirstToAsk(first);
    for (int32_t record = first; record > farthest && (!m_count || m_dataFirst > first);) {
        --record;
        Calculate({record, record});
    }
    return answer;
}

void OpMath::AskInputs(int32_t first, int32_t last) {
    first = FirstToAsk(first);
    const int32_t otherFirst = Translate(m_scale, first), otherLast = Translate(m_scale, last);
    if (TRecordSet* set = Scale()) set->OnSize(first, last);
    if (TRecordSet* other = m_inputs[1 - m_scale].set.get()) other->OnSize(otherFirst, otherLast);
    for (const size_t finer : m_finer)
        if (TRecordSet* set = finer ? m_inputs[finer].set.get() : nullptr)
            set->OnSize(set->GetIndex(SpanOf(*Scale(), first).open, nullptr), set->GetIndex(SpanOf(*Scale(), last).open, nullptr));
}

ComputedBars::Range OpMath::ToOwnRecords(const TRecordSet* input, Range changed) const {
    if (input == Scale() || !m_inputs[1 - m_scale].hasTimes) return changed;
    if (input != m_inputs[1 - m_scale].set.get()) { // the finer one
        const auto own = [&](int32_t record) { return Scale()->GetIndex(SpanOf(*input, record).open, nullptr); };
        return {own(changed.first), own(changed.last)};
    }
    return {Translate(1 - m_scale, changed.first), Translate(1 - m_scale, changed.last + 1)}; // bars may overlap
}

void OpMath::DecidePriceType() {
    if (GetPriceType(Close) != kPriceUndefined) return;
    switch (m_type) {
    case OP_DIV: return SetPriceType(kPriceDecimal4);
    case OP_LT:
    case OP_GT: return SetPriceType(kPriceWhole);
    default: break;
    }
    const TRecordSet* first = m_inputs[0].set.get();
    if (!first) return;
    const uint8_t type = first->GetPriceType(m_inputs[0].fields[Close]);
    if (first->GetPriceType(m_inputs[1].fields[Close]) == type) SetPriceType(type);
}

static double Apply(uint16_t type, double a, double b) { // no number without both
    switch (type) {
    case OP_MUL: return a * b;
    case OP_DIV: return b != 0 ? a / b : std::nan("");
    case OP_ADD: return a + b;
    case OP_SUB: return a - b;
    default: return std::isnan(a) || std::isnan(b) ? std::nan("") : type == OP_LT ? a < b : a > b;
    }
}

ComputedBars::Bar OpMath::Compute(int32_t record) const {
    bool outside = false;
    const int32_t other = Translate(m_scale, record, &outside);
    Bar ours = m_inputs[m_scale].Read(record), theirs = outside ? Bar() : m_inputs[1 - m_scale].Read(other);
    if (outside) ReadCommonPart(record, other, ours, theirs);
    const Bar &a = m_scale == 0 ? ours : theirs, &b = m_scale == 0 ? theirs : ours;
    if (m_type == OP_VBAR) return Merge(a, b);

    Bar bar;
    for (size_t field = 0; field < bar.size(); ++field) bar[field] = Apply(m_type, a[field], b[field]);
    if (m_type == OP_LT || m_type == OP_GT) return bar;
    // Where a price is taken from a number, or divides one, its low gives the high.
    if (const auto isNumber = [](const Bar& side) { return side[High] == side[Low]; }; bar[Low] > bar[High] && (isNumber(a) || isNumber(b)))
        std::swap(bar[Low], bar[High]);
    // The high of a difference is not the difference of the highs. Comparisons with a missing value change nothing.
    if (bar[High] < bar[Close]) bar[High] = bar[Close];
    if (bar[Low] > bar[Close]) bar[Low] = bar[Close];
    if (bar[High] < bar[Open]) bar[High] = bar[Open];
    if (bar[Low] > bar[Open]) bar[Low] = bar[Open];
    if (bar[Low] > bar[High]) std::swap(bar[Low], bar[High]);
    bar.Average();
    return bar;
}

// Of two bars that begin together and don't end so.
void OpMath::ReadCommonPart(int32_t record, int32_t other, Bar& ours, Bar& theirs) const {
    const Span own = SpanOf(*Scale(), record), others = SpanOf(*m_inputs[1 - m_scale].set, other);
    const size_t longer = own.close > others.close ? m_scale : 1 - m_scale;
    if (own.open != others.open || !m_finer[longer]) return;
    const Input& finer = m_inputs[m_finer[longer]];
    const int32_t part = finer.set->GetIndex(own.open, nullptr);
    if (SpanOf(*finer.set, part) != Span{own.open, std::min(own.close, others.close)}) return;
    theirs = m_inputs[1 - m_scale].Read(other);
    (longer == m_scale ? ours : theirs) = finer.Read(part);
}

ComputedBars::Bar OpMath::Merge(const Bar& a, const Bar& b) const {
    const auto volume = [](const Bar& bar) { return std::isnan(bar[Volume]) ? 0 : bar[Volume]; };
    const bool second = volume(b) >= volume(a);
    Bar bar = second ? b : a;
    const Bar& rest = second ? a : b;
    for (const Field field : {Open, High, Low, Close, Volume})
        if (std::isnan(bar[field])) bar[field] = rest[field];
    bar.Average();
    return bar;
}

std::string OpMath::SignText() const { // as the parser reads it
    const auto* const row = std::ranges::find(kSigns, m_type, &Sign::type);
    return Format(Globals().m_bAkExpr_RequireSpaAfterOps ? " %c " : " %c", row->sign);
}

std::string OpMath::Join(const std::string& left, const std::string& right) const {
    return left.empty() || right.empty() ? "" : left + SignText() + right;
}

std::string OpMath::GetTitle() const { return Join(TitleOf(m_inputs[0].set.get()), TitleOf(m_inputs[1].set.get())); }
std::string OpMath::GetExpr(bool regionalPrefix) const {
    return Join(ExprOf(m_inputs[0].set.get(), regionalPrefix), ExprOf(m_inputs[1].set.get(), regionalPrefix));
}

int OpMath::GetLeastTitle() const {
    constexpr int kOfTheSecond = 3;
    return int(TitleOf(m_inputs[0].set.get()).size() + SignText().size()) + kOfTheSecond;
}
