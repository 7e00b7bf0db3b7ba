#include "quillmod/include/TickPlayback.h"

#include "quillmod/playback/TickPlaybackQuote.h"
#include "quillmod/plugins/OwnedSets.h"

#include <algorithm>
#include <climits>

TickPlaybackPlugin::TickPlaybackPlugin(Quillmod* manager)
    : m_manager(dynamic_cast<ManagerServices*>(manager)), m_listeners(std::make_unique<ListenerList<ITickPlaybackEvents*>>()),
      m_quotes(m_manager ? std::make_unique<OwnedSets<TickPlaybackQuote>>(*m_manager) : nullptr) {}

TickPlaybackPlugin::~TickPlaybackPlugin() = default;

bool TickPlaybackPlugin::addSymbol(const char* symbol, const char* path) {
    if (!symbol || !path) return false;
    m_files[symbol] = path;
    return true;
}

int TickPlaybackPlugin::CanHandleSymbol(const char* symbol) { return symbol && m_files.contains(std::string_view(symbol)); }

std::string TickPlaybackPlugin::getFileForSymbol(const std::string& symbol) const {
    const auto found = m_files.find(symbol);
    return found == m_files.end() ? "" : found->second;
}

TickPlaybackQuote* TickPlaybackPlugin::FindQuote(const char* symbol) const {
    return m_quotes && symbol ? m_quotes->FindOpen(symbol) : nullptr;
}

// --- Subscriptions ---

IQuote* TickPlaybackPlugin::SubscribeQuote(const char* symbol, IQuoteListener* listener, int) {
    return internalSubscribeQuote(symbol, listener, false);
}

IQuote* TickPlaybackPlugin::SnapQuote(const char* symbol, IQuoteListener* listener, int) {
    return internalSubscribeQuote(symbol, listener, true);
}

IQuote* TickPlaybackPlugin::internalSubscribeQuote(const char* symbol, IQuoteListener* listener, bool oneShot) {
    if (!CanHandleSymbol(symbol) || !m_manager || !m_manager->GetTimerHeap() || m_manager->IsStopping()) return nullptr;
    TickPlaybackQuote* quote = FindQuote(symbol);
    if (!quote) {
        quote = m_quotes->Add(std::make_unique<TickPlaybackQuote>(*this, *m_manager, symbol), symbol);
        quote->Reset();
        if (!quote->GetFile().IsOpen()) {
            m_quotes->Release(quote);
            return nullptr;
        }
    }
    quote->AddListener(listener, oneShot);
    return quote;
}

int TickPlaybackPlugin::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    if (!m_quotes || !symbol) return 0;
    TickPlaybackQuote* const own = m_quotes->FindByKey(symbol, [&](const TickPlaybackQuote& quote) { return quote.HasListener(listener); });
    return UnsubscribeQuote(own ? own : FindQuote(symbol), listener);
}

int TickPlaybackPlugin::UnsubscribeQuote(IQuote* face, IQuoteListener* listener) {
    TickPlaybackQuote* const quote = m_quotes ? m_quotes->Find(face) : nullptr;
    if (!quote) return 0;
    quote->RemoveListener(listener);
    if (quote->GetListenerCount() == 0) m_quotes->Release(quote);
    return 1;
}

void TickPlaybackPlugin::AddListener(ITickPlaybackEvents* listener) {
    if (listener) m_listeners->Add(&m_registrations.emplace_back(listener));
}

void TickPlaybackPlugin::RemoveListener(ITickPlaybackEvents* listener) {
    const auto found = std::ranges::find(m_registrations, listener);
    if (found == m_registrations.end()) return;
    m_listeners->Remove(&*found);
    m_registrations.erase(found);
}

// --- The player ---

const char* TickPlaybackPlugin::getInnerSymbol(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return quote ? quote->GetFile().GetSymbol().c_str() : "";
}

const char* TickPlaybackPlugin::getInnerInfo(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return quote ? quote->GetFile().GetInfo().c_str() : "";
}

long TickPlaybackPlugin::getTickFileLength(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return quote ? quote->GetFile().GetLength() : 0;
}

void TickPlaybackPlugin::Play(const char* symbol) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->Play();
}

void TickPlaybackPlugin::Pause(const char* symbol) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->Pause();
}

void TickPlaybackPlugin::Reset(const char* symbol) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->Reset();
}

bool TickPlaybackPlugin::IsPlaying(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return quote && quote->IsPlaying();
}

bool TickPlaybackPlugin::IsReset(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return !quote || quote->GetFile().GetPosition() <= 0;
}

void TickPlaybackPlugin::SetSpeed(const char* symbol, int speed) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->SetSpeed(speed);
}

int TickPlaybackPlugin::GetSpeed(const char* symbol) {
    const TickPlaybackQuote* const quote = FindQuote(symbol);
    return quote ? quote->GetSpeed() : 0;
}

void TickPlaybackPlugin::GoFaster(const char* symbol) {
    if (const int speed = GetSpeed(symbol); speed < INT_MAX) SetSpeed(symbol, speed + 1);
}

void TickPlaybackPlugin::GoSlower(const char* symbol) {
    if (const int speed = GetSpeed(symbol); speed > 1) SetSpeed(symbol, speed - 1);
}

void TickPlaybackPlugin::FastForward(const char* symbol, const TickPlaybackFastForward& target) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->FastForward(target);
}

void TickPlaybackPlugin::SyncUp(const char* symbol, ITickPlaybackEvents& listener) {
    if (TickPlaybackQuote* const quote = FindQuote(symbol)) quote->SyncUp(listener);
}
