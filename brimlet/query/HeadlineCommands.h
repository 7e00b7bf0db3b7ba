// The texts by which the news library is told to change headlines.
#pragma once
#include "outside/mardrel/HeadlineRecord.h"

constexpr char kDeleteCommand[] = "DELETE";

inline std::string SetCommand(HeadlineField mark, bool on) { return Format("SET;%d=%d", mark, on); }

// "SET;2=1;11==501 OR 11==502"
inline std::string ForHeadlines(std::string command, std::span<const int32_t> headlines) {
    const std::string isId = Format("%d==", HeadlineField::Id);
    for (const int32_t& headline : headlines)
        command.append(&headline == headlines.data() ? ";" : " OR ").append(isId).append(std::to_string(headline));
    return command;
}
