// Where each preference is kept in the profile, and what has to happen when it changes. The rows are in Preferences.cpp.
#pragma once
#include "ECommon/Globals.h"
#include "ravolt/base/Preferences.h"

#include <variant>

// Bits of WM_PREFERENCES_CHANGED. The frame does each once, however many values ask for it.
enum PreferenceEffect : uint32_t {
    kNoEffect = 0, // the value is looked at when it is needed
    kSetCaches = 1 << 0,
    kRetitleFrame = 1 << 1,
    kRetitleWindows = 1 << 2,
    kTrimRecentSymbols = 1 << 3,
    kRefreshWindows = 1 << 4,
    kSetLeadingZeros = 1 << 5,
    kRelayoutCharts = 1 << 6,
    kSetRightMargin = 1 << 7,
    kSetWallpaper = 1 << 8,
    kRestaleDepth = 1 << 9,
    kSetTimeZone = 1 << 10,
    kAskInterestRate = 1 << 11,
    kRepriceOptions = 1 << 12,
    kCheckCleardown = 1 << 13,
    kLimitHotLists = 1 << 14
};

template <class... T> struct PreferenceTypes {
    using Value = std::variant<T...>;
    using Member = std::variant<T Preferences::*..., T CGlobals::*...>;
};
// A real is stored as a text, any other number as its bytes.
using Preference = PreferenceTypes<int32_t, uint8_t, double, ETime, std::array<int32_t, 3>, std::string>;

struct PreferenceRow {
    const char *section, *name;
    Preference::Member member;
    uint32_t effects = kNoEffect;
    bool (*applies)() = nullptr; // when it says no, the value is neither read nor stored
    bool isSecret = false;       // a text that stands protected in the profile

    Preference::Value Get() const;
    void Set(const Preference::Value& value) const;
    void Read() const; // a missing value leaves the member as it is
    void Store() const;
};

std::span<const PreferenceRow> PreferenceRows();
size_t PreferenceIndex(const Preference::Member& member); // it must have a row

inline void StorePreference(const Preference::Member& member) { PreferenceRows()[PreferenceIndex(member)].Store(); }
