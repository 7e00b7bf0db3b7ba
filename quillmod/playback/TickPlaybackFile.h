// Reads the lines of one tick playback file, and keeps the clock by which they are played.
#pragma once
#include "platform/core/include/File.h"
#include "quillmod/include/TickPlayback.h"

#include <optional>

class TickPlaybackFile {
public:
    explicit TickPlaybackFile(const std::string& path);

    bool IsOpen() const { return m_file.IsOpen(); }
    const std::string& GetPath() const { return m_path; }
    const std::string& GetSymbol() const { return m_symbol; } // both from the header
    const std::string& GetInfo() const { return m_info; }
    long GetLength() { return IsOpen() ? long(m_file.GetLength()) : 0; }
    long GetPosition() const { return IsOpen() ? m_position : -1; }
    int GetReadCount() const { return m_readCount; }

    bool ReadNext(PlaybackData& record); // false at the end; a line with an impossible date or time, or without a price, is "not available"
    void PutBack();                      // the line that was read last

    bool IsDue(int64_t time);
    void AdvanceClock(int speed); // by one pass
    bool QuoteChanged(const PlaybackData& quote);

private:
    void ReadHeader();
    void ReadRecord(std::string_view line, bool isTrade, PlaybackData& record);
    std::optional<int64_t> TimeOf(std::string_view date, std::string_view time);

    CFile m_file;
    const std::string m_path;
    std::string m_symbol, m_info;
    std::string m_line;
    long m_position = 0, m_lineStart = 0;
    int m_readCount = 0;

    struct Hour {
        int year = 0, month = 0, day = 0, hour = 0;
        bool operator==(const Hour&) const = default;
    } m_hour;                 // of the latest record: the calendar is slow to ask
    int64_t m_hourStart = -1; // -1: there is no such hour

    std::optional<int64_t> m_clock; // both: milliseconds since local midnight
    int64_t m_lastDue = 0;
    struct Sides {
        double bid = 0, ask = 0;
        int bidSize = 0, askSize = 0;
        bool operator==(const Sides&) const = default;
    } m_lastQuote;
};
