// The bar into which the user types what a window should show: symbol, interval, and a box for the whole day's session. It reads and checks
// the text, shows the active window's expression, and hands what is applied to the views.
#pragma once
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/frame/FramePart.h"
#include "ravolt/frame/SymbolMap.h"

#include <functional>
#include <optional>
#include <string>

class CButton;
class CView;

class ExpressionBar : public FramePart {
public:
    explicit ExpressionBar(CMainFrame& frame);
    bool Create(); // as high as a toolbar
    CDialogBar& Bar() { return m_wndExpressionBar; }
    CComboBox* SymbolBox() const;
    CComboBox* IntervalBox() const;

    // False without a symbol, or when the interval is refused. `map` looks names up among the user's own; without the interval the text is
    // the symbol alone.
    bool GetExpression(std::string& text, bool map, bool withInterval);
    bool GetInterval(std::string& text) const; // false when the box is empty
    void Show(std::string expression, bool tickWord, bool apply, bool topViewOnly);
    void Apply(bool symbolAlone = false);         // then the windows keep their intervals
    void BeginRestore() { m_restored.emplace(); } // a workspace's windows tell what they show
    void NoteRestored(const ExprLink& link);      // of the one that has told: what always follows the bar knows what stood there
    void EndRestore() { m_restored.reset(); }
    void Request(const std::string& expression, bool tickWord, bool apply, bool topViewOnly); // soon, or at once when a setting says so
    void OpenFirstWindows(const std::function<void()>& open);                                 // what was typed before is meant for them
    void DropTyped();                                                                         // back to what is in force
    void ForwardKey(UINT character);
    bool IsTyping() const;                 // what is in the boxes isn't applied yet
    bool LeavesToView(const MSG& message); // arrows and the like, after Enter
    bool TakesCommaBack(const MSG& message);
    bool BeginsOnButton(const MSG& message); // a letter there begins the next symbol, as everywhere
    void NoteClick(const CWnd* target);
    void KeepDuring(const std::function<void()>& activate); // the main window comes back, from a dialog for instance
    void EnableSymbol(bool enable);
    void AddRecentSymbol(const std::string& symbol);
    void TrimRecentSymbols(int most);
    void FillIntervals();
    bool DeleteListedSymbol(const MSG& message); // the Delete key while the symbol list is open

    static std::string SymbolListFile();
    void LoadSymbolList(const std::string& path = SymbolListFile());
    void SaveSymbolList(const std::string& path = SymbolListFile()) const;
    CSymbolMap& SymbolMap() { return m_symbolMap; }

private:
    void OnSymbolChanged();
    void OnIntervalChanged();
    void OnFocusLeft();
    void SelectInterval();
    void SelectSymbol();
    void OnSymbolChosen();
    void OnIntervalChosen();
    void OnGo();
    void OnWholeDay();
    void OnEnter();
    void OnGiveUp();
    void OnAddDailyBar();
    LRESULT OnRequest(WPARAM text, LPARAM flags);
    LRESULT OnToolbarSymbol(WPARAM text, LPARAM tickWord);
    LRESULT OnShowFromClipboard(WPARAM, LPARAM);
    bool RefusesInterval(bool behindComma); // and says why
    void TellUntaken(CComboBox& box, const std::string& current, const std::string& before, const char* name, const char* button);
    CButton* WholeDayBox() const;
    void RefreshWholeDay(const std::string& interval);

    CDialogBar m_wndExpressionBar;
    CSymbolMap m_symbolMap;
    std::string m_strToolbarSymbol, m_strToolbarInterval; // the last valid ones
    bool m_bToolbarToTopViewOnly = false;
    bool m_wholeDay = false;                    // what the box had before an interval without that choice
    bool m_intervalFromComma = false;           // a comma behind the symbol has led to the interval box: what is typed there is no symbol
    bool m_isCommaLast = false;                 // of what was typed
    bool m_refused = false;                     // the status line says why
    bool m_isClicked = false;                   // the last click went into the bar, and nothing was applied since
    bool m_viewHasKeys = false;                 // he has moved about in the window since he typed its symbol
    std::optional<ExprLink::Wanted> m_restored; // what is known of the boxes
    bool m_requesting = false;
    bool m_isReturning = false, m_hasReturned = false; // and no window was clicked since
    bool m_windowsMayOpen = false;
    std::string m_forFirstWindows;          // applied before they may
    std::optional<const CView*> m_typedFor; // the top view while the boxes hold typed text that is not applied yet; only compared
    bool m_symbolBegun = false;             // he is still writing the symbol
    bool m_isSymbolNew = false;             // he has typed or chosen one since the last Enter
};
