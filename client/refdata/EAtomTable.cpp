#include "client/refdata/EAtomTable.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"

using MultiThreading::AutoLockRead;

EAtomTable::EAtomTable(size_t longest) : m_longest(longest) { m_texts.Add(""); }

uint32_t EAtomTable::FindOrAdd(const char* text, bool add, bool* added) {
    if (added) *added = false;
    if (!text || !*text) return 0;
    {
        const AutoLockRead read(&m_lock);
        const uint32_t known = m_texts.Find(text);
        if (known != TextTable::kNone) return known;
    }
    if (!add) return 0;
    const ESyncWrite write(m_lock, "EAtomTable::FindOrAdd");
    bool isNew = false;
    const uint32_t atom = AddText(text, isNew);
    if (added) *added = isNew;
    return atom;
}

uint32_t EAtomTable::AddText(std::string_view text, bool& added) {
    added = false;
    if (text.size() > m_longest) return 0;
    if (const uint32_t known = m_texts.Find(text); known != TextTable::kNone) return known; // another thread was first
    added = m_changed = true;
    if (m_free.empty()) return m_texts.Add(text);
    const uint32_t atom = m_free.back();
    m_free.pop_back();
    E_LOG("%s is reusing %ld\n", text, atom);
    m_texts.AddAt(atom, text);
    return atom;
}

const char* EAtomTable::GetString(uint32_t atom) const {
    const AutoLockRead read(&m_lock);
    const char* text = m_texts.Get(atom);
    return text ? text : "";
}

uint32_t EAtomTable::GetCount() const {
    const AutoLockRead read(&m_lock);
    return m_texts.Size();
}

void EAtomTable::Empty() {
    const ESyncWrite write(m_lock, "EAtomTable::Empty");
    m_texts.Clear();
    m_texts.Add("");
    m_free.clear();
    m_changed = true;
}

void EAtomTable::SetFile(const std::string& path) {
    const ESyncWrite write(m_lock, "EAtomTable::SetFile");
    if (path != m_file) m_changed = true;
    m_file = path;
}

// The file: 0, a byte 1 (records carry their atom), the number of records, then for each its atom, a length byte and the text.
// An older form begins with the number of records, which carry no atoms.
bool EAtomTable::Save() {
    const ESyncWrite write(m_lock, "EAtomTable::Save");
    if (!m_changed) return true;
    ByteWriter out;
    out.U32(0);
    out.U8(1);
    out.U32(m_texts.Size() - 1);
    for (uint32_t atom = 1; atom < m_texts.Size(); ++atom) {
        const char* text = m_texts.Get(atom);
        const std::string_view record = std::string_view(text ? text : "").substr(0, kLongestSaved);
        out.U32(atom);
        out.U8(uint8_t(record.size()));
        out.Write(record.data(), record.size());
    }
    if (!WriteWholeFile(m_file, {reinterpret_cast<const char*>(out.Data()), out.Size()})) {
        E_LOG("Error opening %s\n", m_file);
        return false;
    }
    m_changed = false;
    return true;
}

bool EAtomTable::Load() {
    E_LOG("Loading eatom table %s\n", m_file);
    const ESyncWrite write(m_lock, "EAtomTable::Load");
    m_changed = true;
    std::string bytes;
    if (!FileExists(m_file)) return true;
    return ReadWholeFile(m_file, bytes) && ReadFile(bytes) == 0;
}

int EAtomTable::ReadFile(const std::string& bytes) {
    ByteReader in(bytes);
    uint32_t count = in.U32();
    const bool numbered = count == 0;
    if (numbered) {
        in.U8();
        count = in.U32();
    }
    int error = in.bad ? 1 : 0;
    uint8_t length = 0;
    if (!error) E_LOG("Loading %d symbols\n", count);
    uint32_t expected = 1;
    for (; !error && count > 0; --count, ++expected) {
        const uint32_t atom = numbered ? in.U32() : 0;
        if (numbered && !in.bad && atom != expected) {
            E_LOG("Out of sequence: %d -- should be %d\n", atom, expected);
            error = 5;
            break;
        }
        length = in.U8();
        if (in.bad) {
            error = 1;
            break;
        }
        const std::span<const uint8_t> record = in.Take(length);
        if (in.bad) {
            error = 3;
            break;
        }
        const std::string_view text(reinterpret_cast<const char*>(record.data()), record.size());
        bool added = false;
        if (!numbered) {
            if (!text.empty()) AddText(text, added);
        } else if (text.empty() || !m_texts.AddAt(atom, text)) {
            if (!text.empty()) E_LOG("EA Warning %d %s already exists\n", atom, text);
            if (atom == m_texts.Size()) {
                m_texts.Skip();
                m_free.push_back(atom);
            }
        }
    }
    if (error)
        E_LOG("EATOM %s load failure (%d,%d), %ld symbols remaining\n", m_file, error, length, count);
    else if (numbered)
        m_changed = false;
    return error;
}
