// The document of an option montage, which asks before its window takes positions and comments away.
#pragma once
#include "ravolt/sheet/SheetDocument.h"

class OptionDocument : public SheetDocument {
    std::string NameEntries() const override;
};
