#include "client/indicators/Indicator.h"

#include "client/indicators/IndicatorOperator.h"

#include <map>

Title::Title(const char* number, std::vector<const char*> patterns)
    : choose([number, patterns](const Arguments& arguments) {
          const Index i = arguments.Whole(number);
          return patterns[i > 0 && i < std::ssize(patterns) ? size_t(i) : 0];
      }) {}

static std::map<uint16_t, Indicator>& Indicators() { // filled while the library is loaded
    static std::map<uint16_t, Indicator> indicators;
    return indicators;
}

IndicatorEntry::IndicatorEntry(Indicator indicator, OperatorMaker maker) {
    const uint16_t type = indicator.type;
    Indicators().emplace(type, std::move(indicator));
    AddOperatorMaker(type, DataPath::Any, maker ? maker : MakeOperator<IndicatorOperator>);
}

const Indicator& FindIndicator(uint16_t type) { return Indicators().at(type); }
