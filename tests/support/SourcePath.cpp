#include "tests/support/SourcePath.h"

std::string SourcePath(const std::string& fromTop) { return SOURCE_FOLDER "/" + fromTop; }
