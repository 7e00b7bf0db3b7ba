// Makes the sample market the server that crash reports and usage statistics go to. What the user has set instead stays.
#pragma once
#include <string>

[[nodiscard]] bool SetUpReports(const std::string& programFolder);
