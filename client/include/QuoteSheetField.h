// One field of the quote catalogue, as the service defines it at run time. Its texts live as long as the process, so records may be copied.
#pragma once
#include "platform/core/include/Types.h"

struct QuoteSheetField {
    const char* name = "";
    int nameId = 0;
    const char* abbreviation = "";
    int abbreviationId = 0;
    int16_t fieldId = -1;
    int alertsAllowed = 0;
    int formatKind = 36;
    const char* heading = nullptr; // opens a menu group
    int headingId = 0;
    int menuFlags = 0;
};
