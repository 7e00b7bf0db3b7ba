// Where a test finds its fixtures. Only one file knows the checkout's place, so that the others compile alike in every checkout.
#pragma once
#include <string>

std::string SourcePath(const std::string& fromTop); // "platform/ui/tests/data/figures.txt"
