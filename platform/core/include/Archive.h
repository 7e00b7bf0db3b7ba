// Numbers and counted texts in a file, for documents. Whatever fails is thrown, so that a reader is one plain run of reads.
#pragma once
#include "platform/core/include/File.h"

struct CFileException {
    int error;            // a FileError
    bool opening = false; // it failed before the first byte
};

struct CArchiveException {
    enum class Cause { EndOfFile, BadIndex, BadSchema }; // cut short; a foreign file; one of a newer program
    Cause cause;
};

class CArchive {
public:
    explicit CArchive(CFile& file) : m_file(file) {}

    int32_t ReadNumber();
    std::string ReadText(); // also the marked UTF-16 form; a length is held against what is left before anything is allocated
    int64_t Left();

    void WriteNumber(int32_t value);
    void WriteText(std::string_view text);

private:
    std::string ReadBytes(uint64_t size);
    uint32_t ReadLength(bool& wide);
    void WriteBytes(const void* data, size_t size);

    CFile& m_file;
};
