// The document of a window that shows one story.
#pragma once
#include "brimlet/documents/GlimberDoc.h"

class CPreviewPaneDoc : public CGlimberDoc {
public:
    std::string MakeItemName() const override { return HeadlineItemName(ShownHeadline()); }
    bool MatchItemName(const ItemName& name) const override;
    bool LoadQueryText(const std::string& itemName) override;

    void SetCurrentHeadline(int32_t headline, CView* sender) override;
    int32_t GetCurrentHeadline() const override { return ShownHeadline(); }

private:
    std::string MakeTitle() const override;
    void Load(CArchive& archive) override;
    void Store(CArchive& archive) const override;
    void OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) override;
    bool StartOwnQuery(const std::string& text);

    bool m_loading = false; // the library doesn't have the headline yet
};
