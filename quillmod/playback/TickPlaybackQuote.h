// The quote of a played symbol. Trades, bids and asks come from its file; formats and the like from the live quote of the symbol that the
// file's header names. TickPlayer.cpp moves it through the file.
#pragma once
#include "quillmod/playback/TickPlaybackFile.h"
#include "quillmod/plugins/ForwardingQuote.h"

class TickPlaybackQuote final : public ForwardingQuote {
public:
    TickPlaybackQuote(TickPlaybackPlugin& plugin, ManagerServices& manager, const char* symbol);

    void AddListener(IQuoteListener* listener, bool oneShot);
    void RemoveListener(IQuoteListener* listener);
    void Close() override;

    void Reset(); // paused and empty, at the start of the file that the symbol has now
    TickPlaybackFile& GetFile() const { return *m_file; }
    void Play();
    void Pause() { m_playing = false; }
    bool IsPlaying() const { return m_playing; }
    int GetSpeed() const { return m_speed; }
    void SetSpeed(int speed) { m_speed = speed; }
    void FastForward(const TickPlaybackFastForward& target);
    void SyncUp(ITickPlaybackEvents& listener);

    int GetFieldTypes(EFIELD field) const override;
    int GetBool(EFIELD field) const override;
    int GetRecordId(EFIELD, CID::Id& out) const override { return Nothing(out); }
    int GetLong(EFIELD field, int32_t& out) const override;
    int GetChar(EFIELD field, char& out) const override;
    int GetString(EFIELD field, char* buffer, int size) const override;
    int GetDouble(EFIELD field, double& out) const override;
    const EFIELD* GetChangedFields() const override { return m_changed.data(); }
    const EFIELD* GetClearedFields() const override { return &kNoFields; }
    int HasFieldChanged(EFIELD field) const override;
    void FormatPrice(double value, char* buffer, int size) const override;
    int FormatValue(EFIELD field, double value, char* buffer, int size) const override;

private:
    struct Values {
        std::optional<double> last, bid, ask, volume, bidSize, askSize;
        std::optional<int32_t> quoteTime, tradeTime;
        std::string bidExchange, askExchange, tradeExchange;
    };

    void OnInnerUpdate() override {}
    void OnQuoteError(IQuote*, int) override { m_innerFailed = true; }
    bool IsReady() const; // the live quote has come, or will not

    void ApplyQuote(const PlaybackData& record);
    void ApplyTrade(const PlaybackData& record);
    void MarkChanged(std::span<const EFIELD> fields);
    void Notify();

    void OnSecond();
    void Pump(const TickPlaybackFastForward* target);
    bool PlayRecord(const PlaybackData& record, bool fastForward); // false when a listener has taken over
    template <class Event, class... Arguments> void Raise(Event event, const Arguments&... arguments);

    TickPlaybackPlugin& m_plugin;
    std::unique_ptr<TickPlaybackFile> m_file;
    Values m_values;
    std::vector<EFIELD> m_changed{FIELD_NONE};
    std::vector<IQuoteListener*> m_oneShots; // those of the listeners that leave after one update
    bool m_innerFailed = false;

    int m_speed = 100;
    bool m_playing = false;
    bool m_playedAny = false; // since the last reset
    int m_waited = 0;         // passes for the live quote
    int m_run = 0;            // changes when a listener resets, fast-forwards or closes the quote
    OneShotTimer m_passTimer{m_manager, [this] { OnSecond(); }};
    OneShotTimer m_notifyTimer{m_manager, [this] { Notify(); }};
};
