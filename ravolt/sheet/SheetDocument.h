// The document of a quote sheet, whose entries are positions and comments.
#pragma once
#include "ravolt/base/Document.h"

class SheetDocument : public EDocument {
    std::string NameEntries() const override;
};
