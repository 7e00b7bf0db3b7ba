// Small services for texts that people read: dumps and reports.
#pragma once
#include "platform/core/include/Types.h"

#include <string>
#include <string_view>
#include <vector>

namespace GUtil {

std::string IndentBraces(std::string_view text); // one statement a line, three blanks for each open brace
bool RemoveNonAscii(std::string& text);          // was there any?

void DumpCsaToNotepadFile(const std::vector<std::string>& texts, const std::string& prefix); // of the file's name
void OpenInNotepad(const std::string& path);

void BeepIfEnabled(UINT type = 0); // the user can switch these off

} // namespace GUtil
