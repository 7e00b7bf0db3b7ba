#include "ravolt/panes/RecSetCurve.h"

#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/panes/ChartHost.h"
#include "ravolt/panes/HScalePane.h"

#include <algorithm>
#include <utility>

constexpr int kMaxExpression = 12004;

TRecSetCurve::~TRecSetCurve() { pArkwellClient->DeleteTRecordSet(m_pRecSet); }

bool TRecSetCurve::ChangeExpr(const std::string& text, bool rebind, bool announce) {
    std::string wanted = text;
    std::string buffer(std::max<size_t>(text.size() * 2, 256), '\0');
    if (m_pRecSet && m_pRecSet->GetNewExpr(buffer.data(), int(buffer.size()), text.c_str())) wanted = buffer.c_str();
    TRecordSet* set = pArkwellClient->CreateTRecordSet(wanted.c_str());
    if (!set) return false;
    SetRecordSet(set, IsTickExpression(wanted));

    if (std::string symbol; announce && GetExpr(symbol, false)) Frame().AddRecentSymbol(symbol);
    if (m_view.m_pHScale) m_view.m_pHScale->Relayout();
    if (rebind) Bind();
    return true;
}

void TRecSetCurve::SetRecordSet(TRecordSet* set, bool ticks) {
    pArkwellClient->DeleteTRecordSet(m_pRecSet);
    m_pRecSet = set;
    m_bTick = ticks;
    ++m_numbering;
    m_bResetSeen = false;
}

// Where the fields of bars and of ticks lie; null: that kind has none.
static constexpr struct {
    int16_t TRecSetCurve::*member;
    const char *bar, *tick;
} kFields[] = {
    {&TRecSetCurve::m_ixOpen, "Open", nullptr},
    {&TRecSetCurve::m_ixHigh, "High", nullptr},
    {&TRecSetCurve::m_ixLow, "Low", nullptr},
    {&TRecSetCurve::m_ixClose, "Close", "Close"},
    {&TRecSetCurve::m_ixVolume, "Volume", "Size"},
    {&TRecSetCurve::m_ixOpenInt, "OpenInt", nullptr},
    {&TRecSetCurve::m_ixFilterHigh, "FilterHigh", nullptr},
    {&TRecSetCurve::m_ixFilterLow, "FilterLow", nullptr},
    {&TRecSetCurve::m_ixAvgHL, "AvgHL", nullptr},
    {&TRecSetCurve::m_ixAvgHLC, "AvgHLC", nullptr},
    {&TRecSetCurve::m_ixAvgOHLC, "AvgOHLC", nullptr},
    {&TRecSetCurve::m_ixAvgOC, "AvgOC", nullptr},
    {&TRecSetCurve::m_ixCorpActs, "CorpActs", nullptr},
    {&TRecSetCurve::m_ixCorpActsN, "CorpActsN", nullptr},
    {&TRecSetCurve::m_ixCorpActsD, "CorpActsD", nullptr},
    {&TRecSetCurve::m_ixBASCodes, nullptr, "BASCodes"},
    {&TRecSetCurve::m_ixPrice, nullptr, "Price"},
};

int TRecSetCurve::Bind() {
    if (!m_pRecSet) return 0;
    for (const auto& field : kFields) {
        const char* name = m_bTick ? field.tick : field.bar;
        this->*field.member = name ? m_pRecSet->GetFieldIx(name) : int16_t(-1);
    }
    m_pRecSet->SetSink(this);

    CHScalePane* scale = m_view.m_pHScale.get();
    if (scale) scale->SetAnchorTime(m_pRecSet->GetETime0());
    const int result = m_pRecSet->Init(std::max(scale ? scale->ComputeNRecs() : 1, 1), 0);
    if (!scale) return result;
    int32_t first = 0, last = 0;
    m_pRecSet->GetRecRange(&first, &last);
    scale->PlaceLast(last);
    if (const int32_t blank = scale->BlankBars()) {
        scale->ScrollBy(blank);
        m_pRecSet->Scroll(blank, true);
    }
    return result;
}

// ---- Questions

// Bars may come before the quote that tells how their prices are written. As whole numbers they would be other prices, also in alerts.
static uint8_t KnownType(uint8_t type) { return type == kPriceUndefined ? uint8_t(kPriceDecimal4) : type; }

uint8_t TRecSetCurve::GetPriceType(int16_t field) const {
    return m_pRecSet && field != -1 ? KnownType(m_pRecSet->GetPriceType(field)) : uint8_t(0);
}
double TRecSetCurve::GetMaxDoubleInField(int16_t field) const {
    return m_pRecSet && field >= 0 ? m_pRecSet->GetMaxDoubleInField(field) : 0;
}
double TRecSetCurve::GetMinDoubleInField(int16_t field) const {
    return m_pRecSet && field >= 0 ? m_pRecSet->GetMinDoubleInField(field) : 0;
}

bool TRecSetCurve::GetScaleInfo(ScaleInfo& info, int16_t maxField, int16_t minField) const {
    if (!m_pRecSet) return false;
    info.pricetype = GetPriceType(maxField);
    int32_t first = 0, last = 0;
    m_pRecSet->GetRecRange(&first, &last);
    --first; // the window has only as many records as there are gaps between the bars in sight
    info.dMax = m_pRecSet->GetMaxDoubleInField(first, last, maxField);
    info.dMin = m_pRecSet->GetMinDoubleInField(first, last, minField);
    double value; // the extremes of no values are 0 too
    uint8_t type;
    return info.dMax != 0 || info.dMin != 0 || GetLastDouble(value, type, maxField);
}

bool TRecSetCurve::GetExpr(std::string& text, bool withInterval) const {
    char buffer[kMaxExpression] = "", interval[64] = "";
    if (!m_pRecSet || !m_pRecSet->GetExpr(buffer, sizeof buffer, false, nullptr)) return false;
    text = buffer;
    if (withInterval) {
        m_pRecSet->GetIntervalString(interval, sizeof interval, false);
        text.append(",").append(interval);
    }
    return true;
}

template <class Value, class Read>
static bool NewestValue(const TRecordSet* set, int16_t field, Value& value, uint8_t& priceType, Value none, Read read) {
    if (!set || field == -1) return false;
    priceType = set->GetPriceType(field);
    value = none;
    const CTRecordSetLocker lock(set);
    int32_t first = 0, last = 0;
    if (!set->GetRecRange(&first, &last)) return false;
    for (int64_t record = last; record >= first; --record)
        if ((set->*read)(int32_t(record), field, &value)) return true;
    return false;
}
bool TRecSetCurve::GetLastDWord(uint32_t& value, uint8_t& priceType, int16_t field) const {
    return NewestValue(m_pRecSet, field, value, priceType, 0x80000000u, &TRecordSet::GetRecDWord);
}
bool TRecSetCurve::GetLastDouble(double& value, uint8_t& priceType, int16_t field) const {
    const bool found = NewestValue(m_pRecSet, field, value, priceType, -2147483648.0, &TRecordSet::GetRecDouble);
    if (found) priceType = KnownType(priceType);
    return found;
}

bool TRecSetCurve::IsRequestPending() const { return m_pRecSet && m_pRecSet->IsRequestPending(); }
void TRecSetCurve::Scroll(int32_t count) {
    if (m_pRecSet) m_pRecSet->Scroll(count, true);
}
void TRecSetCurve::SetNRecs(int32_t count) {
    if (m_pRecSet) m_pRecSet->SetNRecs(count, true);
}

void TRecSetCurve::OnChange(TRecordSet*, int code, int32_t a, int32_t b) {
    if (!m_pRecSet) return;
    if (code == 0) m_view.WindowSlid(*this, a);
    if (code == 1) m_view.RecordsChanged(*this, a, b);
    if (code != 2) return;
    ++m_numbering;
    // A reset follows every request. Only the first one lays the chart out anew; later ones may still bring the price type.
    if (!std::exchange(m_bResetSeen, true))
        m_view.RecordsReset(*this);
    else if (int32_t first, last; m_pRecSet->GetRecRange(&first, &last))
        m_view.RecordsChanged(*this, first, last);
}

// Alerts

// The newest of all bars, and not of those in sight.
static std::optional<double> PresentPrice(const TRecordSet& set, int16_t field) {
    const CTRecordSetLocker lock(&set);
    const auto loaded = LoadedRecords(set);
    if (!loaded) return {};
    double price;
    for (int64_t record = loaded->last; record >= loaded->first; --record)
        if (set.GetRecDouble(int32_t(record), field, &price)) return price;
    return {};
}

std::optional<AlarmPreset> TRecSetCurve::AlertAt(std::optional<double> price) const {
    AlarmPreset preset;
    double last;
    uint8_t type;
    const int16_t field = m_bTick ? m_ixPrice : m_ixClose;
    if (!GetExpr(preset.symbol, false) || !GetLastDouble(last, type, field)) return std::nullopt;
    last = PresentPrice(*m_pRecSet, field).value_or(last);
    if (const MapSymbol_FindTagOrChain map(preset.symbol.c_str(), 1); map) preset.symbol = map.getOutFront();
    preset.target = WithCurrencyDecimals(Trim(PriceDoubleToText(price.value_or(last), type)), preset.symbol, type);
    const auto units = uint32_t(PriceToUnits(price.value_or(last), type));
    OutputDebugString(Format("RawPrice Before #%d: %x %s\n", price ? 2 : 1, units, price ? preset.symbol : preset.target));
    preset.atOrBelow = price && *price <= last;
    preset.isPresentValue = !price;
    return preset;
}

bool TRecSetCurve::AddAlert(std::optional<double> price) const {
    const auto preset = AlertAt(price);
    if (preset) Frame().AskNewAlarm(*preset);
    return preset.has_value();
}

int TRecSetCurve::AddAlerts(const std::vector<double>& prices) const {
    std::vector<AlarmPreset> presets;
    for (const double price : prices)
        if (const auto preset = AlertAt(price)) presets.push_back(*preset);
    int count = 0;
    for (AlarmPreset& preset : presets) {
        preset.ask = false;
        if (!Frame().AskNewAlarm(preset)) break; // the others would bring the same complaint
        ++count;
    }
    return count;
}
