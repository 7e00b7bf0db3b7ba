#include "ravolt/panes/Study.h"

#include "ECommon/EPrice.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <map>

static std::map<int, StudyMaker::Make>& Makers() {
    static std::map<int, StudyMaker::Make> makers;
    return makers;
}

StudyMaker::StudyMaker(int type, Make make) { Makers()[type] = std::move(make); }

std::unique_ptr<CStudy> CreateStudy(int type, CDataPane& pane) {
    const auto maker = Makers().find(type == kOldDailyPivotStudy ? kDailyPivotStudy : type);
    return maker != Makers().end() ? maker->second(pane) : nullptr;
}

bool IsPriceValuedType(int type) {
    return (type >= kMovingAverageStudy && type <= kParabolicSarStudy) || type == kMomentumStudy || type == kAtrStudy;
}
bool CStudy::IsPriceValued() const { return IsPriceValuedType(m_type); }

static size_t CountDecimals(const std::string& text) { return text.size() - 1 - text.find('.'); }

size_t IndicatorDecimals(double value) { return CountDecimals(PriceDoubleToText(value, kMillionths)); }

std::string IndicatorText(double value, size_t decimals) {
    std::string text = PriceDoubleToText(value, uint8_t(kPriceDecimal1 + decimals - 1)); // without zeros at the end
    return text.append(decimals - CountDecimals(text), '0');
}

const char* GetPriceFieldName(int index) {
    static const char* const kNames[] = {"Open", "High", "Low", "Close", "AvgHL", "AvgHLC", "AvgOHLC", "AvgOC", "Volume"};
    return kNames[index >= 0 && index < int(std::size(kNames)) ? index : kCloseField];
}

int GetSelectedLineWidth(int width, bool selected) { return selected ? std::max(width * 4 / 3, width + 1) : width; }

std::function<bool()> CStudy::WatchLifetime() const {
    return [study = std::weak_ptr(m_lifetime), pane = m_pane.Studies().Lifetime()] { return !study.expired() && !pane.expired(); };
}
