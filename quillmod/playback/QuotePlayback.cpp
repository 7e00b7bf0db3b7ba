#include "quillmod/base/ManagerServices.h"
#include "quillmod/include/Playback.h"
#include "quillmod/playback/BarFile.h"
#include "quillmod/playback/PlaybackQuote.h"

#include <stdexcept>

using Plugins::Playback::Quote;

QuotePlaybackPlugin::QuotePlaybackPlugin(Quillmod* manager, const char* fileName) {
    if (!manager) throw std::invalid_argument("quillmod");
    auto* const own = dynamic_cast<ManagerServices*>(manager);
    if (!own) throw std::invalid_argument("can't cast quillmod to CInternalManager");
    m_source = Plugins::Playback::QuoteSource::Load(*own, FindPlaybackFile(fileName));
}

QuotePlaybackPlugin::QuotePlaybackPlugin(QuotePlaybackPlugin&& other) noexcept = default;
QuotePlaybackPlugin& QuotePlaybackPlugin::operator=(QuotePlaybackPlugin&& other) noexcept = default;
QuotePlaybackPlugin::~QuotePlaybackPlugin() = default;

static Quote* AddListener(Quote* quote, IQuoteListener* listener, bool snapshot) {
    if (quote) quote->AddListener(listener, snapshot);
    return quote;
}

int QuotePlaybackPlugin::CanHandleSymbol(const char* symbol) { return m_source && m_source->Find(symbol); }

IQuote* QuotePlaybackPlugin::SubscribeQuote(const char* symbol, IQuoteListener* listener, int) {
    return m_source ? AddListener(m_source->Find(symbol), listener, false) : nullptr;
}

IQuote* QuotePlaybackPlugin::SnapQuote(const char* symbol, IQuoteListener* listener, int) {
    return m_source ? AddListener(m_source->Find(symbol), listener, true) : nullptr;
}

int QuotePlaybackPlugin::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    Quote* const quote = m_source ? m_source->Find(symbol) : nullptr;
    return quote && quote->RemoveListener(listener);
}

int QuotePlaybackPlugin::UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) {
    return quote ? UnsubscribeQuote(quote->GetSymbol(), listener) : 0;
}
