// A quote plug-in that plays recorded trades and quotes from text files. The host owns it, takes it out of the manager before it deletes
// it, and deletes it before the manager. docs/plugins.md tells the form of the files.
#pragma once
#include "quillmod/include/IQuote.h"

#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

class ManagerServices;
class Quillmod;
class TickPlaybackQuote;
template <class T> class ListenerList;
template <class T> class OwnedSets;

// One line of a file. Setting a price, a bid and ask, a comment or "not available" decides its kind; the other values stay.
class PlaybackData {
public:
    void SetPrice(double price);
    void SetBidAsk(double bid, double ask, int bidSize, int askSize, std::string_view bidExchange, std::string_view askExchange);
    void SetComment(std::string_view text);
    void SetNA() { SetKind(Kind::NotAvailable); }
    void SetTime(int64_t time) { m_time = time; }
    void SetVolume(int volume) { m_volume = volume; }
    void SetTradeExchg(std::string_view exchange) { m_tradeExchange = exchange; }
    void SetSync(int sync) { m_sync = sync; }

    double GetPrice() const { return m_price; }
    double GetBid() const { return m_bid; }
    double GetAsk() const { return m_ask; }
    int GetBidSize() const { return m_bidSize; }
    int GetAskSize() const { return m_askSize; }
    int GetVolume() const { return m_volume; }
    int64_t GetTime() const { return m_time; } // seconds since 1970 UTC
    const char* GetComment() const { return m_comment.c_str(); }
    const char* GetBidExchg() const { return m_bidExchange.c_str(); }
    const char* GetAskExchg() const { return m_askExchange.c_str(); }
    const char* GetTradeExchg() const { return m_tradeExchange.c_str(); }
    int IsQuote() const { return m_kind == Kind::Quote; }
    int IsTrade() const { return m_kind == Kind::Trade; }
    int IsComment() const { return m_kind == Kind::Comment; }
    int IsSync() const { return m_sync; } // it comes from a fast-forward or a sync-up, not in its time

private:
    enum class Kind { Quote, Trade, Comment, NotAvailable };
    void SetKind(Kind kind);

    double m_price = 0, m_bid = 0, m_ask = 0;
    int m_bidSize = 0, m_askSize = 0, m_volume = 0, m_sync = 0;
    int64_t m_time = 0;
    Kind m_kind = Kind::NotAvailable;
    std::string m_comment, m_bidExchange, m_askExchange, m_tradeExchange;
};

enum PLAYBACKCMD {
    PLAYBACKCMD_CAUGHT_UP = 1, // a fast-forward or a sync-up has ended
    PLAYBACKCMD_START_OVER = 2 // the records that follow begin with the file's first one
};

class ITickPlaybackEvents {
public:
    virtual void OnPlaybackStarted(const char* symbol) = 0;
    virtual void OnPlaybackProgressChanged(const char* symbol, long position, long time) = 0; // bytes; the time is 0 after a pass
    virtual void OnPlaybackFinished(const char* symbol) = 0;                                  // every second while it plays at the end
    virtual void OnPlaybackPump(const char* symbol, const PlaybackData& record, bool fastForward) = 0;
    virtual void OnPlaybackCommand(const char* symbol, PLAYBACKCMD command) = 0;

protected:
    ~ITickPlaybackEvents() = default;
};

// How far to go at once: "30" minutes on, to the local time "14:30", or to the date "3/15/2016".
class TickPlaybackFastForward {
public:
    explicit TickPlaybackFastForward(const char* text);
    bool IsValid() const;
    bool TimeElapsed(int64_t start, int64_t now) const;

private:
    enum class Mode { Minutes, TimeOfDay, Date };
    Mode m_mode = Mode::Minutes;
    int64_t m_value = 0; // minutes, the minute of the day, or local midnight; 0 for no date
};

class TickPlaybackPlugin : public IQuotePlugin {
public:
    explicit TickPlaybackPlugin(Quillmod* manager);
    ~TickPlaybackPlugin() override; // ends the quotes that are still subscribed

    bool addSymbol(const char* symbol, const char* path); // a quote that is playing takes the new file at its next reset
    int CanHandleSymbol(const char* symbol) override;

    // The rest needs a subscriber of the symbol's quote, and does nothing without one.
    const char* getInnerSymbol(const char* symbol); // both texts: valid until a reset
    const char* getInnerInfo(const char* symbol);
    long getTickFileLength(const char* symbol);

    void Play(const char* symbol); // waits for the live quote that the file names; OnQuoteError tells when none comes
    void Pause(const char* symbol);
    void Reset(const char* symbol);
    bool IsPlaying(const char* symbol);
    bool IsReset(const char* symbol);
    void SetSpeed(const char* symbol, int speed); // 4 is real time; 100 at first
    int GetSpeed(const char* symbol);
    void GoFaster(const char* symbol);
    void GoSlower(const char* symbol);
    void FastForward(const char* symbol, const TickPlaybackFastForward& target); // pauses
    void SyncUp(const char* symbol, ITickPlaybackEvents& listener);              // all lines so far, to this listener alone

    void AddListener(ITickPlaybackEvents* listener); // twice: it hears everything twice
    void RemoveListener(ITickPlaybackEvents* listener);

private:
    friend class TickPlaybackQuote;

    IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    int UnsubscribeQuote(const char* symbol, IQuoteListener* listener) override;
    int UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) override;
    IQuote* internalSubscribeQuote(const char* symbol, IQuoteListener* listener, bool oneShot);
    TickPlaybackQuote* FindQuote(const char* symbol) const;
    std::string getFileForSymbol(const std::string& symbol) const;

    ManagerServices* const m_manager; // null for a manager of another make, which gets no quotes
    std::map<std::string, std::string, std::less<>> m_files;
    std::list<ITickPlaybackEvents*> m_registrations;
    const std::unique_ptr<ListenerList<ITickPlaybackEvents*>> m_listeners; // points to these, since one may be there twice
    const std::unique_ptr<OwnedSets<TickPlaybackQuote>> m_quotes;
};
