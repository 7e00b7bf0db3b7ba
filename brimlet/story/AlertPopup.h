// The small window above all others that lists the newest headlines of lists with an alert. Owned by the application; hidden while it
// has none.
#pragma once
#include "brimlet/base/Settings.h"
#include "brimlet/story/OwnPages.h"
#include "outside/mardrel/mardrel.h"
#include "platform/ui/include/PassiveWnd.h"
#include "platform/ui/include/RowsBeforeMove.h"

#include <functional>
#include <span>
#include <vector>

class CView;

class CAlertPopup : public CPassiveWnd, private WebListener {
public:
    static constexpr char kClass[] = "AlertPopup";
    static constexpr UINT kPageId = 1;

    ~CAlertPopup() override;
    [[nodiscard]] bool Create();

    void AddAlerts(CView& list, NewsCursor& headlines); // the list is a view of a CHeaderDoc
    void RemoveView(const CView& list);
    void RemoveHeadlines(std::span<const int32_t> headlines);
    void OnSettingChanged(SettingId id);

private:
    struct AlertEntry {
        std::vector<CView*> lists; // that announced it, the last one first
        HeadlineRecord headline;
    };
    struct SeenEntry {
        int bottom; // in the page
        AlertEntry entry;
    };

    void OnSize(UINT kind, int cx, int cy) override;
    void OnWindowPosChanged(WINDOWPOS& pos) override;
    void OnClose() override { Hide(); }
    BOOL PreTranslateMessage(MSG& message) override;
    bool OnBeforeNavigate(const std::string& address, bool clicked) override;
    CRect PagePlace() const;
    std::vector<SeenEntry> InSight() const;
    const AlertEntry* MeantByClick(size_t link) const; // null: nothing stood there
    void RemoveIf(const std::function<bool(const AlertEntry&)>& leaves);
    void Render();
    void FollowMouse();
    bool IsMouseResting() const;
    void OnHideTimer();
    void Hide();

    CWebView m_page{PlainPageOptions(), this};
    std::vector<AlertEntry> m_entries;
    RowsBeforeMove<SeenEntry> m_seen;
    uint64_t m_cameUp = 0;
    CPoint m_mouse;
    uint64_t m_mouseCame = 0; // there
};

bool HasJustClosedAlerts(); // which had the keys, and gone on with those since, which may still be meant there
