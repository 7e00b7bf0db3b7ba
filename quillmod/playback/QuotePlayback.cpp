#include "quillmod/base/ManagerServices.h"
#include "quillmod/include/Playback.h"
#include "quillmod/playback/BarFile.h"
#include "quillmod/playback/PlaybackQuote.h"

#include <stdexcept>

using Plugins::Playback::Quote;
using Plugins::Playback::QuoteSource;

QuotePlaybackPlugin::QuotePlaybackPlugin(Quillmod* manager, const char* fileName) {
    if (!manager) throw std::invalid_argument("quillmod");
    auto* const own = dynamic_cast<ManagerServices*>(manager);
    if (!own) throw std::invalid_argument("can't cast quillmod to CInternalManager");
    m_source = QuoteSource::Load(*own, FindPlaybackFile(fileName ? fileName : ""));
}

QuotePlaybackPlugin::QuotePlaybackPlugin(QuotePlaybackPlugin&& other) noexcept = default;
QuotePlaybackPlugin& QuotePlaybackPlugin::operator=(QuotePlaybackPlugin&& other) noexcept = default;
QuotePlaybackPlugin::~QuotePlaybackPlugin() = default;

static Quote* Find(const std::unique_ptr<QuoteSource>& source, const char* symbol) {
    return source && symbol ? source->Find(symbol) : nullptr;
}

static Quote* AddListener(Quote* quote, IQuoteListener* listener, bool snapshot) {
    if (quote) quote->AddListener(listener, snapshot);
    return quote;
}

int QuotePlaybackPlugin::CanHandleSymbol(const char* symbol) { return Find(m_source, symbol) != nullptr; }

IQuote* QuotePlaybackPlugin::SubscribeQuote(const char* symbol, IQuoteListener* listener, int) {
    return AddListener(Find(m_source, symbol), listener, false);
}

IQuote* QuotePlaybackPlugin::SnapQuote(const char* symbol, IQuoteListener* listener, int) {
    return AddListener(Find(m_source, symbol), listener, true);
}

int QuotePlaybackPlugin::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    Quote* const quote = Find(m_source, symbol);
    return quote && quote->RemoveListener(listener);
}

int QuotePlaybackPlugin::UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) {
    return quote ? UnsubscribeQuote(quote->GetSymbol(), listener) : 0;
}
