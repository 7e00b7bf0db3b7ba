// JMA, VEL and DMX, whose formulas lie in a module of their own.
#include "outside/jurik/jurik.h"

#include "ECommon/EPrice.h"
#include "client/indicators/IndicatorOperator.h"
#include "platform/core/include/Process.h"

#include <mutex>

namespace {

std::mutex s_moduleLock; // the module serves one caller at a time

// What a call of the module does with the series.
struct Feeding {
    int end;
    int* handle;
    int update;
};

struct Average {
    static constexpr char kFunction[] = "JMAUT";
    static constexpr size_t kInputs = 1, kOutputs = 1;
    explicit Average(const Arguments& given) : length(given.Real("length")), phase(given.Real("phase")) {}
    int Call(void* function, const double* in, double* out, Feeding how) const {
        return reinterpret_cast<decltype(&JMAUT)>(function)(in[0], length, phase, out, how.end, how.handle, how.update);
    }
    double length, phase;
};

struct Velocity {
    static constexpr char kFunction[] = "VELUT";
    static constexpr size_t kInputs = 1, kOutputs = 1;
    explicit Velocity(const Arguments& given) : length(int(given.Whole("length"))) {}
    int Call(void* function, const double* in, double* out, Feeding how) const {
        return reinterpret_cast<decltype(&VELUT)>(function)(in[0], length, out, how.end, how.handle, how.update);
    }
    int length;
};

struct Directions {
    static constexpr char kFunction[] = "DMXUT";
    static constexpr size_t kInputs = 3, kOutputs = 3;
    explicit Directions(const Arguments& given) : length(given.Real("length")) {}
    int Call(void* function, const double* in, double* out, Feeding how) const {
        return reinterpret_cast<decltype(&DMXUT)>(function)(in[0], in[1], in[2], &out[0], &out[1], &out[2], length, how.end, how.handle,
                                                            how.update);
    }
    double length;
};

// Keeps one series of the module open. The module can only take back the last value, so an earlier change begins the series anew.
template <class Formula> class JurikOperator : public IndicatorOperator {
public:
    using IndicatorOperator::IndicatorOperator;
    ~JurikOperator() override {
        EndSeries();
        if (m_module) FreeModule(m_module);
    }

    bool Create() override {
        m_module = LoadModule(kJurikModule);
        m_function = m_module ? FindSymbol(m_module, Formula::kFunction) : nullptr;
        return m_function && IndicatorOperator::Create();
    }

private:
    using Inputs = std::array<double, Formula::kInputs>;
    using Outputs = std::array<double, Formula::kOutputs>;

    void Compute(Pass& pass) override {
        const auto inputs = pass.Inputs<Formula::kInputs>();
        const auto outputs = pass.Outputs<Formula::kOutputs>();
        const auto hasAll = [&](Index i) { return std::ranges::all_of(inputs, [i](const double* column) { return Has(column[i]); }); };
        const bool goesOn = pass.from > m_lastFed || (pass.from == m_lastFed && pass.from < pass.size && hasAll(pass.from));
        if (!goesOn) EndSeries();

        const Formula formula(pass.arguments);
        const std::lock_guard lock(s_moduleLock);
        for (Index i = goesOn ? pass.from : 0; i < pass.size; ++i) {
            if (!hasAll(i)) continue;
            Inputs in;
            Outputs out;
            for (size_t k = 0; k < in.size(); ++k) in[k] = inputs[k][i];
            if (formula.Call(m_function, in.data(), out.data(), {.end = 0, .handle = &m_handle, .update = i == m_lastFed}) != kJurikOk)
                continue;
            m_lastFed = i;
            for (size_t k = 0; k < out.size(); ++k) outputs[k][i] = out[k];
        }
    }

    void EndSeries() {
        m_lastFed = -1;
        if (m_handle == 0) return;
        const std::lock_guard lock(s_moduleLock);
        Formula(GetArguments()).Call(m_function, Inputs().data(), Outputs().data(), {.end = 1, .handle = &m_handle, .update = 0});
        m_handle = 0;
    }

    void* m_module = nullptr;
    void* m_function = nullptr;
    int m_handle = 0;
    Index m_lastFed = -1;
};

constexpr double kShortestLength = 3;

Index Lookback(const Arguments& given) { return std::max<Index>(6 * given.Whole("length"), 200) + 50; }

const IndicatorEntry s_jma(
    {
        .type = OP_JMA,
        .meaning = "A smooth average that lags little, by a formula of the suite's own.",
        .arguments =
            {FieldName(), Length("length", kShortestLength), {"phase", ArgumentRule::Whole, -100, 100}, Offset(ArgumentRule::Extra)},
        .inputs = {kNamedField},
        .outputs = {{"MA", "JMA({field},{length},{phase})"}},
        .standsForClose = "MA",
        .title = "Jurik JMA Moving Average ({input}) Len:{length} Phase:{phase}",
        .lookback = Lookback,
    },
    MakeOperator<JurikOperator<Average>>);

const IndicatorEntry s_velocity(
    {
        .type = OP_VEL,
        .meaning = "A smooth momentum, by a formula of the suite's own.",
        .arguments = {FieldName(), Length(), Optional("mode", ArgumentRule::Whole)}, // the mode only for the texts
        .inputs = {kNamedField},
        .outputs = {{"VEL", Title("mode", {"VEL({length})", "ROC({length})", "VEL Ratio({length})"})}},
        .title = Title("mode", {"VEL ({input}) Len:{length}", "Rate-Of-Change ({input}) Len:{length}", "VEL Ratio ({input}) Len:{length}"}),
        .lookback = Lookback,
    },
    MakeOperator<JurikOperator<Velocity>>);

const IndicatorEntry s_dmx(
    {
        .type = OP_DMX,
        .meaning = "A smooth directional movement, by a formula of the suite's own.",
        .arguments = {Length("length", kShortestLength), Optional("unused", ArgumentRule::Whole)},
        .inputs = {kHighOrClose, kLowOrClose, kLastOrClose},
        .outputs = {"DMX", "+DI", "-DI", {"TR", nullptr}}, // the last stays empty
        .priceType = kPriceDecimal2,
        .title = "DMX ({input}) {length} 0",
        .lookback = Lookback,
    },
    MakeOperator<JurikOperator<Directions>>);

} // namespace
