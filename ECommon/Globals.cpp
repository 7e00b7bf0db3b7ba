#include "ECommon/Globals.h"

CGlobals* pGlobals = nullptr;

static constexpr GlobalSetting kSettings[] = {
#define SETTING(key, start) {#key, &CGlobals::m_##key, start},
#include "ECommon/GlobalSettings.inc"
#undef SETTING
};
std::span<const GlobalSetting> GlobalSettings() { return kSettings; }

CGlobals::CGlobals() { pGlobals = this; }

CGlobals::CGlobals(Zeros) {
    for (const GlobalSetting& setting : kSettings) this->*setting.member = 0;
}

CGlobals::~CGlobals() {
    if (pGlobals == this) pGlobals = nullptr;
}

CGlobals& Globals() {
    if (pGlobals) return *pGlobals;
    static CGlobals& zeros = *new CGlobals(CGlobals::Zeros{}); // threads may still ask while the process ends
    return zeros;
}
