// Asks which chain of options or futures a quote sheet is to take, and where.
#pragma once
#include "ECommon/OptionSymbolSetRequest.h"
#include "platform/ui/include/Dialog.h"
#include "ravolt/sheet/SheetSources.h"

// That of the symbol under the cursor; of an option, the chain to which it belongs.
void ProposeChain(COptionSymbolSetRequest& request, const std::string& symbol);

class CDlgOptions1 : public CDialog {
public:
    CDlgOptions1(const COptionSymbolSetRequest& request, InsertionMode mode, CWnd* parent);
    const COptionSymbolSetRequest& GetRequest() const { return m_request; } // after OK
    InsertionMode GetMode() const { return m_values.mode; }

    struct Values {
        std::string root, strikeMin, strikeMax;
        int32_t kind = 0, side = 0;
        InsertionMode mode = InsertionMode::NewSheet;
    };

private:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange& dx) override;
    void OnOK() override;

    COptionSymbolSetRequest m_request;
    Values m_values;
};
