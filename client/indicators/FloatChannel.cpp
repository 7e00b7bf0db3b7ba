// The range of as many bars as it takes to trade a share of the symbol's float, for two such shares.
#include "ECommon/EPrice.h"
#include "client/include/SnapshotSet.h"
#include "client/indicators/IndicatorOperator.h"
#include "client/indicators/Window.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/SessionServices.h"

namespace {

struct Bars {
    explicit Bars(const Pass& pass) : high(pass.inputs[0].data()), low(pass.inputs[1].data()), volume(pass.inputs[2].data()) {}
    bool Exist(Index i) const { return Has(high[i], low[i], volume[i]); }
    double Volume(Index i) const { return Exist(i) ? std::max(volume[i], 0.0) : 0; }
    // The latest bar from which those before `end` reach the target; -1 when all of them don't.
    Index Reach(Index end, double target) const {
        for (double total = 0; --end >= 0;)
            if ((total += Volume(end)) >= target) break;
        return end;
    }
    const double *high, *low, *volume;
};

// The bars up to the one added last that just reach a volume.
class Turnover {
public:
    Turnover(const Pass& pass, Index start, double target)
        : m_bars(pass), m_range(pass, pass.size - start), m_oldest(start), m_target(target) {}

    [[gnu::always_inline]] void Add(Index i) {
        m_range.Add(m_bars.high[i], m_bars.low[i]);
        m_volume += m_bars.Volume(i);
        for (; m_volume - m_bars.Volume(m_oldest) >= m_target; ++m_oldest) {
            m_volume -= m_bars.Volume(m_oldest);
            if (m_bars.Exist(m_oldest)) m_range.DropOldest();
        }
    }
    double Volume() const { return m_volume; }
    void Write(const std::array<double*, 4>& columns, Index i) const {
        const auto [upper, middle, lower, turn] = columns;
        const double high = m_range.High(), low = m_range.Low();
        upper[i] = high;
        lower[i] = low;
        middle[i] = (high + low) / 2;
        turn[i] = double(m_range.Count());
    }

private:
    const Bars m_bars;
    WindowRange m_range;
    Index m_oldest;
    const double m_target;
    double m_volume = 0;
};

double Target(const Pass& pass, const char* percentage) { return pass.arguments.Real(percentage) * pass.arguments.Real("float") / 100; }

void FloatChannel(Pass& pass) {
    const double fullTarget = Target(pass, "length"), fractionTarget = Target(pass, "fraction");
    if (!(fullTarget > 0 && fractionTarget > 0)) return;
    const Bars bars(pass);
    const Index start = std::max<Index>(bars.Reach(pass.from, std::max(fullTarget, fractionTarget)), 0);
    Turnover full(pass, start, fullTarget), fraction(pass, start, fractionTarget);
    const auto fullColumns = pass.Outputs<4>(), fractionColumns = pass.Outputs<4>(4);
    for (Index i = start; i < pass.size; ++i) {
        if (!bars.Exist(i)) continue;
        full.Add(i);
        fraction.Add(i);
        if (i < pass.from || full.Volume() < fullTarget) continue;
        full.Write(fullColumns, i);
        if (full.Volume() >= fractionTarget) fraction.Write(fractionColumns, i); // it never reaches further back than the full one
    }
}

// Twice the history each time, until the target is reached.
Index FirstNeeded(const Pass& pass, Index first) {
    const double target = Target(pass, "length");
    const Index end = std::min(first + 1, pass.size);
    if (target <= 0 || end <= 0 || end > kLongestLength || Bars(pass).Reach(end, target) >= 0) return first;
    return -std::max<Index>(end, 100);
}

const char* CheckFraction(Arguments& given) {
    if (given.Whole("fraction") < 1 || given.Whole("fraction") >= given.Whole("length")) given.Set("fraction", 50);
    return nullptr;
}

// The float comes with the symbol's quote, which may be later than the bars.
class FloatChannelOperator : public IndicatorOperator, private ISSSetSink {
public:
    using IndicatorOperator::IndicatorOperator;

    bool Create() override {
        if (GetInputRequest().GetInterval().eTime < ETime::kDaily) {
            // Who has chosen it from the menu knows it by this name.
            m_session.GetOperatorMgr().NoteRefusal("The Float Turnover Channel needs bars of days or longer.");
            return false;
        }
        if (!IndicatorOperator::Create()) return false;
        m_quote.reset(m_session.CreateSnapshotSet(GetInputRequest().GetSymbol()));
        if (!m_quote) return false;
        m_quote->Init();
        m_quote->SetSink(this);
        ReadFloat();
        return true;
    }

private:
    void Release() override {
        m_quote.reset();
        IndicatorOperator::Release();
    }
    void OnUpdate(SnapshotSet*, uint8_t, const uint8_t*) override { ReadFloat(); }
    void ReadFloat() {
        constexpr double kSharesPerUnit = 1'000'000;
        const double shares = m_quote->RetDouble(Snap::Float) * kSharesPerUnit;
        if (!(shares > 0) || shares == GetArguments().Real("float")) return;
        GetArguments().Set("float", shares);
        ComputeAnew();
    }

    std::unique_ptr<SnapshotSet> m_quote;
};

const IndicatorEntry s_floatChannel(
    {
        .type = OP_FTC,
        .meaning = "The highest high and the lowest low since so many percent of the float were traded, and the middle between them.",
        .arguments = {Length(), Offset(ArgumentRule::Required), Optional("fraction", ArgumentRule::Whole)}, // percentages of the float
        .check = CheckFraction,
        .inputs = {kHighOrClose, kLowOrClose, {"Volume"}},
        .outputs = {"Upper100", "Mid100", "Lower100", "Turn100", "Upper50", "Mid50", "Lower50", "Turn50"},
        .priceType = kPriceDecimal2,
        .title = "Float Turnover Channel ({input}) Len:{length}, FracLen:{fraction}",
        .firstNeeded = FirstNeeded,
        .formula = FloatChannel,
    },
    MakeOperator<FloatChannelOperator>);

} // namespace
