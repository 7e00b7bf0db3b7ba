// The zones in which the suite can show its times, and the one that the user has chosen.
#pragma once
#include <span>
#include <string>

constexpr int kServerTimeZone = -1; // New York's, unless the user chooses another

struct TimeZoneRow {
    int key; // as stored
    const char* text;
};
std::span<const TimeZoneRow> TimeZones();
int TimeZoneOffset(int key);      // minutes from UTC; that of the servers for an unknown key
std::string PlaceOfZone(int key); // "Australia/Sydney"; empty when there is none
int ChosenTimeZone();             // in the charting program's preferences
