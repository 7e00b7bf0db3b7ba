// Numbers as reports write them, and the few text rules in which the statistics library differs from the layer.
#pragma once
#include "platform/core/include/Process.h"

#include <string>
#include <string_view>
#include <vector>

namespace statlib {

std::string SizeToText(uint64_t bytes); // whole units, cut: "1023 KB"
std::string HexText(uint64_t value);    // at least eight digits
std::string HexAndSizeText(uint64_t bytes);
std::string VersionText(const VersionDetails& version);
std::string LocalTimeStamp(); // "05.03.2016 14:07:09.031"
std::string HexDump(std::string_view bytes, size_t bytesPerLine = 0);

std::string TrimText(std::string_view text);    // of blanks, tabs and line ends
std::string ToLowerText(std::string_view text); // both change A to Z only
std::string ToUpperText(std::string_view text);

enum TextTransform : uint32_t { kLower = 1, kUpper = 2, kTrim = 4 };
std::string TransformText(uint32_t flags, std::string_view text); // lower and upper together leave the case alone

std::vector<std::string> SplitText(std::string_view text, std::string_view delimiters); // no token is empty
std::string JoinText(const std::vector<std::string>& list, std::string_view separator); // none follows an empty element

} // namespace statlib
