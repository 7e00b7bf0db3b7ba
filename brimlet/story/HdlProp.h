// The properties of one headline.
#pragma once
#include "outside/mardrel/HeadlineRecord.h"
#include "platform/ui/include/Dialog.h"

class CGlimberDocument;

class CHdlProp : public CDialog {
public:
    static constexpr UINT kNumber = 146, kPage = 1022;

    CHdlProp(const CGlimberDocument& document, const HeadlineRecord& headline, CWnd* parent);

private:
    BOOL OnInitDialog() override;

    std::string m_html;
};
