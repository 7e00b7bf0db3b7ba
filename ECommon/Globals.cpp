#include "ECommon/Globals.h"

CGlobals* pGlobals = nullptr;

static constexpr int32_t CGlobals::*kSettings[] = {
#define SETTING(key, start) &CGlobals::m_##key,
#include "ECommon/GlobalSettings.inc"
#undef SETTING
};

CGlobals::CGlobals() { pGlobals = this; }

CGlobals::CGlobals(Zeros) {
    for (const auto setting : kSettings) this->*setting = 0;
}

CGlobals::~CGlobals() {
    if (pGlobals == this) pGlobals = nullptr;
}

CGlobals& Globals() {
    if (pGlobals) return *pGlobals;
    static CGlobals& zeros = *new CGlobals(CGlobals::Zeros{}); // threads may still ask while the process ends
    return zeros;
}
