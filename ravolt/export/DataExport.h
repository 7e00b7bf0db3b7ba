// What a window's "Export, Data..." does: asks for the file, gets the data, writes them and tells what went wrong.
#pragma once
#include <string>

class TRecordSet;

// What of an expression's data a window shows.
struct ShownPart {
    const TRecordSet* set = nullptr; // none while its symbol is unknown
    std::string parameters = {};     // of the request: filter and dates
    std::string filter = {};         // in words
};

void ExportRecordSet(const std::string& expression, bool ticks, const ShownPart& shown);
void ImportTRecordSet(const std::string& expression, bool ticks); // only says that data can't be imported

std::string ProposedExportName(const std::string& expression, bool ticks); // "NYSE-XYZ-5", "NYSE-XYZ-TS"
