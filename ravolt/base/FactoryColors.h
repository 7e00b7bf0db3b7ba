// What becomes of stored colours on a desktop whose palette has changed since.
#pragma once
#include "platform/core/include/Types.h"

#include <algorithm>
#include <initializer_list>

// Colours that all are still those that a palette begins with were never chosen, and become those of the desktop. One that differs keeps
// all.
template <class Colors, class Members>
void FollowDesktop(Colors& read, const Members& members, std::initializer_list<Colors> factories, const Colors& desktop) {
    const auto isFactory = [&](const Colors& factory) {
        return std::ranges::all_of(members, [&](auto member) { return read.*member == factory.*member; });
    };
    if (std::ranges::none_of(factories, isFactory)) return;
    for (const auto member : members) read.*member = desktop.*member;
}
