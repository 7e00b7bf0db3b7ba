#include "brimlet/documents/GlimberDoc.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/documents/StoredFiles.h"
#include "formats/compound/CompoundFile.h"
#include "platform/core/include/Dispatch.h"

constexpr char kContents[] = "Contents"; // the stream of a document's file

std::optional<int> CGlimberDocument::OwnSetting(SettingId id) const {
    const auto own = m_ownSettings.find(id);
    if (own == m_ownSettings.end()) return {};
    return own->second;
}

void CGlimberDocument::SetOwnSetting(SettingId id, int value) {
    m_ownSettings[id] = value;
    OnSettingChanged(id);
}

// ---- The query

// The library knows nothing of the user's settings, so it gets every field: else title and list would tell of different queries.
bool CGlimberDoc::SetQueryText(const std::string& text) {
    const std::string whole = NormalizeQueryText(text);
    if (whole == m_link.Text()) return true;
    if (!m_link.SetText(whole)) return false;
    UpdateTitle();
    SetModifiedFlag();
    TellClient(ClientEvent::QueryChanged, MakeItemName());
    return true;
}

void CGlimberDoc::UpdateTitle() {
    if (const std::string title = MakeTitle(); title != GetTitle()) SetTitle(title);
}

void CGlimberDoc::OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) {
    if (property == QueryProperty::State) {
        if (now.ToInt() == int32_t(QueryState::Disconnected) && !m_link.IsDownloading() && !m_link.Resend())
            OutputDebugString("The query could not be sent again.");
        m_awaitsHeadlines = now.ToInt() == int32_t(QueryState::Connected);
        if (!m_awaitsHeadlines) TellClient(ClientEvent::StateChanged, now);
    }
    PropertyChange change{property, before, now};
    UpdateAllViews(nullptr, kQueryPropertyChanged, &change);
    // A script that hears of the connection looks at the list at once, so it hears with the headlines.
    if (property == QueryProperty::Count && !m_link.IsDownloading() && std::exchange(m_awaitsHeadlines, false))
        TellClient(ClientEvent::StateChanged, int32_t(QueryState::Connected));
}

void CGlimberDoc::OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) {
    AddedHeadlines added{flags, headlines};
    UpdateAllViews(nullptr, kHeadlinesAdded, &added);
}

// One command may have marked thousands, and only the story pane listens.
void CGlimberDoc::OnHeadlineChanged(const std::shared_ptr<NewsCursor>& headlines) {
    if (m_currentHeadline == kNoHeadline || headlines->FindRow(m_currentHeadline) < 0) return;
    if (const auto shown = OpenHeadlineCursor(m_currentHeadline); shown && shown->RowCount() > 0)
        UpdateAllViews(nullptr, kHeadlineChanged, shown.get());
}

// ---- Headlines and windows

std::string CGlimberDoc::HeadlineItemName(int32_t headline) const {
    return ItemName{m_link.Text(), ItemName::Story{m_link.Number(), headline}}.ToText();
}

std::shared_ptr<NewsCursor> CGlimberDoc::OpenHeadlineCursor(int32_t headline) const {
    return m_link.OpenCursor(Format("%u==%u", HeadlineField::Id, uint32_t(headline)));
}

void CGlimberDoc::SetCurrentHeadline(int32_t headline, CView* sender) {
    m_currentHeadline = headline;
    HeadlineToShow show{headline};
    UpdateAllViews(sender, kShowHeadline, &show);
}

void CGlimberDoc::OpenHeadline(const std::string& itemName) { OpenItem(itemName, ClientEvent::NewPreview); }
void CGlimberDoc::OpenFilter(const std::string& itemName) { OpenItem(itemName, ClientEvent::NewFilter); }

void CGlimberDoc::OpenItem(const std::string& itemName, ClientEvent instead) {
    if (HasClient())
        TellClient(instead, itemName);
    else
        GlimberApp()->Documents().OpenDocumentFile(itemName);
}

CFrameWnd* CGlimberDoc::Frame() const { return Views().empty() ? nullptr : Views().front()->GetParentFrame(); }

void CGlimberDoc::BringForward(int show) {
    CFrameWnd* frame = Frame();
    if (!frame) return;
    if (CFrameWnd* top = frame->GetTopLevelFrame(); top && top != frame) top->ActivateFrame(std::exchange(show, -1));
    frame->ActivateFrame(show);
}

CVariant CGlimberDoc::TellClient(ClientEvent event, const CVariant& argument) {
    if (!HasClient()) return {};
    const auto events = m_clientEvents; // the client may advise anew before it answers
    return events->Invoke(int32_t(event), CDispatch::Access::Call, {&argument, 1}).value;
}

// ---- Files

void CGlimberDoc::Store(CArchive& archive) const { archive.WriteText(m_link.Text()); }

// A file that is no compound file is taken for the stream itself.
void CGlimberDoc::LoadFile(const std::string& path) {
    std::optional<std::vector<uint8_t>> bytes = ReadStoredFile(path);
    if (CCompoundFile::HasSignature(*bytes)) bytes = CCompoundFile::ReadStream(*bytes, kContents);
    if (!bytes) ThrowForeignFile();
    CMemFile contents(std::move(*bytes));
    CArchive archive(contents);
    CheckVersionHeader(archive);
    Load(archive);
    SetModifiedFlag(FALSE);
}

void CGlimberDoc::SaveFile(const std::string& path) {
    CMemFile contents;
    CArchive archive(contents);
    WriteVersionHeader(archive);
    Store(archive);
    CCompoundFile file;
    file.SetStream(kContents, contents.Detach());
    const auto bytes = file.ToBytes();
    if (!bytes) throw CFileException{kFileOk};
    WriteStoredFile(path, *bytes);
}

std::string CGlimberDoc::ReadQueryTextFrom(CArchive& archive) {
    std::string text = archive.ReadText();
    if (!QueryFields().FromText(text)) ThrowForeignFile();
    return text;
}

BOOL CGlimberDoc::OnOpenDocument(const std::string& name) {
    if (ItemName::Parse(name)) return LoadQueryText(name);
    return TryAndTell(FileAccess::Load, name, [&] { LoadFile(name); });
}

BOOL CGlimberDoc::OnSaveDocument(const std::string& path) {
    return TryAndTell(FileAccess::Save, path, [&] { SaveFile(path); });
}

void CGlimberDoc::SetPathName(const std::string& name, BOOL addToRecent) {
    if (!ItemName::Parse(name)) CGlimberDocument::SetPathName(name, addToRecent);
    UpdateTitle();
}
