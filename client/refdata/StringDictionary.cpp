#include "client/refdata/StringDictionary.h"

using MultiThreading::AutoLockRead;

uint32_t StringDictionary::GetId(const std::string& text, bool add) {
    {
        const AutoLockRead read(&m_lock);
        const uint32_t known = m_texts.Find(text);
        if (known != TextTable::kNone) return known;
    }
    if (!add) return 0;
    const ESyncWrite write(m_lock, "StringDictionary::GetId");
    return m_texts.Add(text);
}

std::string StringDictionary::GetString(uint32_t id) const {
    const AutoLockRead read(&m_lock);
    const char* text = m_texts.Get(id);
    return text ? text : "";
}

void StringDictionary::Clear() {
    const ESyncWrite write(m_lock, "StringDictionary::Clear");
    m_texts.Clear(true);
}
