// The document of a headline list.
#pragma once
#include "brimlet/documents/GlimberDoc.h"
#include "brimlet/documents/ListOptions.h"

// What the document asks of the view that lists its headlines.
class HeadlineList {
public:
    virtual bool IsAlertEnabled() const = 0;
    virtual void SetAlertEnabled(bool enabled) = 0;
    virtual int SelectHeadline(int32_t headline, bool ensureVisible) = 0; // its row, or -1
    virtual int ListedCount() const = 0;                                  // without those that its display filter hides
    virtual const ListOptions& Options() const = 0;
    virtual void SetOptions(const ListOptions& options) = 0; // for this list only: new ones don't begin with them

protected:
    ~HeadlineList() = default;
};

class CHeaderDoc : public CGlimberDoc {
public:
    std::string MakeItemName() const override { return ListItemName(Link().Text()); }
    bool MatchItemName(const ItemName& name) const override;
    bool LoadQueryText(const std::string& itemName) override; // and remembers its values for new queries

    void OnSettingChanged(SettingId id) override;

    void OpenHeadline(const std::string& itemName) override;
    void ShowHeadlineInView(CView& list, int32_t headline); // for a click in the pop-up; the view is a HeadlineList
    void RaiseAlert(CView& list, NewsCursor& headlines);

    // Those of the first list view; without one the alert is off.
    bool IsAlertEnabled() const;
    void SetAlertEnabled(bool enabled);
    ListOptions Options() const;
    void SetOptions(const ListOptions& options);

private:
    std::string MakeTitle() const override;
    void Load(CArchive& archive) override;
    void OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) override;
    HeadlineList* FirstList() const;
    bool HasStoriesInOneWindow() const; // and none below the list
};
