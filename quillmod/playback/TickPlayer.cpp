// How a played quote moves through its file: a pass each second, or at once up to a target.
#include "quillmod/include/Errors.h"
#include "quillmod/playback/TickPlaybackQuote.h"

#include <utility>

static constexpr int kLinesForProgress = 1000;

template <class Event, class... Arguments> void TickPlaybackQuote::Raise(Event event, const Arguments&... arguments) {
    if (IsClosed()) return; // the plug-in may be gone too
    m_plugin.m_listeners->ForEach([&](ITickPlaybackEvents** listener) { (*listener->*event)(m_symbol.c_str(), arguments...); });
}

void TickPlaybackQuote::Play() {
    m_playing = m_file->IsOpen();
    if (m_playing) Raise(&ITickPlaybackEvents::OnPlaybackStarted);
}

void TickPlaybackQuote::OnSecond() {
    IAutoLock lock(this);
    constexpr int kPatience = 10; // passes, of a second each
    m_passTimer.Start(1);
    if (!m_playing) return;
    if (IsReady())
        Pump(nullptr);
    else if (++m_waited == kPatience)
        TellError(kErrorNoAnswer);
}

void TickPlaybackQuote::FastForward(const TickPlaybackFastForward& target) {
    IAutoLock lock(this);
    m_playing = false;
    ++m_run;
    if (m_file->IsOpen()) Pump(&target);
}

void TickPlaybackQuote::Pump(const TickPlaybackFastForward* target) {
    const int run = m_run;
    PlaybackData record;
    record.SetSync(target != nullptr);
    for (int64_t start = 0; target || m_playing;) {
        const int line = m_file->GetReadCount();
        if (!m_file->ReadNext(record)) {
            Raise(&ITickPlaybackEvents::OnPlaybackFinished);
            break;
        }
        if (!record.IsTrade() && !record.IsQuote()) continue;
        if (target ? start && target->TimeElapsed(start, record.GetTime()) : !m_file->IsDue(record.GetTime())) {
            m_file->PutBack();
            break;
        }
        if (!start) start = record.GetTime();
        if (!PlayRecord(record, target)) return;
        if (target && line % kLinesForProgress == 0)
            Raise(&ITickPlaybackEvents::OnPlaybackProgressChanged, m_file->GetPosition(), long(record.GetTime()));
        if (run != m_run) return;
    }
    if (run != m_run) return;
    m_file->AdvanceClock(m_speed);
    Raise(&ITickPlaybackEvents::OnPlaybackProgressChanged, m_file->GetPosition(), 0L);
    if (!target || run != m_run) return;
    Notify();
    Raise(&ITickPlaybackEvents::OnPlaybackCommand, PLAYBACKCMD_CAUGHT_UP);
}

bool TickPlaybackQuote::PlayRecord(const PlaybackData& record, bool fastForward) {
    const int run = m_run;
    const bool changes = record.IsTrade() || m_file->QuoteChanged(record);
    if (record.IsTrade())
        ApplyTrade(record);
    else if (changes)
        ApplyQuote(record);
    if (changes && !fastForward) Notify();
    if (run == m_run && !std::exchange(m_playedAny, true)) Raise(&ITickPlaybackEvents::OnPlaybackCommand, PLAYBACKCMD_START_OVER);
    if (run == m_run) Raise(&ITickPlaybackEvents::OnPlaybackPump, record, fastForward);
    if (run == m_run && fastForward) Notify();
    return run == m_run;
}

// With a reader of its own, so that the others go on where they are.
void TickPlaybackQuote::SyncUp(ITickPlaybackEvents& listener) {
    IAutoLock lock(this);
    const int run = m_run;
    const bool wasPlaying = std::exchange(m_playing, false);
    if (const long end = m_file->GetPosition(); end > 0) {
        TickPlaybackFile file(m_file->GetPath());
        PlaybackData record;
        record.SetSync(1);
        listener.OnPlaybackCommand(m_symbol.c_str(), PLAYBACKCMD_START_OVER);
        while (run == m_run && file.GetPosition() < end && file.ReadNext(record)) listener.OnPlaybackPump(m_symbol.c_str(), record, false);
        if (run == m_run) listener.OnPlaybackCommand(m_symbol.c_str(), PLAYBACKCMD_CAUGHT_UP);
    }
    if (wasPlaying && run == m_run) Play();
}
