// The document of an option montage, whose entries are positions and comments.
#pragma once
#include "ravolt/base/Document.h"

class OptionDocument : public EDocument {
    std::string NameEntries() const override;
};
