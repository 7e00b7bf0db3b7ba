// The modeless window "Alerts". The main frame owns the one object; its window comes and goes. Whether and where it was open, its font
// and its colours are kept in AlertList.dat.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/GdiObjects.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/alerts/StoredPlacement.h"

class AlarmTree;
struct TreeItem;

class CDlgAlarmManager : public CDialog, private AlarmObserver {
public:
    static constexpr UINT kTree = 1062;

    explicit CDlgAlarmManager(CAlarmManager& manager); // reads its file
    ~CDlgAlarmManager() override;

    bool WasOpen() const { return m_reopen; } // at the end of the last run
    void Open(bool keepWhole);                // `keepWhole` brings it back onto the desktop also when it is open already
    void Show(bool keepWhole);                // the same, but the keys stay where they are
    void SaveState();
    AlarmTree* Tree() const { return m_tree.get(); } // null while it is closed

protected:
    BOOL OnInitDialog() override;
    void OnOK() override; // Enter shows the selected alert
    void OnCancel() override;
    void OnDestroy() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnMove(int x, int y) override;
    void OnDisplayChange(UINT bitsPerPixel, int cx, int cy) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;

private:
    struct Colors {
        COLORREF text = kNoColor, back = kNoColor;
    };

    void LoadState();
    void SaveStateSoon();
    void OnAlarmsSaved(bool fired) override;
    void ApplyLook();

    UINT MenuFor(TreeItem* item) const;
    AlarmId SelectedAlarm() const;
    void OnDoubleClick(NMHDR&, LRESULT& result);
    void ShowSelected();
    void OnTreeKey(NMHDR& notice, LRESULT& result);
    bool MayDelete(const std::vector<AlarmId>& ids, bool byKey);
    void Delete(std::vector<AlarmId> ids, bool byKey);
    void Run(UINT command, const std::vector<AlarmId>& ids);
    void ChooseFont();
    void ChooseColors();

    CAlarmManager& m_manager;
    bool m_reopen = false;
    StoredPlacement m_placement;
    LOGFONT m_logFont{
        .lfHeight = -11, .lfOutPrecision = 3, .lfClipPrecision = 2, .lfQuality = 1, .lfPitchAndFamily = 34, .lfFaceName = "Arial"};
    Colors m_colors;
    std::unique_ptr<CFont> m_font;
    std::unique_ptr<AlarmTree> m_tree;
};

bool HasJustClosedAlarmList(); // and gone on with the keys since, which may still be meant for it
