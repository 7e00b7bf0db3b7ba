// What every window of the program shows: a query of the news library. Owned by its template, and gone with its last window unless
// another program holds it as an object.
#pragma once
#include "brimlet/base/Settings.h"
#include "brimlet/query/ItemName.h"
#include "brimlet/query/QueryFields.h"
#include "brimlet/query/QueryLink.h"
#include "platform/ui/include/Document.h"

#include <map>

class CArchive;
class CDispatch;

// What views get in OnUpdate, each with a pointer to the record that is named beside it.
enum UpdateHint : LPARAM {
    kQueryPropertyChanged = 257, // PropertyChange
    kHeadlinesAdded = 258,       // AddedHeadlines
    kHeadlineChanged = 259,      // NewsCursor, of one row: the headline that was last shown
    kShowHeadline = 260,         // HeadlineToShow
    kSettingChanged = 262,       // SettingId
    kMarkedUnread = 263,         // std::vector<int32_t>: the headlines, by hand
};
struct PropertyChange {
    QueryProperty property;
    CVariant before, now;
};
struct AddedHeadlines {
    uint32_t flags;
    std::shared_ptr<NewsCursor> cursor;
};
struct HeadlineToShow {
    int32_t headline;
    bool shown = false; // the pane's answer
};

// What the program that has embedded a document is told, by dispatch id.
enum class ClientEvent { NewPreview = 0, NewFilter = 1, StateChanged = 2, Alert = 3, QueryChanged = 4 };

// Holds the values that take the place of the program's settings for one document, until it is closed.
class CGlimberDocument : public CDocument {
public:
    std::optional<int> OwnSetting(SettingId id) const;
    void SetOwnSetting(SettingId id, int value);
    virtual void OnSettingChanged(SettingId id) { UpdateAllViews(nullptr, kSettingChanged, &id); }

private:
    std::map<SettingId, int> m_ownSettings;
};

class CGlimberDoc : public CGlimberDocument, protected NewsQuerySink {
public:
    QueryLink& Link() { return m_link; }
    const QueryLink& Link() const { return m_link; }
    QueryFields Fields() const { return QueryFields(m_link.Text()); }
    bool SetQueryText(const std::string& text); // takes the defaults for absent fields; does nothing for the present query

    virtual std::string MakeItemName() const = 0;
    virtual bool MatchItemName(const ItemName& name) const = 0;
    virtual bool LoadQueryText(const std::string& itemName) = 0; // false also for a name of the other kind
    std::string HeadlineItemName(int32_t headline) const;        // of a story of this query

    virtual void SetCurrentHeadline(int32_t headline, CView* sender);
    virtual int32_t GetCurrentHeadline() const { return kNoHeadline; }
    std::shared_ptr<NewsCursor> OpenHeadlineCursor(int32_t headline) const;

    // These open a window, or leave that to the program that has embedded this document.
    virtual void OpenHeadline(const std::string& itemName);
    void OpenFilter(const std::string& itemName);

    CFrameWnd* Frame() const;         // null for an object that isn't shown
    void BringForward(int show = -1); // SW_SHOWNA leaves the keys where they are
    void UpdateTitle();

    // As an object of another program
    bool IsHeld() const { return !m_bAutoDelete; }
    bool IsEmbedded() const { return m_embedded; }
    void Embed() { m_embedded = true; }
    void Advise(std::shared_ptr<CDispatch> events) { m_clientEvents = std::move(events); }

    // Files. Both throw what CArchive throws; the overrides below tell the user instead.
    void LoadFile(const std::string& path);
    void SaveFile(const std::string& path);
    BOOL OnOpenDocument(const std::string& itemNameOrPath) override;
    BOOL OnSaveDocument(const std::string& path) override;
    void SetPathName(const std::string& itemNameOrPath, BOOL addToRecent = TRUE) override;
    BOOL SaveModified() override { return TRUE; } // only the program's end asks, about the template
    void DeleteContents() override { m_link.Close(); }

protected:
    virtual std::string MakeTitle() const = 0;
    virtual void Load(CArchive& archive) = 0;
    virtual void Store(CArchive& archive) const;
    static std::string ReadQueryTextFrom(CArchive& archive); // throws for a malformed one

    int32_t ShownHeadline() const { return m_currentHeadline; }
    bool HasClient() const { return m_embedded && m_clientEvents; }
    CVariant TellClient(ClientEvent event, const CVariant& argument); // empty when nobody has answered

    void OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) override;
    void OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) override;
    void OnHeadlineChanged(const std::shared_ptr<NewsCursor>& headlines) override;

private:
    void OpenItem(const std::string& itemName, ClientEvent instead);

    QueryLink m_link{*this};
    int32_t m_currentHeadline = kNoHeadline;
    bool m_awaitsHeadlines = false; // the news service is there, and its client hasn't heard of it
    bool m_embedded = false;
    std::shared_ptr<CDispatch> m_clientEvents;
};
