#include "formats/records/Fields.h"

#include "platform/core/include/Bytes.h"

int32_t TypedField::Int() const {
    if (data.size() >= 4 && (type == kFieldInt || type == kFieldLong || type == kFieldPrice || type == kFieldTime))
        return int32_t(Get32le(data.data()));
    if (data.size() >= 2 && type == kFieldShort) return int16_t(Get16le(data.data()));
    if (!data.empty() && type == kFieldByte) return data[0];
    return 0;
}

double TypedField::Double() const { return type == kFieldDouble && data.size() >= 8 ? GetDoubleLe(data.data()) : Int(); }

std::string_view TypedField::Text() const {
    const std::string_view all(reinterpret_cast<const char*>(data.data()), data.size());
    return all.substr(0, all.find('\0'));
}

std::vector<std::string_view> TypedField::Texts() const {
    std::vector<std::string_view> texts;
    if (type != kFieldTexts) return texts;
    // The list's own length and count have 16 bits; a long list is told by the field alone.
    for (size_t at = 4; at + 5 <= data.size();) {
        const size_t length = Get16le(&data[at]);
        if (length < 5 || length > data.size() - at || data[at + length - 1]) break;
        texts.emplace_back(reinterpret_cast<const char*>(&data[at + 4]), length - 5);
        at += length;
    }
    return texts;
}

bool FieldCursor::Next(TypedField& out) {
    if (m_area.size() - m_position < kFieldHeadSize) return false;
    const uint8_t* head = &m_area[m_position];
    const size_t length = Get32le(head + 4);
    out.id = Get16le(head);
    out.type = Get16le(head + 2);
    if (!out.id || !out.type || length < kFieldHeadSize || length > m_area.size() - m_position) return false;
    out.data = m_area.subspan(m_position + kFieldHeadSize, length - kFieldHeadSize);
    m_position += length;
    return true;
}
