// Which real-time service is the twin of a delayed one. Part of the reference tables.
#pragma once
#include <array>
#include <cstdint>
#include <string>

struct FeedState;

class CAuthRtDel {
public:
    enum Result { kNoTitle = 0, kLoaded = 1, kNoTable = -2 };

    int Load(const std::string& path); // also the reader's code when the file can't be opened
    const std::string& GetTitle() const { return m_title; }
    int GetRealTimeCode(int delayedCode) const; // 0 when it is no delayed code

private:
    std::string m_title;
    std::array<uint16_t, 4800> m_realTimeCodes{};
};

// May a record of the service `incoming` be merged into a stored one of the service `stored`? Keeps delayed records away from an
// account that has their real-time twin.
bool AcceptsService(const CAuthRtDel& twins, const FeedState& feed, int incoming, int stored, bool delayed);
