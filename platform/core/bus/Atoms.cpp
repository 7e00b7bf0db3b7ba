// Texts that programs name by a 16-bit number, in memory that all of them share. It is empty again when all have ended.
#include "platform/core/include/Bus.h"
#include "platform/core/include/Threads.h"

#include <cstring>
#include <string_view>

namespace {

constexpr WORD kFirst = 0xC000;
constexpr size_t kCount = 256;

struct Atom {
    uint16_t uses, length;
    char text[1020];
    std::string_view Text() const { return {text, length < sizeof text ? length : sizeof text}; }
};

// Held to the end of the process, which keeps the table alive.
class AtomTable {
public:
    AtomTable() : m_gate("atoms"), m_memory("atoms", kCount * sizeof(Atom)) {}
    bool Lock() { return m_memory.Data() && m_gate.Lock(); }
    void Unlock() { m_gate.Unlock(); }
    Atom* At(WORD number) {
        return number >= kFirst && number < kFirst + kCount ? static_cast<Atom*>(m_memory.Data()) + (number - kFirst) : nullptr;
    }
    Atom* begin() { return At(kFirst); }
    Atom* end() { return begin() + kCount; }

private:
    CMutex m_gate;
    CSharedMemory m_memory;
};
AtomTable& Table() {
    static AtomTable& table = *new AtomTable;
    return table;
}

} // namespace

WORD GlobalAddAtom(const std::string& text) {
    AtomTable& table = Table();
    if (text.empty() || text.size() > sizeof Atom::text || !table.Lock()) return 0;
    Atom* place = nullptr;
    for (Atom& atom : table) {
        if (atom.uses && atom.Text() == text) {
            place = &atom;
            break;
        }
        if (!atom.uses && !place) place = &atom;
    }
    if (place && place->uses < UINT16_MAX) {
        if (!place->uses++) {
            place->length = uint16_t(text.size());
            std::memcpy(place->text, text.data(), text.size());
        }
    } else {
        place = nullptr;
    }
    table.Unlock();
    return place ? WORD(kFirst + (place - table.begin())) : 0;
}

std::string GlobalGetAtomName(WORD number) {
    AtomTable& table = Table();
    if (!table.Lock()) return "";
    const Atom* atom = table.At(number);
    const std::string text(atom && atom->uses ? atom->Text() : "");
    table.Unlock();
    return text;
}

bool GlobalDeleteAtom(WORD number) {
    AtomTable& table = Table();
    if (!table.Lock()) return false;
    Atom* atom = table.At(number);
    const bool found = atom && atom->uses;
    if (found) --atom->uses;
    table.Unlock();
    return found;
}
