// The splits of one symbol, as the client library knows them.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgCorpActs : public CDialog {
public:
    CDlgCorpActs(CWnd* parent, const std::string& symbol);
    struct Values {
        std::string lines;
    };

private:
    Values m_values;
};
