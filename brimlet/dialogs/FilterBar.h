// The query in one line, docked in the main frame or above the list of one window. A member of the window that shows it.
#pragma once
#include "brimlet/query/QueryFields.h"
#include "outside/mardrel/mardrel.h"
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/Pictures.h"

class CFilterBar : public CDialogBar, private NewsServiceSink {
public:
    enum Control : UINT {
        kSymbols = 1000,
        kSource = 1001,
        kKeywords = 1002,
        kGo = 1004,
        kService = 1005,
        kSymbolSearch = 1006,
        kCategory = 1036,
        kDaysBack = 1037,
        kSymbolList = 1042,
        kKeywordList = 1043,
    };
    static constexpr UINT kId = 59397;

    CFilterBar();
    ~CFilterBar() override;
    [[nodiscard]] bool Create(CWnd& parent, CWnd& receiver); // Go sends WM_OPEN_QUERY to the receiver

    void SetFilter(const FilterValues& values); // shows with the next update
    void SelectSymbols();                       // so that what is typed replaces them
    void TypeSymbol(UINT character);            // of WM_CHAR: the first one of a symbol
    QueryState ConnectionState() const { return m_state; }

    void OnUpdateCmdUI(CFrameWnd*, BOOL) override { ShowValues(); }

private:
    void OnSysColorChange() override;

    // These three come on the library's thread.
    void OnServiceAdded(int32_t service) override;
    void OnServiceRemoved(int32_t service) override;
    void OnServiceChanged(std::u16string_view name, QueryState state) override;
    void OnGuiThread(std::function<void(CFilterBar&)> action);

    void AddService(int32_t service);
    void RemoveService(int32_t service);
    void ChooseService(const std::string& name);
    void FillLists();
    void ShowValues();
    void ShowText(UINT id, const std::string& text);
    void ShowPictures();

    void TakeValue(UINT id);
    void OnDropDown(UINT id);
    void OnListOpens(UINT id);
    void OnListClosed(UINT id);
    void TakeChosen(UINT id, const std::string& text);
    void OnSymbolList();
    void OnSymbolSearch();
    void OnKeywordList();
    void OnGo();
    void OnEscape(); // back to the headlines

    FilterValues m_values, m_settled; // the second without what is still being typed
    QueryState m_state = QueryState::Disconnected;
    CWnd* m_receiver = nullptr;
    NewsServer* m_server = nullptr; // while the sink is registered
    CImageList m_serviceImages;
    const std::shared_ptr<CFilterBar*> m_self = std::make_shared<CFilterBar*>(this); // posted actions watch it
};
