// A recorded stream as the input, played at the pace of its records' times. Owned by the main window.
#pragma once
#include "daskel/feed/FeedParser.h"
#include "platform/core/include/File.h"

class FileInput {
public:
    explicit FileInput(CRecDiag& totals) : m_path(ConfiguredPath()), m_parser(totals) {}
    static std::string ConfiguredPath();

    bool Open();
    const std::string& Path() const { return m_path; }
    bool HasEnded() const { return m_ended; }
    bool WasNoRecording() const { return m_ended && !m_parser.RecordTime(); } // chance bytes pass for short records, but these have no time

    std::span<const uint8_t> TakeRecordBlock(); // good until the next call; empty while none is due
    const FeedParser& Parser() const { return m_parser; }

private:
    std::span<const uint8_t> ReadBlock();

    std::string m_path;
    CFile m_file;
    FeedParser m_parser;
    std::span<const uint8_t> m_waiting; // read, but not yet due
    int64_t m_firstRecordTime = 0, m_beganMs = 0;
    bool m_ended = false;
};
