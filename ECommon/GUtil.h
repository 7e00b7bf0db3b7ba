// Small services for texts that people read: dumps and reports.
#pragma once
#include "platform/core/include/Types.h"

#include <string>
#include <string_view>
#include <vector>

namespace GUtil {

std::string IndentBraces(std::string_view text);            // one statement a line, three blanks for each open brace
std::string IndentLines(std::string_view text, int blanks); // all lines but the first; the last one gets an end too
bool RemoveNonAscii(std::string& text);                     // was there any?
void TrimTrailingBlanks(std::string& text);
bool EndsWithNoCase(std::string_view text, std::string_view ending);
void SortStrings(std::vector<std::string>& texts); // by their bytes, upper case first

std::string ServerTimeStamp(int64_t serverTime); // in local time, for names of files: 12-25-2005_10:30:00
std::string FormatTimeLocale(int64_t time);
std::string TraceSystemError(int code); // answers what it has traced

void DumpCsaToNotepadFile(const std::vector<std::string>& texts, const std::string& prefix); // of the file's name
void OpenInNotepad(const std::string& path);

void BeepIfEnabled(UINT type = 0); // the user can switch these off

} // namespace GUtil
