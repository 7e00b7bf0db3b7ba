// Headline, time, source and symbols above a story. A member of the preview pane.
#pragma once
#include "brimlet/query/QueryFields.h"
#include "outside/mardrel/HeadlineRecord.h"
#include "platform/ui/include/WebView.h"

class CGlimberDoc;

class CBannerPane : private WebListener, public CWebView {
public:
    static constexpr int kHeight = 60;

    CBannerPane();
    void Show(CGlimberDoc& document, const std::optional<HeadlineRecord>& headline);

private:
    bool OnBeforeNavigate(const std::string& address, bool clicked) override;
    std::string Link(const std::string& text, FilterValues list, bool offered);

    CGlimberDoc* m_document = nullptr;
    std::vector<FilterValues> m_linkedLists; // by the number of their link
};
