// The page on which a query is written in full, for an open list or for a new one.
#pragma once
#include "brimlet/dialogs/WordListDlg.h"
#include "brimlet/query/QueryFields.h"
#include "platform/ui/include/PropertySheet.h"

class CHeaderDoc;

void ShowQuerySheet(CHeaderDoc* document); // null: a new query

class CFilterProp : public CPropertyPage {
public:
    enum Control : UINT {
        kSymbols = 1014,
        kSource = 1019,
        kKeywords = 1020,
        kCategory = 1021,
        kCaseSensitive = 1026,
        kWholeWord = 1028,
        kSymbolList = 1029,
        kKeywordList = 1030,
        kSymbolSearch = 1032,
        kAlert = 1033,
        kAnyWord = 1044,
        kAllWords = 1045,
        kMaximum = 1074,
        kName = 1077,
        kAllHeadlines = 1078,
        kCustomSearch = 1079,
        kDefault = 1092,
        kDaysBack = 1100,
    };
    static constexpr UINT kNumber = 106;

    struct Values : KeywordOptions {
        FilterValues filter;
        bool custom = true, alert = false;
        int32_t maximum = -1;
    };

    explicit CFilterProp(CHeaderDoc* document);

private:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange& dx) override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    BOOL OnApply() override;

    void EnableControls();
    void OnKindChosen();
    void ShowChosen(UINT field);
    void OnDropDown(UINT id);
    void OnListClosed(UINT id);
    void OnSymbolList();
    void OnSymbolSearch();
    void OnKeywordList();
    void OnDefault();
    std::string QueryText() const;

    Values m_values;
    CHeaderDoc* m_document;
};
