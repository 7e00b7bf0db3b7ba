#include "brimlet/documents/PreviewPaneDoc.h"

#include "platform/core/include/Archive.h"

bool CPreviewPaneDoc::MatchItemName(const ItemName& name) const { return name.story == ItemName::Story{Link().Number(), ShownHeadline()}; }

bool CPreviewPaneDoc::LoadQueryText(const std::string& itemName) {
    const auto name = ItemName::Parse(itemName);
    if (!name || !name->story || !(Link().Open(name->story->queryNumber) || StartOwnQuery(name->queryText))) return false;
    SetCurrentHeadline(name->story->headline, nullptr);
    TellClient(ClientEvent::QueryChanged, MakeItemName());
    return true;
}

// The present query may be a list's, which must stay as it is.
bool CPreviewPaneDoc::StartOwnQuery(const std::string& text) {
    Link().Close();
    return Link().SetText(NormalizeQueryText(text));
}

void CPreviewPaneDoc::SetCurrentHeadline(int32_t headline, CView* sender) {
    const auto cursor = headline == kNoHeadline ? nullptr : OpenHeadlineCursor(headline);
    m_loading = headline != kNoHeadline && (!cursor || cursor->RowCount() == 0);
    if (headline != ShownHeadline()) SetModifiedFlag(); // not when a template's story only arrives
    CGlimberDoc::SetCurrentHeadline(headline, sender);
    UpdateTitle();
}

void CPreviewPaneDoc::OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) {
    CGlimberDoc::OnHeadlines(flags, headlines);
    if (m_loading && headlines->FindRow(ShownHeadline()) >= 0) SetCurrentHeadline(ShownHeadline(), nullptr);
}

std::string CPreviewPaneDoc::MakeTitle() const {
    if (ShownHeadline() == kNoHeadline || m_loading) {
        std::string title;
        if (GetDocTemplate()) GetDocTemplate()->GetDocString(title, CDocTemplate::WindowTitle);
        return m_loading ? title + ", loading..." : title;
    }
    const auto cursor = OpenHeadlineCursor(ShownHeadline());
    HeadlineRecord record;
    return cursor && cursor->ReadFields(record) ? record.Text(HeadlineField::Headline) : "[unavailable]";
}

void CPreviewPaneDoc::Load(CArchive& archive) {
    const std::string text = ReadQueryTextFrom(archive);
    const int32_t headline = archive.ReadNumber();
    if (text.empty())
        Link().Close();
    else if (!StartOwnQuery(text))
        throw CFileException{kFileOk};
    SetCurrentHeadline(headline, nullptr);
    TellClient(ClientEvent::QueryChanged, MakeItemName());
}

void CPreviewPaneDoc::Store(CArchive& archive) const {
    CGlimberDoc::Store(archive);
    archive.WriteNumber(ShownHeadline());
}
