#include "ravolt/alerts/AlarmTree.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/alerts/AlarmDialog.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/InPlaceEdit.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/messages.h"

#include <algorithm>

namespace {

enum Image { kPendingImage, kSymbolImage, kTriggeredImage };
constexpr const char* kImageNames[] = {"alert-pending", "alert-symbol", "alert-triggered"};
constexpr int kImageSize = 16;
constexpr int kMostSingleChanges = 20; // in one turn; each may lay the tree out, so after more it is filled anew

constexpr const char *kGap = "  ", *kGapAtOpening = "   "; // before the comment

std::string SymbolText(const CAlarmSymbol& symbol, bool isPending) {
    const char* notice = isPending && !symbol.m_isFollowed ? ": no prices from the data server" : "";
    return (symbol.m_strTitle.empty() ? symbol.m_strExpr : Format("%s (%s)", symbol.m_strExpr, symbol.m_strTitle)) + notice;
}

// When its contract is over, the title may be the next one's by now.
std::string SymbolText(const CAlarmSymbol& symbol, const CAlarm& alarm) {
    const bool isItsTitle = !alarm.m_isOver || symbol.m_strTitle.find(LastDay(alarm.m_lastDay).Month()) != std::string::npos;
    return isItsTitle ? SymbolText(symbol, alarm.IsPending()) : symbol.m_strExpr;
}

std::string ConditionText(const CAlarm& alarm) { return Format("%s %s ", alarm.GetFieldName(), alarm.GetConditionText()); }

std::string AlarmText(const CAlarmSymbol& symbol, const CAlarm& alarm, const char* gap) {
    const std::string text = ConditionText(alarm) + alarm.TargetText(symbol.m_strExpr);
    if (!alarm.IsPending())
        return Format("%s (%s%s)  %s", text, alarm.WasTrial() ? "only a trial, " : "", alarm.TriggerTimeText(), alarm.m_strComment);
    return text + gap + (alarm.m_isOver ? LastDay(alarm.m_lastDay).Notice() + kGap : "") + alarm.m_strComment;
}

} // namespace

AlarmTree::AlarmTree(CAlarmManager& manager) : m_manager(manager) {
    BindMessage(WM_SYMBOL_ENTERED, [this](WPARAM, LPARAM) {
        m_symbolEntered = TickCount64();
        m_isChosen = false;
        return 0;
    });
}

AlarmTree::~AlarmTree() { m_manager.RemoveObserver(*this); }

void AlarmTree::Fill() {
    LoadImages();
    InsertAll();
    m_manager.AddObserver(*this);
}

void AlarmTree::RefreshTimes() {
    for (auto& [id, item] : m_items) {
        const CAlarm* alarm = m_manager.Find(id);
        const std::string text = alarm ? AlarmText(*m_manager.SymbolOf(id), *alarm, kGap) : item.text;
        if (item.text != text) SetItemText(item.handle, item.text = text);
    }
}

void AlarmTree::LoadImages() {
    m_images.Create(kImageSize, kImageSize);
    for (const char* name : kImageNames)
        if (const CBitmap* picture = LoadBitmap(name, kImageSize)) m_images.Add(*picture);
    SetImageList(&m_images);
}

void AlarmTree::OnSysColorChange() {
    CTreeCtrl::OnSysColorChange();
    LoadImages();
}

// A symbol typed here is meant for the expression bar, as in all windows. Behind its letters Enter would open the chosen alert.
void AlarmTree::OnChar(UINT character, UINT repeat, UINT flags) {
    const bool turnsBranch = character == '+' || character == '-' || character == '*';
    if (character > ' ' && !turnsBranch)
        Frame().ForwardKeyToToolbar(character, this);
    else
        CTreeCtrl::OnChar(character, repeat, flags);
}

void AlarmTree::NoteTouch() {
    m_touch.Note();
    m_symbolEntered = 0;
    m_isInDoubt = false;
    m_isChosen = true;
    Frame().GetToolbarExpression(m_named, false, false);
    LeaveMainWindow();
}

// A menu gives that the keys again. They no longer mean the line that he had selected there, or the note that he was writing.
void AlarmTree::LeaveMainWindow() {
    CInPlaceEdit::NoteChoice();
    const std::vector<CView*> views = Frame().ChildViews();
    if (auto* top = views.empty() ? nullptr : dynamic_cast<CQView*>(views.front())) top->ReleaseSelection();
}

const CAlarm* AlarmTree::InHand() const {
    std::string named;
    Frame().GetToolbarExpression(named, false, false);
    const bool isMeant = m_isChosen && named == m_named && GetFocus() == this;
    const std::vector<AlarmId> ids = isMeant ? AlarmsUnder(GetSelectedItem()) : std::vector<AlarmId>();
    return ids.empty() ? nullptr : m_manager.Find(ids.front());
}

bool AlarmTree::IsInSight(HTREEITEM item) const {
    CRect row;
    return GetItemRect(item, row, FALSE) && row.IntersectRect(row, GetClientRect());
}

bool AlarmTree::HasJustTyped() const { return m_symbolEntered && TickCount64() - m_symbolEntered < kSettledPause; }

// Others, such as Ctrl+A behind a typed symbol, choose nothing here.
void AlarmTree::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kChoosing[] = {VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_HOME, VK_END, VK_PRIOR, VK_NEXT};
    m_seen.Forget();
    if (std::ranges::find(kChoosing, key) == std::end(kChoosing)) return CTreeCtrl::OnKeyDown(key, repeat, flags);
    const HTREEITEM before = GetSelectedItem();
    const bool wasInDoubt = m_isInDoubt;
    NoteTouch();
    CTreeCtrl::OnKeyDown(key, repeat, flags);
    m_isInDoubt = wasInDoubt && GetSelectedItem() == before; // Down on the last row leads to no other
}

// He goes on in a chart or sheet, and means that one's symbol until he chooses something here again.
void AlarmTree::OnKillFocus(CWnd* next) {
    if (dynamic_cast<CQView*>(next)) m_isChosen = false;
    CTreeCtrl::OnKillFocus(next);
}

// He has moved the rows himself, and clicks what stands there now.
BOOL AlarmTree::OnMouseWheel(UINT flags, short delta, CPoint screen) {
    m_seen.Forget();
    return CTreeCtrl::OnMouseWheel(flags, delta, screen);
}

void AlarmTree::InsertAll() {
    m_triggeredRoot = InsertItem("Triggered Alerts", nullptr, false, kTriggeredImage);
    m_pendingRoot = InsertItem("Alerts", nullptr, false, kPendingImage);
    for (const CAlarmSymbol* symbol : m_manager.Symbols())
        for (const auto& [id, alarm] : symbol->m_alarms) Insert(*symbol, alarm, kGapAtOpening);
    for (const auto& [key, node] : m_nodes) Expand(node, TVE_EXPAND);
    for (const HTREEITEM root : {m_triggeredRoot, m_pendingRoot}) Expand(root, TVE_EXPAND);
    SelectItem(m_triggeredRoot);
    ShowHint();
}

void AlarmTree::ShowHint() { SetHint(m_items.empty() ? "Click a chart or a quote, and press Ctrl+A to add an alert." : ""); }

std::vector<AlarmId> AlarmTree::AlarmsUnder(HTREEITEM item) const {
    if (AlarmOf(item)) return {AlarmOf(item)};
    std::vector<AlarmId> ids;
    if (IsSymbol(item))
        for (HTREEITEM child = GetChildItem(item); child; child = GetNextSiblingItem(child)) ids.push_back(AlarmOf(child));
    return ids;
}

HTREEITEM AlarmTree::ItemOf(AlarmId id) const {
    const auto found = m_items.find(id);
    return found == m_items.end() ? nullptr : found->second.handle;
}

// As text, 1000.25 would stand above 99.50.
bool AlarmTree::Item::StandsBefore(const Item& other) const {
    if (condition != other.condition) return CompareNoCase(condition, other.condition) < 0;
    return target == other.target ? CompareNoCase(text, other.text) <= 0 : target < other.target;
}

void AlarmTree::Insert(const CAlarmSymbol& symbol, const CAlarm& alarm, const char* gap) {
    const NodeKey key{&symbol, !alarm.IsPending(), alarm.m_isOver};
    HTREEITEM& node = m_nodes[key];
    if (!node) node = InsertItem(SymbolText(symbol, alarm), alarm.IsPending() ? m_pendingRoot : m_triggeredRoot, true, kSymbolImage);
    Item item{nullptr, key, AlarmText(symbol, alarm, kGap), ConditionText(alarm), alarm.Target()};
    const auto stands = [&](HTREEITEM sibling) { return m_items.at(AlarmOf(sibling)).StandsBefore(item); };
    item.handle = InsertBehind(stands, AlarmText(symbol, alarm, gap), node, alarm.IsPending() ? kPendingImage : kTriggeredImage);
    SetItemData(item.handle, alarm.m_id);
    m_items[alarm.m_id] = std::move(item);
}

// The one below, else the one above, first of its symbol and then of all, else the root: whoever deletes all that have fired doesn't go on
// with those that wait. An alert or a symbol with all of its own leaves.
HTREEITEM AlarmTree::AlarmBeside(HTREEITEM leaving) const {
    const HTREEITEM parent = GetParentItem(leaving),
                    root = parent == m_triggeredRoot || parent == m_pendingRoot ? parent : GetParentItem(parent);
    HTREEITEM above = root;
    bool passed = false;
    for (HTREEITEM node = GetChildItem(root); node; node = GetNextSiblingItem(node)) {
        for (HTREEITEM item = GetChildItem(node); item; item = GetNextSiblingItem(item)) {
            if (item == leaving || node == leaving)
                passed = true;
            else if (!m_manager.Find(AlarmOf(item))) // deleted in the same turn
                continue;
            else if (passed)
                return item;
            else
                above = item;
        }
        if (passed && GetParentItem(above) == node) break;
    }
    return above;
}

// Nobody has chosen another symbol's, or one with a comment, which a second Delete would take.
HTREEITEM AlarmTree::NextChoice(HTREEITEM leaving) {
    const HTREEITEM next = AlarmBeside(leaving);
    const CAlarm* alarm = m_manager.Find(AlarmOf(next));
    const bool isOther = GetParentItem(next) != (IsSymbol(leaving) ? leaving : GetParentItem(leaving));
    if (isOther || (alarm && !alarm->m_strComment.empty())) m_isInDoubt = true;
    return next;
}

// Of what is chosen, or beside it, when many have been deleted at once.
AlarmId AlarmTree::Remaining(HTREEITEM chosen) {
    if (!GetParentItem(chosen)) return 0;
    for (const AlarmId id : AlarmsUnder(chosen))
        if (m_manager.Find(id)) return id;
    return AlarmOf(NextChoice(chosen));
}

void AlarmTree::Remove(const Item& removed) {
    const HTREEITEM item = removed.handle, node = GetParentItem(item);
    const bool isLast = GetChildItem(node) == item && !GetNextSiblingItem(item);
    const HTREEITEM leaving = isLast ? node : item, chosen = GetSelectedItem();
    if (chosen == item || chosen == leaving) {
        // Whoever deletes or rearms one after the other goes on beside it. Where one has fired, the next key would mean another symbol's
        // alerts.
        const AlarmId id = AlarmOf(item);
        const bool goesOn = !m_manager.Find(id) || id == m_moving;
        const HTREEITEM next = goesOn ? NextChoice(leaving) : chosen == item ? ItemOf(id) : m_triggeredRoot;
        SelectItem(next);
        m_toSelect = goesOn ? AlarmOf(next) : 0; // else the list would run after it
    }
    DeleteItem(leaving);
    if (isLast) m_nodes.erase(removed.node);
}

void AlarmTree::OnAlarmChanged(AlarmId id) {
    const CAlarm* alarm = m_manager.Find(id);
    if (const auto shown = m_items.find(id); alarm && shown != m_items.end()
                                             && shown->second.text == AlarmText(*m_manager.SymbolOf(id), *alarm, kGap)
                                             && shown->second.node.over == alarm->m_isOver)
        return;
    const bool isExpected = IsExpected(id);
    if (++m_changesInTurn == 1) {
        if (isExpected) m_seen = {};
        m_seen.Keep(RowsInSight(), isExpected); // also then he may be on his way to another one
    }
    if (m_changesInTurn > kMostSingleChanges) return;
    const HTREEITEM aimedAt = RowThatStays(ItemOf(id));
    CRect place;
    GetItemRect(aimedAt, place, FALSE);
    const auto shown = m_items.find(id);
    const std::optional<Item> before = shown == m_items.end() ? std::nullopt : std::optional(shown->second);
    if (alarm) {
        Insert(*m_manager.SymbolOf(id), *alarm, kGap);
        const HTREEITEM node = GetParentItem(ItemOf(id));
        for (const HTREEITEM above : {node, GetParentItem(node)}) Expand(above, TVE_EXPAND);
        // One that fires leaves the choice alone: the user's next key is meant for what he has chosen.
        if (!before && isExpected) {
            m_toSelect = id;
            m_isInDoubt = true; // a Delete may still mean the one that he had chosen here
        }
    } else
        m_items.erase(id);
    if (before) Remove(*before); // last, so that the choice goes from the old line to the new one, and the list stays where it is
    if (aimedAt) ScrollTo(aimedAt, place.top);
    // At the list's end others come down under the mouse, also behind what he has done himself.
    if (CRect now; GetItemRect(aimedAt, now, FALSE) && now.top != place.top) m_seen.NoteMove();
}

// What the user has just done himself he has seen, and clicks what stands there now. Not so when one fires, or when the quote of one that
// he has set was late and he has turned to the list since his answer.
bool AlarmTree::IsExpected(AlarmId id) const {
    const CAlarm* alarm = m_manager.Find(id);
    if (!alarm || id == m_moving) return true;
    const bool isSet = alarm->IsPending() || !ItemOf(id);
    return isSet && (HasTurnedElsewhere() || m_touch.Time() <= LastAlarmAnswer());
}

AlarmTree::NodeKey AlarmTree::NodeOf(HTREEITEM item) const {
    if (!GetParentItem(item)) return {nullptr, item == m_triggeredRoot, false};
    return m_items.at(AlarmOf(IsSymbol(item) ? GetChildItem(item) : item)).node;
}

std::vector<AlarmTree::SeenRow> AlarmTree::RowsInSight() const {
    std::vector<SeenRow> rows;
    const CRect view = GetClientRect();
    CRect row;
    for (CPoint at{view.Width() / 2, 0}; at.y < view.bottom; at.y = row.bottom) {
        const HTREEITEM item = HitTest(at);
        if (!item || !GetItemRect(item, row, FALSE) || row.bottom <= at.y) break;
        rows.emplace_back(row.bottom, AlarmOf(item), NodeOf(item));
    }
    return rows;
}

// A short list can't scroll along as its rows move. What a click then means is what stood there.
HTREEITEM AlarmTree::MeantBy(CPoint client) const {
    const std::vector<SeenRow>* seen = m_seen.MeantByClick();
    if (!seen) return HitTest(client);
    const auto row = std::ranges::upper_bound(*seen, client.y, {}, &SeenRow::bottom);
    if (row == seen->end()) return nullptr;
    if (row->alarm) {
        const HTREEITEM item = ItemOf(row->alarm);
        return item ? item : HitTest(client);
    }
    const auto node = m_nodes.find(row->node);
    // Its last alert has fired: the next key would mean what was chosen before.
    return node != m_nodes.end() ? node->second : row->node.symbol || row->node.triggered ? m_triggeredRoot : m_pendingRoot;
}

HTREEITEM AlarmTree::Press(CPoint client) {
    const HTREEITEM meant = MeantBy(client);
    if (meant) {
        NoteTouch();
        m_toSelect = 0; // he has chosen since
    } else {
        LeaveMainWindow();
        m_touch.Stay(*this);
    }
    // Below the last row he chooses none. On the scroll bar he only looks for one, and his choice stays.
    const bool isBelow = !meant && !HitTest({GetClientRect().Width() / 2, client.y});
    m_isInDoubt |= isBelow || m_seen.HaveJustMoved();
    return meant;
}

void AlarmTree::OnLButtonDown(UINT flags, CPoint point) {
    const HTREEITEM meant = Press(point);
    m_clicked = AlarmOf(meant);
    if (meant == HitTest(point)) return CTreeCtrl::OnLButtonDown(flags, point);
    SetFocus();
    if (meant) SelectItem(meant);
}

// A hand that shakes would choose what has come under it since its press.
void AlarmTree::OnMouseMove(UINT flags, CPoint point) {
    if (!(flags & MK_LBUTTON)) CTreeCtrl::OnMouseMove(flags, point);
}

// The second of two clicks means the row of the first, wherever that is by now.
void AlarmTree::OnLButtonDblClk(UINT flags, CPoint point) {
    if (!m_clicked && !AlarmOf(HitTest(point))) return CTreeCtrl::OnLButtonDblClk(flags, point);
    const HTREEITEM clicked = ItemOf(m_clicked);
    if (!clicked) return;
    SelectItem(clicked);
    GetParent()->SendMessage(WM_COMMAND, IDOK);
}

// The row under the pointer, or the first in view: his next click is meant for what he sees there.
HTREEITEM AlarmTree::RowThatStays(HTREEITEM leaving) const {
    CPoint at = GetCursorPos();
    ScreenToClient(at);
    const CRect view = GetClientRect(); // above and below it HitTest finds the rows that are scrolled away
    if (!view.PtInRect(at) || !HitTest(at)) at = {view.Width() / 2, 1};
    CRect row;
    GetItemRect(HitTest(at), row, FALSE);
    // The next ones, if it is this one that leaves, or the last under its symbol. Where he deletes it, those below come up, as he expects.
    const int next = m_manager.Find(AlarmOf(leaving)) ? 1 : -1;
    for (const int beside : {0, next, 2 * next, -next, -2 * next})
        if (HTREEITEM item = HitTest({at.x, at.y + beside * row.Height()}); item && item != leaving && item != GetParentItem(leaving))
            return item;
    return nullptr;
}

void AlarmTree::OnTitleChanged(const CAlarmSymbol& symbol) {
    for (const bool triggered : {false, true})
        if (const auto node = m_nodes.find({&symbol, triggered, false}); node != m_nodes.end())
            SetItemText(node->second, SymbolText(symbol, !triggered));
}

void AlarmTree::OnAlarmsSaved(bool) {
    if (std::exchange(m_changesInTurn, 0) > kMostSingleChanges) {
        if (!m_manager.Find(m_toSelect)) m_toSelect = Remaining(GetSelectedItem());
        m_items.clear();
        m_nodes.clear();
        DeleteAllItems();
        InsertAll();
    }
    ShowHint();
    const HTREEITEM item = ItemOf(std::exchange(m_toSelect, 0));
    if (!item) return;
    EnsureVisible(item);
    SelectItem(item);
    SendMessage(WM_HSCROLL, SB_PAGEUP);
}
