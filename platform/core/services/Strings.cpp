#include "platform/core/include/Services.h"

#include <mutex>
#include <shared_mutex>
#include <unordered_map>

// Filled while programs and libraries are loaded, read from any thread ever after.
struct Texts {
    std::shared_mutex lock;
    std::unordered_map<UINT, const char*> byId;
    static Texts& Instance() {
        static auto& instance = *new Texts;
        return instance;
    }
};

StringTable::StringTable(std::span<const StringRow> rows) {
    Texts& texts = Texts::Instance();
    std::lock_guard lock(texts.lock);
    for (const StringRow& row : rows) texts.byId[row.id] = row.text; // the program comes after its libraries and wins
}

bool LoadString(UINT id, std::string& text) {
    Texts& texts = Texts::Instance();
    std::shared_lock lock(texts.lock);
    const auto found = texts.byId.find(id);
    if (found == texts.byId.end()) return false;
    text = found->second;
    return true;
}

std::string LoadString(UINT id) {
    std::string text;
    LoadString(id, text);
    return text;
}
