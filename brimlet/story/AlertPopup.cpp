#include "brimlet/story/AlertPopup.h"

#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/HeaderDoc.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Xml.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/StoredLook.h"
#include "platform/ui/include/WinApp.h"

constexpr size_t kMostEntries = 10;
constexpr UINT kHideTimer = 257;
constexpr char kSection[] = "Alert", kPlaceEntry[] = "Pos";

static UINT ShownFor() { return UINT(std::clamp(GetSettingInt(SettingId::AlertTimeout), 1, kSecondsPerDay)) * 1000; }

static CRect FirstPlace() {
    std::vector<uint8_t> stored;
    if (Profile().GetBinary(kSection, kPlaceEntry, stored) && stored.size() == sizeof(CRect)) {
        ByteReader in(stored);
        WINDOWPLACEMENT placement{.rcNormalPosition = {in.I32(), in.I32(), in.I32(), in.I32()}};
        EnsurePlacementVisible(placement, true);
        if (!placement.rcNormalPosition.IsRectEmpty()) return placement.rcNormalPosition;
    }
    constexpr CSize kSize{380, 280}; // beside a dialog in the middle of a small screen
    constexpr int kGap = 4;
    return {CPoint{GetSystemMetrics(SM_CXFULLSCREEN) - kGap - kSize.cx, GetSystemMetrics(SM_CYFULLSCREEN) - kGap - kSize.cy}, kSize};
}

CAlertPopup::~CAlertPopup() {
    if (m_hWnd) DestroyWindow();
}

bool CAlertPopup::Create() {
    constexpr DWORD kStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME;
    if (!CPassiveWnd::Create(kClass, "Hollet Alerts", kStyle, FirstPlace(), nullptr, 0, WS_EX_TOOLWINDOW | WS_EX_TOPMOST)) return false;
    SetIcon(LoadIcon("brimlet"));
    return m_page.Create(PagePlace(), this, kPageId);
}

// A window learns of the desktop's frame when it is first painted, so the page must not cover all of it.
CRect CAlertPopup::PagePlace() const {
    constexpr int kMargin = 4;
    CRect place = GetClientRect();
    place.DeflateRect(kMargin, kMargin);
    return place;
}

void CAlertPopup::OnSize(UINT kind, int cx, int cy) {
    CPassiveWnd::OnSize(kind, cx, cy);
    if (m_page.m_hWnd) m_page.MoveWindow(PagePlace());
}

void CAlertPopup::OnWindowPosChanged(WINDOWPOS& pos) {
    CPassiveWnd::OnWindowPosChanged(pos);
    if (IsIconic()) { // it can't be restored without taking the keys, so the next alert makes it anew
        m_entries.clear();
        DestroyWindow();
        return;
    }
    if (!IsWindowVisible() || IsZoomed()) return;
    const CRect place = GetWindowRect();
    ByteWriter out;
    for (const int32_t edge : {place.left, place.top, place.right, place.bottom}) out.I32(edge);
    AfxGetApp()->WriteProfileBinary(kSection, kPlaceEntry, out.Data(), out.Size());
}

BOOL CAlertPopup::PreTranslateMessage(MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_ESCAPE) return FALSE;
    Hide();
    return TRUE;
}

// Each list brings its headlines newest first. After an outage they all bring some, of the same hours.
void CAlertPopup::AddAlerts(CView& list, NewsCursor& headlines) {
    std::vector<SeenEntry> seen = InSight();
    size_t added = 0;
    for (headlines.MoveFirst(); !headlines.IsAfterLast() && added < kMostEntries; headlines.MoveNext()) {
        AlertEntry entry{{&list}};
        if (!headlines.ReadFields(entry.headline)) break;
        const auto other = std::ranges::find(m_entries, entry.headline.Number(HeadlineField::Id),
                                             [](const AlertEntry& known) { return known.headline.Number(HeadlineField::Id); });
        if (other != m_entries.end()) { // of another list that has it too
            std::erase(other->lists, &list);
            entry.lists.insert(entry.lists.end(), other->lists.begin(), other->lists.end());
            m_entries.erase(other);
        }
        m_entries.push_back(entry);
        ++added;
    }
    if (!added) return;
    std::ranges::sort(m_entries, std::greater(), [](const AlertEntry& entry) {
        return std::pair(entry.headline.Number(HeadlineField::Time), entry.headline.Number(HeadlineField::Id));
    });
    m_entries.resize(std::min(m_entries.size(), kMostEntries));
    if (!seen.empty()) m_seen.Keep(std::move(seen));
    Render();
    FollowMouse();
    SetTimer(kHideTimer, ShownFor(), [this] { OnHideTimer(); });
}

std::vector<CAlertPopup::SeenEntry> CAlertPopup::InSight() const {
    std::vector<SeenEntry> seen;
    for (const WebLink& link : m_page.GetLinks())
        if (const auto number = NumberOfLink(link.address); number && *number < m_entries.size())
            seen.push_back({link.bottom, m_entries[*number]});
    return seen;
}

void CAlertPopup::RemoveIf(const std::function<bool(const AlertEntry&)>& leaves) {
    m_seen.Forget(); // it may hold some of them
    if (std::erase_if(m_entries, leaves)) Render();
}

void CAlertPopup::RemoveView(const CView& list) {
    for (AlertEntry& entry : m_entries) std::erase(entry.lists, &list);
    RemoveIf([](const AlertEntry& entry) { return entry.lists.empty(); });
}

void CAlertPopup::RemoveHeadlines(std::span<const int32_t> headlines) {
    RemoveIf([&](const AlertEntry& entry) { return std::ranges::count(headlines, entry.headline.Number(HeadlineField::Id)) > 0; });
}

void CAlertPopup::OnSettingChanged(SettingId id) {
    if (id == SettingId::TimeInGmt) Render();
}

void CAlertPopup::Render() {
    if (m_entries.empty()) return Hide();
    const HeadlineTimeFormat format;
    std::string rows;
    for (size_t i = 0; i < m_entries.size(); ++i) {
        const HeadlineRecord& headline = m_entries[i].headline;
        rows +=
            Format("<tr><td valign='top' style='white-space:pre'>%s&nbsp;&nbsp;</td><td width='100%%'>%s</td></tr>",
                   XmlEscaped(format.Text(headline.Number(HeadlineField::Time))), NumberedLink(i, headline.Text(HeadlineField::Headline)));
    }
    m_page.SetHtml(Format("<html><head><style>td { font-size:12px }</style></head>"
                          "<body><table width='100%%' cellspacing='0' cellpadding='3'>%s</table></body></html>",
                          rows));
    if (IsWindowVisible()) return;
    m_cameUp = TickCount64();
    ShowWindow(SW_SHOWNA);
}

void CAlertPopup::FollowMouse() {
    if (const CPoint now = GetCursorPos(); now != m_mouse) {
        m_mouse = now;
        m_mouseCame = TickCount64();
    }
}

// As long as the pop-up is shown for, so nobody is there.
bool CAlertPopup::IsMouseResting() const { return TickCount64() - m_mouseCame >= ShownFor(); }

// With a hand on the mouse and the pointer there, he is reading or about to click. With the keys there, his next ones are meant for it.
void CAlertPopup::OnHideTimer() {
    constexpr UINT kLookAgainMs = 500;
    FollowMouse();
    const bool isPointedAt = (!IsMouseResting() || IsKeyPressed(VK_LBUTTON)) && GetWindowRect().PtInRect(m_mouse);
    if (isPointedAt || HasKeys())
        SetTimer(kHideTimer, kLookAgainMs, [this] { OnHideTimer(); });
    else
        Hide();
}

static uint64_t s_closeTime = 0;

bool HasJustClosedAlerts() { return s_closeTime && !IsHandOnMouse() && KeysBegan() <= s_closeTime; }

void CAlertPopup::Hide() {
    if (HasKeys()) s_closeTime = TickCount64();
    KillTimer(kHideTimer);
    m_entries.clear();
    ShowWindow(SW_HIDE);
}

// A new headline pushes the others down. A hand that was on its way to one, or rested on it, means that one.
const CAlertPopup::AlertEntry* CAlertPopup::MeantByClick(size_t link) const {
    const std::vector<SeenEntry>* seen = m_seen.MeantByClick();
    if (!seen) return link < m_entries.size() ? &m_entries[link] : nullptr;
    CPoint pressed = PressPlace();
    m_page.ScreenToClient(pressed);
    const auto meant = std::ranges::find_if(*seen, [&](const SeenEntry& each) { return pressed.y < each.bottom; });
    return meant == seen->end() ? nullptr : &meant->entry;
}

bool CAlertPopup::OnBeforeNavigate(const std::string& address, bool clicked) {
    constexpr uint64_t kUnseenMs = 500;
    const std::optional<size_t> link = NumberOfLink(address);
    if (clicked && ClickTime() < m_cameUp + kUnseenMs) {
        if (GetActiveWindow()) ClickBehind(*this, PressPlace()); // else he works in another program, which may lie there
        return false;
    }
    const AlertEntry* entry = clicked && link ? MeantByClick(*link) : nullptr;
    if (entry)
        static_cast<CHeaderDoc*>(entry->lists[0]->GetDocument())
            ->ShowHeadlineInView(*entry->lists[0], entry->headline.Number(HeadlineField::Id));
    return false;
}
