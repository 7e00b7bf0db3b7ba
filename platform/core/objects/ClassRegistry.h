// Looks up what RegisterObjectClass has written.
#pragma once
#include <string>

std::string ClassIdOf(const std::string& programmaticOrClassId); // in capitals; empty for an unknown programmatic id
std::string ProgramOfClass(const std::string& classId);
