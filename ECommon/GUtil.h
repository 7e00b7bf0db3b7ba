// Small services for texts that people read: dumps and reports.
#pragma once
#include <string>
#include <string_view>

namespace GUtil {

std::string IndentBraces(std::string_view text); // one statement a line, three blanks for each open brace

} // namespace GUtil
