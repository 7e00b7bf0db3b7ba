// What a window's "Export, Data..." does: asks for the file, gets the data, writes them and tells what went wrong.
#pragma once
#include <string>

void ExportRecordSet(const std::string& expression, bool ticks);
void ImportTRecordSet(const std::string& expression, bool ticks); // only says that data can't be imported

std::string ProposedExportName(const std::string& expression, bool ticks); // "NYSE-XYZ-5", "NYSE-XYZ-TS"
