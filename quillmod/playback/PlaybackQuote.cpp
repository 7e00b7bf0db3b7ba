#include "quillmod/playback/PlaybackQuote.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/ManagerServices.h"

#include <tinyxml.h>

namespace Plugins::Playback {

Quote::Quote(ManagerServices& manager, const FieldStore& values)
    : IQuote(1), m_manager(manager), m_values(values), m_symbol(values.TextOf(FIELD_SYMBOL)) {}

Quote::~Quote() {
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
}

void Quote::AddListener(IQuoteListener* listener, bool snapshot) {
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    if ((snapshot ? m_snapshotListeners : m_subscribers).Add(listener) && timers) timers->AddTimer(0, this, 0);
}

bool Quote::RemoveListener(IQuoteListener* listener) {
    const bool subscribed = m_subscribers.Remove(listener);
    return m_snapshotListeners.Remove(listener) || subscribed;
}

int Quote::GetString(EFIELD field, char* buffer, int size) const {
    if (size <= 0) return 0;
    *buffer = 0;
    const FieldValue* const value = m_values.Find(field);
    const std::string_view text = m_values.TextOf(field);
    if (!value || value->GetKind() == FieldValue::kInt || text.size() >= size_t(size)) return 0;
    buffer[text.copy(buffer, text.size())] = 0;
    return 1;
}

void Quote::OnTimerHeapEvent(intptr_t) {
    // One report serves all who joined before it.
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimer(this, 0);
    m_subscribers.ForEach([this](IQuoteListener* listener) { listener->OnQuoteUpdate(this); });
    m_snapshotListeners.ForEach([this](IQuoteListener* listener) {
        m_snapshotListeners.Remove(listener);
        listener->OnQuoteUpdate(this);
    });
}

// One word of each known element; the quote has no symbol when its name is missing.
static FieldStore ReadValues(const TiXmlElement& symbol) {
    static constexpr struct {
        const char* element;
        bool isNumber;
        int32_t field;
    } kElements[] = {
        {"CategoryCode", true, IQuote::FIELD_CATEGORY},       {"Description", false, IQuote::FIELD_DESCRIPTION},
        {"Exchange", false, IQuote::FIELD_EXCHANGE},          {"Name", false, IQuote::FIELD_SYMBOL},
        {"SubcategoryCode", true, IQuote::FIELD_SUBCATEGORY},
    };
    FieldStore values;
    for (const auto& row : kElements) {
        const TiXmlElement* const element = symbol.FirstChildElement(row.element);
        const char* const content = element ? element->GetText() : nullptr;
        const std::string text = TrimLeft(content ? content : ""), word = text.substr(0, text.find_first_of(" \t\r\n"));
        if (word.empty() || (row.isNumber && !IsNumber(word))) continue;
        if (row.isNumber)
            values.SetInt(row.field, ParseInt(word));
        else
            values.SetText(row.field, word);
    }
    return values;
}

std::unique_ptr<QuoteSource> QuoteSource::Load(ManagerServices& manager, const std::string& path) {
    TiXmlDocument document;
    if (IsFolder(path) || !document.LoadFile(NativePath(path).c_str()) || !document.RootElement()) return nullptr;
    auto source = std::make_unique<QuoteSource>();
    for (const TiXmlElement* element = document.RootElement()->FirstChildElement("Symbol"); element;
         element = element->NextSiblingElement("Symbol")) {
        auto quote = std::make_unique<Quote>(manager, ReadValues(*element));
        if (*quote->GetSymbol()) source->m_quotes[quote->GetSymbol()] = std::move(quote);
    }
    return source;
}

Quote* QuoteSource::Find(const std::string& symbol) const {
    const auto found = m_quotes.find(symbol);
    return found == m_quotes.end() ? nullptr : found->second.get();
}

} // namespace Plugins::Playback
