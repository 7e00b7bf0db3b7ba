// A compound file, the container of named streams in which documents are stored, over its bytes in memory.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CCompoundFile {
public:
    using Bytes = std::vector<uint8_t>;

    static bool HasSignature(std::span<const uint8_t> file);
    static std::optional<Bytes> ReadStream(std::span<const uint8_t> file, const std::string& name); // none: missing or damaged

    void SetStream(const std::string& name, Bytes content) { m_streams[name] = std::move(content); }
    std::optional<Bytes> ToBytes() const;

private:
    std::map<std::string, Bytes> m_streams;
};
