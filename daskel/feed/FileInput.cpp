#include "daskel/feed/FileInput.h"

#include "daskel/base/CmdLine.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"

std::string FileInput::ConfiguredPath() {
    const std::string path = Options().inputFile.empty() ? "feed.dat" : Options().inputFile;
    return PathFolder(path).empty() ? Options().DataFolder() + path : path;
}

bool FileInput::Open() { return m_file.Open(m_path, CFile::modeRead); }

std::span<const uint8_t> FileInput::TakeRecordBlock() {
    if (m_waiting.empty()) m_waiting = ReadBlock();
    if (!m_firstRecordTime) {
        m_firstRecordTime = m_parser.RecordTime();
        m_beganMs = NowMs();
    }
    if ((m_parser.RecordTime() - m_firstRecordTime) * 1000 > NowMs() - m_beganMs) return {};
    return std::exchange(m_waiting, {});
}

std::span<const uint8_t> FileInput::ReadBlock() {
    while (!m_ended) {
        if (const auto block = m_parser.TakeRecordBlock(); !block.empty()) return block;
        uint8_t bytes[8192];
        const int count = m_file.Read(bytes, sizeof bytes);
        m_ended = count <= 0;
        if (m_ended)
            WriteLog("FILE: The end of " + m_path + " has been reached");
        else
            m_parser.AddData({bytes, size_t(count)});
    }
    return {};
}
