// A block of a stream for the length of a scope. Reads of a block that is missing give the defaults.
#pragma once
#include "ECommon/StreamData.h"

class StreamBlock {
public:
    explicit StreamBlock(StreamData& stream) : m_stream(stream), m_there(stream.OpenBlock() != 0) {}
    ~StreamBlock() { m_stream.CloseBlock(); }
    StreamBlock(const StreamBlock&) = delete;
    StreamBlock& operator=(const StreamBlock&) = delete;
    explicit operator bool() const { return m_there; }

private:
    StreamData& m_stream;
    const bool m_there;
};
