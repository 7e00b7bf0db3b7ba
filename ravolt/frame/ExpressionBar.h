// The bar into which the user types what a window should show: symbol, interval, and a box for the whole day's session. It reads and checks
// the text, shows the active window's expression, and hands what is applied to the views.
#pragma once
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/frame/FramePart.h"
#include "ravolt/frame/SymbolMap.h"

#include <functional>
#include <optional>
#include <string>

class CButton;
class CView;
struct TypedEntry;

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
    void Show(std::string expression, const ShowExpressionOptions& options);
    void LeaveClosedInterval();                   // a window has closed: the box shows the interval of another one
    void Apply();                                 // what is typed or shown, to the windows that take it
    void BeginRestore() { m_restored.emplace(); } // a workspace's windows tell what they show
    void NoteRestored(const ExprLink& link);      // of the one that has told: what always follows the bar knows what stood there
    void EndRestore() { m_restored.reset(); }
    void Request(const std::string& expression, const ShowExpressionOptions& options); // soon, or at once when a setting says so
    void OpenFirstWindows(const std::function<void()>& open);                          // what was typed before is meant for them
    void NoteQuestion() { m_goesOnTyping = false; } // before them, which the rest of what he typed went to
    void DropTyped();                               // back to what is in force
    void ForwardKey(UINT character, const CWnd* from = nullptr);
    void TakeEntry(const TypedEntry& entry);                // from a message that had the keys
    void ReturnFormula();                                   // a refused one, to be mended, unless he has done something else since
    bool IsTyping() const;                                  // what is in the boxes isn't applied yet
    bool HasTypedSymbol() const;                            // half-typed, or refused with its interval
    std::string HiddenText() const;                         // that, for the status line; empty while the bar can be seen
    bool TakesInput(const MSG& message);                    // of the frame's keys and clicks, before anybody else
    bool LeavesToView(const MSG& message);                  // arrows and the like, after Enter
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
    // What the keys mean in the bar's boxes. From Symbol on something is typed: Enter applies it, Escape and a click into a window give it
    // up, and Ctrl+A applies it before it asks for an alert.
    enum class Phase {
        Resting,    // A letter begins the next symbol or interval. Arrows and Delete mean the window on top, and Enter applies again.
        InWindow,   // He has used such keys, and Enter means the window, too.
        Clicked,    // He has clicked into the bar, and all keys mean its boxes.
        Symbol,     // He is writing it. A comma leads to the interval.
        Interval,   // What turns out to be none is the next symbol.
        Comma,      // Backspace takes it back.
        BehindComma // What turns out to be no interval is refused.
    };
    void Enter(Phase phase);
    bool IsWriting() const { return m_phase >= Phase::Symbol; }

    void OnTyped(UINT box);
    void OnSymbolChanged();
    void OnIntervalChanged();
    void TakeIntervalAsSymbol(const std::string& text);
    void WriteSymbol(const std::string& text); // in its box, and the keys go on there
    bool GoesOn(UINT character);               // false: a key typed in a dialog begins anew
    void TellTyped() const;                    // in the status line, as long as the bar itself is hidden
    void NameInRows() const;
    void ShowInterval(const std::string& text, const ShowExpressionOptions& options); // with its sessions
    void OnFocusLeft();
    void OnIntervalFocused();
    void SelectInterval();
    void SelectSymbol();
    void OnSymbolChosen();
    void OnSymbolsClosed();
    void OnIntervalChosen();
    void OnGo();
    void OnWholeDay();
    void OnEnter();
    void OnGiveUp();
    void OnAddDailyBar();
    LRESULT OnRequest(WPARAM request, LPARAM);
    LRESULT OnToolbarSymbol(WPARAM text, LPARAM tickWord);
    LRESULT OnShowFromClipboard(WPARAM, LPARAM);
    bool TakesCommaBack(const MSG& message);
    bool BeginsOnButton(const MSG& message); // a letter there begins the next symbol, as everywhere
    std::string TypedWhereKeysRest() const;  // at the interval; it may be the next symbol
    bool TabsBehindSymbol(const MSG& message);
    bool OpensList(const MSG& message);
    bool ReturnKeys();                      // to the list in which he typed
    static void MarkSymbol(CComboBox& box); // in its open list
    bool AddsAlert(const MSG& message);
    bool IsAtRest(const MSG& message) const; // a key there isn't meant for the box
    bool CopiesInView(const MSG& message);
    void PasteSymbol();
    void NoteClick(const CWnd* target);
    void MarkClicked(const CWnd* target);
    std::string IntervalText() const;
    static ExprLink::Wanted TakenBy(const std::vector<CView*>& views);
    bool RefusesTyped(bool isTyped);                  // and says why
    void TellInterval(const std::string& expression); // to windows that keep their symbols, once this one's is known
    void TellUntaken(CComboBox& box, const std::string& current, const std::string& before, const char* name, const char* button);
    static bool HasFocus(const CWnd& box);
    CButton* WholeDayBox() const;
    void RefreshWholeDay(const std::string& interval);

    CDialogBar m_wndExpressionBar;
    CSymbolMap m_symbolMap;
    std::string m_strToolbarSymbol, m_strToolbarInterval; // the last valid ones

    Phase m_phase = Phase::Resting;
    const CView* m_typedFor = nullptr;          // the top view as it was typed, while he is writing; only compared
    ExprLink::Wanted m_typed{false, false};     // the parts that he has typed or chosen; a refused symbol stays one of them
    std::optional<ExprLink::Wanted> m_applied;  // the parts that were typed when it was applied last; neither: only its sessions
    const CView* m_onlyFor = nullptr;           // the one that takes what is applied, as long as it is on top; null: all. Only compared
    bool m_wholeDay = false;                    // what the box had before an interval without that choice
    std::optional<ExprLink::Wanted> m_restored; // what is known of the boxes
    bool m_requesting = false;
    bool m_isReturning = false, m_hasReturned = false; // and no window was clicked since
    bool m_windowsMayOpen = false, m_goesOnTyping = false;
    bool m_hasChosen = false;          // a symbol, since its list opened
    bool m_hasClickedInterval = false; // before he typed there
    bool m_typedElsewhere = false;     // into the alert list, or another window of its own
    HWND m_returnTo = 0;               // the window in which he typed, when it takes the keys back
    std::string m_forFirstWindows;     // applied before they may
    std::string m_formula;             // as it was typed, if that was applied last
    PendingExpression m_lookup{[this] { TellInterval(std::string(m_lookup.Text())); }};
};
