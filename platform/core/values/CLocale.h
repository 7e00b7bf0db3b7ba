// The C locale, for the few library calls that know no other way to be free of the user's one.
#pragma once
#include <clocale>
#include <locale.h>

inline locale_t CLocale() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}
