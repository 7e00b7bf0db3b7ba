// A tree control that shows all alerts under their symbols and follows the manager, an item for each change. The alert list owns it.
#pragma once
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/RowsBeforeMove.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/base/LastTouch.h"

class AlarmTree : public CTreeCtrl, private AlarmObserver {
public:
    explicit AlarmTree(CAlarmManager& manager);
    ~AlarmTree() override;

    void Fill();         // once, when the window exists
    void RefreshTimes(); // after a change of the time zone

    AlarmId AlarmOf(HTREEITEM item) const { return AlarmId(GetItemData(item)); } // 0 for a symbol or a root
    bool IsSymbol(HTREEITEM item) const { return GetParentItem(item) && !AlarmOf(item); }
    std::vector<AlarmId> AlarmsUnder(HTREEITEM item) const; // an alert itself, or those of a symbol; none for a root
    HTREEITEM ItemOf(AlarmId id) const;
    HTREEITEM MeantBy(CPoint client) const; // a click there, which may have been on its way when the rows moved; null beside them
    HTREEITEM Press(CPoint client);         // the one that is meant by it
    // He may not mean what is chosen: the rows had just moved, or it was chosen in place of another symbol's that has gone.
    bool IsInDoubt() const { return m_isInDoubt; }
    bool IsInSight(HTREEITEM item) const;
    void NoteTouch();
    // Since he last chose something here
    bool HasTurnedElsewhere() const { return m_symbolEntered || m_touch.DoubtOfKey(*this, GetParent()) != Doubt::None; }
    // One of the symbol that Ctrl+A means: of the row that he has chosen here, while the keys are here. Null when he means another.
    const CAlarm* InHand() const;
    void ComeByKey() { m_isChosen = false; }               // what is marked is of an earlier visit
    bool HasJustTyped() const;                             // a symbol, behind which many press Enter twice
    void GoOnBeside(AlarmId moving) { m_moving = moving; } // the user sends it to the other branch in this turn, and stays in this one

protected:
    void OnSysColorChange() override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    BOOL OnMouseWheel(UINT flags, short delta, CPoint screen) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonDblClk(UINT flags, CPoint point) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnKillFocus(CWnd* next) override;

private:
    struct NodeKey {
        const CAlarmSymbol* symbol; // null: the root
        bool triggered;             // among those
        bool over;                  // with their contract: the symbol's title is the next one's
        auto operator<=>(const NodeKey&) const = default;
    };
    struct Item {
        HTREEITEM handle;
        NodeKey node;
        std::string text; // as a later change would write it
        std::string condition;
        double target;
        bool StandsBefore(const Item& other) const;
    };
    struct SeenRow {
        int bottom;
        AlarmId alarm; // 0 for a node
        NodeKey node;
    };

    void OnAlarmChanged(AlarmId id) override;
    void OnTitleChanged(const CAlarmSymbol& symbol) override;
    void OnAlarmsSaved(bool fired) override;
    void LoadImages();
    void LeaveMainWindow();
    void InsertAll();
    void ShowHint(); // how to add the first one
    void Insert(const CAlarmSymbol& symbol, const CAlarm& alarm, const char* gap);
    void Remove(const Item& removed);
    HTREEITEM AlarmBeside(HTREEITEM leaving) const;
    HTREEITEM NextChoice(HTREEITEM leaving);
    HTREEITEM RowThatStays(HTREEITEM leaving) const;
    bool IsExpected(AlarmId id) const;
    NodeKey NodeOf(HTREEITEM item) const;
    std::vector<SeenRow> RowsInSight() const;
    AlarmId Remaining(HTREEITEM chosen);

    CAlarmManager& m_manager;
    CImageList m_images;
    HTREEITEM m_triggeredRoot = nullptr, m_pendingRoot = nullptr;
    std::map<NodeKey, HTREEITEM> m_nodes;
    std::unordered_map<AlarmId, Item> m_items;
    int m_changesInTurn = 0;
    AlarmId m_toSelect = 0; // at the turn's end, since that lays the whole tree out
    AlarmId m_moving = 0;
    RowsBeforeMove<SeenRow, 1000> m_seen;
    bool m_isInDoubt = false;
    bool m_isChosen = false; // since he came here, or entered another symbol
    std::string m_named;     // by the expression bar, as he chose
    LastTouch m_touch;
    AlarmId m_clicked = 0;
    uint64_t m_symbolEntered = 0; // when; 0 once he has chosen something here
};
