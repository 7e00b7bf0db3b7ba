// The document of a chart, whose entries are lines and notes.
#pragma once
#include "ravolt/base/Document.h"

class ChartDocument : public EDocument {
    std::string NameEntries() const override;
};
