#include "outside/mardrel/Query.h"

#include "outside/mardrel/Cursor.h"
#include "outside/mardrel/Newsroom.h"

namespace mardrel {
namespace {

std::optional<int32_t> ValueAskedOf(Selection::Alternative conditions, HeadlineField field) {
    const auto condition = std::ranges::find(conditions, field, &Condition::field);
    if (condition == conditions.end()) return {};
    return condition->value;
}

} // namespace

Query::Query(std::shared_ptr<Newsroom> room, int32_t number) : m_room(std::move(room)), m_number(number), m_held(m_room->store) {}

bool Query::GetProperty(QueryProperty property, CVariant& out) const {
    const std::lock_guard guard(m_room->lock);
    switch (property) {
    case QueryProperty::Number: out = m_number; break;
    case QueryProperty::State: out = int32_t(m_state); break;
    case QueryProperty::Count: out = m_held.Count(); break;
    case QueryProperty::Text: out = m_text; break;
    case QueryProperty::Downloading: out = m_downloading; break;
    case QueryProperty::Omitted: out = int32_t(m_omitted.size()); break;
    default: return false;
    }
    return true;
}

QueryState Query::GetState() const {
    const std::lock_guard guard(m_room->lock);
    return m_state;
}

// ---- Getting headlines

bool Query::SetQuery(std::u16string_view wideText, bool repeated) {
    const std::string text = From16(wideText);
    auto criteria = Criteria::Parse(text);
    if (!criteria) return false;
    const std::lock_guard guard(m_room->lock);
    if (!repeated || text != m_text) {
        Empty();
        const bool isOtherMaximum = criteria->all && m_criteria.all && criteria->service == m_criteria.service
                                    && criteria->reach == m_criteria.reach && criteria->most != m_criteria.most;
        if (!isOtherMaximum) m_reachedBack.reset();
        m_criteria = std::move(*criteria);
        m_gap.reset();
        TellProperty(QueryProperty::Text, std::exchange(m_text, text), text);
    } else if (m_state != QueryState::Disconnected) {
        return true; // another document that shares it has been quicker
    }
    if (m_room->State() == QueryState::Connected)
        Download();
    else
        SetState(QueryState::Connecting);
    return true;
}

void Query::OnConnected() {
    if (m_state == QueryState::Connecting) Download();
    if (m_sought) m_room->FetchEverything();
}

void Query::OnLost() {
    if (m_state != QueryState::Connected) return;
    if (!m_downloading) m_gap = {m_room->store.Size(), m_room->store.NewestTime()};
    SetDownloading(false);
    SetState(QueryState::Disconnected);
}

void Query::Download() {
    SetDownloading(true);
    SetState(QueryState::Connected);
    const bool afterOutage = m_gap && m_gap->firstSlot > 0; // which may have lasted longer than the query reaches back
    Fetch(afterOutage || m_reachedBack ? History::Whole : History::InReach);
}

void Query::Fetch(History extent) {
    const auto age = extent == History::Whole ? std::nullopt : std::optional(m_criteria.reach);
    m_room->FetchHistory(age, [self = weak_from_this(), download = ++m_downloads, extent](std::span<const Slot> slots) {
        if (const auto query = self.lock(); query && query->m_downloads == download) query->OnHistory(slots, extent);
    });
}

bool Query::Wants(Slot slot) const { return !(m_room->store.Marks(slot) & kDeleted) && m_criteria.Passes(m_room->store.At(slot)); }

void Query::OnHistory(std::span<const Slot> newestFirst, History extent) {
    const HeadlineStore& store = m_room->store;
    std::vector<Slot> wanted;
    for (const Slot slot : newestFirst) {
        if (m_gap && (slot < m_gap->firstSlot || store.At(slot).time < m_gap->firstTime)) continue;
        if (Wants(slot)) wanted.push_back(slot);
    }
    if (!m_gap) {
        // On a Monday morning the last hours are empty. Who asks for all headlines then gets the last hours that have some.
        if (wanted.empty() && m_criteria.all && extent == History::InReach) return Fetch(History::Whole);
        if (extent == History::Whole && !wanted.empty()) {
            const int64_t oldest = m_reachedBack.value_or(store.At(wanted.front()).time - m_criteria.reach);
            std::erase_if(wanted, [&](Slot slot) { return store.At(slot).time < oldest; });
        }
        if (!wanted.empty()) m_reachedBack = store.At(wanted.back()).time;
        const size_t kept = m_criteria.most < 0 ? wanted.size() : std::min(wanted.size(), size_t(m_criteria.most));
        // A flag is there to find a headline again, however old it is.
        const auto omitted = std::stable_partition(wanted.begin() + ptrdiff_t(kept), wanted.end(),
                                                   [&](Slot slot) { return m_criteria.most != 0 && store.Marks(slot) & kFlagged; });
        m_omitted.assign(omitted, wanted.end());
        wanted.erase(omitted, wanted.end());
    }
    const bool areNews = m_gap && m_gap->firstSlot > 0; // an outage must not cost their alerts
    m_gap.reset();
    const int32_t before = m_held.Count();
    std::vector<Slot> added = m_held.Add(wanted);
    SetDownloading(false);
    TellCount(before); // also when nothing came: the list stops saying that it waits
    TellHeadlines(areNews ? kLiveHeadlines : 0, std::move(added));
}

void Query::OnLive(std::span<const Slot> slots) {
    if (m_state != QueryState::Connected) return;
    std::vector<Slot> wanted;
    std::ranges::copy_if(slots, std::back_inserter(wanted), [this](Slot slot) { return Wants(slot); });
    const int32_t before = m_held.Count();
    std::vector<Slot> added = m_held.Add(wanted);
    if (added.empty()) return;
    TellCount(before);
    TellHeadlines(kLiveHeadlines, std::move(added));
}

// A story window of yesterday's template shows a headline that its query no longer reaches.
void Query::LookFor(int32_t id) {
    if (id <= 0 || m_room->store.SlotOf(id)) return;
    m_sought = id;
    m_room->FetchEverything();
}

void Query::OnStoreGrown() {
    const auto slot = m_sought ? m_room->store.SlotOf(*m_sought) : std::nullopt;
    if (!slot) return;
    m_sought.reset();
    TellHeadlines(0, {*slot});
}

// ---- Selecting

int32_t Query::ServiceNumber() const { return (m_criteria.service ? m_criteria.service : kServices)->record.number; }

bool Query::Meets(Slot slot, Selection::Alternative conditions) const {
    const HeadlineStore& store = m_room->store;
    for (const auto [field, value] : conditions) {
        if (field == HeadlineField::Query) {
            if (value != m_number || !m_held.Holds(slot)) return false;
        } else if (value != (field == HeadlineField::Service ? ServiceNumber() : store.Number(slot, field, store.Marks(slot)))) {
            return false;
        }
    }
    return !(store.Marks(slot) & kDeleted);
}

bool Query::AsksForOwnOnly(const Selection& selection) const {
    return selection.AlternativeCount() == 0
           || (selection.AlternativeCount() == 1 && ValueAskedOf(selection.At(0), HeadlineField::Query) == m_number);
}

// Own headlines come in the query's order. Others come in none, and twice when two alternatives find them.
std::vector<Slot> Query::Find(const Selection& selection) const {
    std::vector<Slot> found;
    if (AsksForOwnOnly(selection)) {
        found = m_held.All();
        if (selection.AlternativeCount() && selection.At(0).size() > 1)
            std::erase_if(found, [this, conditions = selection.At(0)](Slot slot) { return !Meets(slot, conditions); });
        return found;
    }
    for (size_t alternative = 0; alternative < selection.AlternativeCount(); ++alternative) {
        const Selection::Alternative conditions = selection.At(alternative);
        if (const auto id = ValueAskedOf(conditions, HeadlineField::Id)) {
            if (const auto slot = m_room->store.SlotOf(*id); slot && Meets(*slot, conditions)) found.push_back(*slot);
            continue;
        }
        for (Slot slot = 0; slot < m_room->store.Size(); ++slot)
            if (Meets(slot, conditions)) found.push_back(slot);
    }
    return found;
}

std::shared_ptr<NewsCursor> Query::CursorOver(std::vector<Slot> slots) const {
    return std::make_shared<Cursor>(m_room, std::move(slots), ServiceNumber());
}

std::shared_ptr<NewsCursor> Query::OpenCursor(std::u16string_view text) {
    const auto selection = Selection::Parse(From16(text));
    if (!selection) return nullptr;
    const std::lock_guard guard(m_room->lock);
    if (AsksForOwnOnly(*selection)) {
        m_held.SortBy(selection->SortKeys());
        return CursorOver(Find(*selection));
    }
    if (const auto id = ValueAskedOf(selection->At(0), HeadlineField::Id)) LookFor(*id);
    std::vector<Slot> slots = Find(*selection);
    std::ranges::sort(slots, [&](Slot a, Slot b) { return m_room->store.Precedes(a, b, selection->SortKeys()); });
    slots.erase(std::unique(slots.begin(), slots.end()), slots.end());
    return CursorOver(std::move(slots));
}

// ---- Commands

bool Query::Execute(std::u16string_view text) {
    const auto command = Command::Parse(From16(text));
    if (!command) return false;
    const std::lock_guard guard(m_room->lock);
    if (!command->target) {
        Empty();
        return true;
    }
    std::vector<Slot> changed;
    for (const Slot slot : Find(*command->target))
        if (m_room->store.SetMark(slot, command->mark, command->on)) changed.push_back(slot);
    if (changed.empty()) return true;
    for (const auto& query : m_room->Queries()) query->OnMarked(changed, command->mark);
    m_room->SaveMarksSoon();
    return true;
}

void Query::Empty() {
    const int32_t before = m_held.Count();
    m_held.Clear();
    m_omitted.clear();
    if (before) TellCount(before);
}

void Query::OnMarked(const std::vector<Slot>& slots, Mark mark) {
    std::vector<Slot> own;
    std::ranges::copy_if(slots, std::back_inserter(own), [this](Slot slot) { return m_held.Holds(slot); });
    const auto isDeleted = [this](Slot slot) { return m_room->store.Marks(slot) & kDeleted; };
    const bool omitsFewer = mark == kDeleted && std::erase_if(m_omitted, isDeleted) > 0;
    if (!own.empty() || omitsFewer) {
        const int32_t before = m_held.Count();
        const bool moves = mark != kDeleted && m_held.IsSortedBy(mark == kRead ? HeadlineField::Read : HeadlineField::Flagged);
        if (mark == kDeleted || moves) m_held.Remove(own);
        if (moves) m_held.Add(own);
        TellCount(before); // also when it is the same: lists open a new cursor on this notice alone
    }
    // A story window may show a headline that its query doesn't hold.
    if (mark != kDeleted) Tell([cursor = CursorOver(slots)](NewsQuerySink& sink) { sink.OnHeadlineChanged(cursor); });
}

// ---- Notices

void Query::SetState(QueryState state) {
    if (state != m_state) TellProperty(QueryProperty::State, int32_t(std::exchange(m_state, state)), int32_t(state));
}

void Query::SetDownloading(bool downloading) {
    if (downloading != m_downloading) TellProperty(QueryProperty::Downloading, std::exchange(m_downloading, downloading), downloading);
}

void Query::TellCount(int32_t before) { TellProperty(QueryProperty::Count, before, m_held.Count()); }

void Query::TellHeadlines(uint32_t flags, std::vector<Slot> slots) {
    if (slots.empty()) return;
    std::ranges::sort(slots, [&store = m_room->store](Slot a, Slot b) { return store.Precedes(a, b, {}); });
    Tell([flags, cursor = CursorOver(std::move(slots))](NewsQuerySink& sink) { sink.OnHeadlines(flags, cursor); });
}

void Query::TellProperty(QueryProperty property, CVariant before, CVariant now) {
    Tell([=](NewsQuerySink& sink) { sink.OnPropertyChanged(property, before, now); });
}

void Query::Tell(std::function<void(NewsQuerySink&)> notice) {
    m_room->Post([self = weak_from_this(), notice = std::move(notice)] {
        if (const auto query = self.lock()) query->m_sinks.TellAll(notice);
    });
}

} // namespace mardrel
