#include "externals/statlib/session/XoredStatisticPacket.h"

#include "externals/statlib/Scrambling.h"
#include "externals/statlib/session/PacketStore.h"
#include "platform/core/include/Text.h"

#include <statisticpacket.pb.h>

namespace statlib {

static std::string PacketText(const std::string& text) { return ToUtf8(text.c_str()); } // up to its first zero

static bool WriteWholeBuffer(CFile& file, std::string_view bytes) {
    return file.Seek(0, CFile::begin) == 0 && file.Write(bytes) && file.SetLength(int64_t(bytes.size()));
}

XoredStatisticPacket::XoredStatisticPacket() : m_message(std::make_unique<crashdatabase::StatisticPacket>()) {}
XoredStatisticPacket::~XoredStatisticPacket() = default;

void XoredStatisticPacket::BuildPacket(const CounterMap& counters, const PropertyMap& properties) {
    m_message->Clear();
    for (const auto& [name, value] : counters) {
        auto& counter = *m_message->add_counters();
        counter.set_name(PacketText(name));
        counter.set_value(value);
    }
    for (const auto& [name, value] : properties) {
        auto& property = *m_message->add_properties();
        property.set_name(PacketText(name));
        property.set_value(PacketText(value));
    }
}

bool XoredStatisticPacket::SetSessionStatus(int64_t status) {
    for (auto& counter : *m_message->mutable_counters()) {
        if (counter.name() != kSessionStatusCounter) continue;
        counter.set_value(status);
        return true;
    }
    return false;
}

CounterMap XoredStatisticPacket::Counters() const {
    CounterMap counters;
    for (const auto& counter : m_message->counters()) counters[FromUtf8(counter.name())] = counter.value();
    return counters;
}

PropertyMap XoredStatisticPacket::Properties() const {
    PropertyMap properties;
    for (const auto& property : m_message->properties()) properties[FromUtf8(property.name())] = FromUtf8(property.value());
    return properties;
}

bool XoredStatisticPacket::WriteToFile(CFile& file) {
    std::string plain;
    if (!m_message->SerializeToString(&plain)) return false;
    if (plain == m_lastWritten) return true;
    std::string scrambled = plain;
    ScrambleBuffer(scrambled);
    m_lastWritten.reset(); // a write that fails may have spoilt the file
    if (!WriteWholeBuffer(file, scrambled)) return false;
    m_lastWritten = std::move(plain);
    return true;
}

bool XoredStatisticPacket::LoadFromFile(CFile& file) {
    std::optional<std::string> bytes = ReadAll(file);
    if (!bytes) return false;
    ScrambleBuffer(*bytes);
    return WriteWholeBuffer(file, *bytes) && m_message->ParseFromString(*bytes);
}

} // namespace statlib
