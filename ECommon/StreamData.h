// The binary container of settings, layouts and workspaces: a tree of blocks whose elements carry their type, so that readers convert,
// skip what they don't know and take defaults for what is missing.
#pragma once
#include "platform/core/include/File.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class StreamData {
public:
    StreamData() = default;
    // Without Commit a written file leaves the old one in place.
    StreamData(const StreamData&) = delete;
    StreamData& operator=(const StreamData&) = delete;

    [[nodiscard]] bool Open(const std::string& path, bool write);
    [[nodiscard]] bool Commit(); // closes all blocks; true when the new file is complete and has taken the old one's place

    // Blocks are numbered from 1 in the order of opening. 0: there is none here; what was opened must be closed all the same.
    int OpenBlock();
    bool CloseBlock(int number = 0);     // the innermost, or all up to that number; skips what was not read
    uint32_t BytesLeft() const;          // of the open block; a loop over a stored count ends when nothing is left
    bool IsCut() const { return m_cut; } // an opened block says that it is longer than the file
    void ForgetCut() { m_cut = false; }  // to read what is whole in such a block

    void PutChar(const char* values, uint32_t count = 1);
    void PutChar(const bool* values, uint32_t count = 1);
    void PutByte(const uint8_t* values, uint32_t count = 1);
    void PutShort(const int16_t* values, uint32_t count = 1);
    void PutWord(const uint16_t* values, uint32_t count = 1);
    void PutInt(const int32_t* values, uint32_t count = 1);
    void PutLong(const int32_t* values, uint32_t count = 1);
    void PutDWord(const uint32_t* values, uint32_t count = 1);
    void PutFloat(const float* values, uint32_t count = 1);
    void PutDouble(const double* values, uint32_t count = 1);
    void PutString(const std::string& text); // at most 32,766 characters

    // What the stored element does not supply gets the default.
    void GetChar(char* values, uint32_t count = 1, char fallback = 0);
    void GetChar(bool* values, uint32_t count = 1, bool fallback = false);
    void GetByte(uint8_t* values, uint32_t count = 1, uint8_t fallback = 0);
    void GetShort(int16_t* values, uint32_t count = 1, int16_t fallback = 0);
    void GetWord(uint16_t* values, uint32_t count = 1, uint16_t fallback = 0);
    void GetInt(int32_t* values, uint32_t count = 1, int32_t fallback = 0);
    void GetLong(int32_t* values, uint32_t count = 1, int32_t fallback = 0);
    void GetDWord(uint32_t* values, uint32_t count = 1, uint32_t fallback = 0);
    void GetFloat(float* values, uint32_t count = 1, float fallback = 0);
    void GetDouble(double* values, uint32_t count = 1, double fallback = 0);
    void GetString(std::string& text);

    // Single values, for rows that name them directly.
    void PutLong(int32_t value) { PutLong(&value); }
    void PutShort(int16_t value) { PutShort(&value); }
    void PutByte(uint8_t value) { PutByte(&value); }
    void PutDWord(uint32_t value) { PutDWord(&value); }
    void PutDouble(double value) { PutDouble(&value); }
    int32_t GetLong(int32_t fallback = 0) {
        int32_t v;
        GetLong(&v, 1, fallback);
        return v;
    }
    int16_t GetShort(int16_t fallback = 0) {
        int16_t v;
        GetShort(&v, 1, fallback);
        return v;
    }
    uint8_t GetByte(uint8_t fallback = 0) {
        uint8_t v;
        GetByte(&v, 1, fallback);
        return v;
    }
    uint32_t GetDWord(uint32_t fallback = 0) {
        uint32_t v;
        GetDWord(&v, 1, fallback);
        return v;
    }
    double GetDouble(double fallback = 0) {
        double v;
        GetDouble(&v, 1, fallback);
        return v;
    }
    std::string GetString() {
        std::string text;
        GetString(text);
        return text;
    }

private:
    struct Block {
        int number = 0;
        bool typed = true;
        size_t start = 0; // writing: where the content begins
        size_t end = 0;   // reading: where it ends
    };
    struct Header {
        uint8_t bits = 0;
        uint32_t count = 0;
    };
    template <class T> void Put(const T* values, uint32_t count);
    template <class T> void Get(T* values, uint32_t count, T fallback);
    Header ReadHeader(size_t end);
    const uint8_t* Take(size_t size); // null when the open block has less

    std::vector<uint8_t> m_bytes; // the whole file; these files are small
    size_t m_position = 0;        // reading
    std::vector<Block> m_blocks;  // the open ones, innermost last
    int m_blockCount = 0;
    std::unique_ptr<CSafeFile> m_file; // writing
    bool m_reading = true, m_cut = false;
};

// Replaces the file by what `write` puts into it, and makes its folder when that is missing.
// A failure is told to the user, in a sentence that begins with `what`, and answered with false.
bool SaveStream(const std::string& path, const std::string& what, const std::function<void(StreamData&)>& write);
