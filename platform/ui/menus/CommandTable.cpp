#include "platform/ui/include/CommandTable.h"

#include "platform/core/include/Services.h"

#include <unordered_map>

static std::unordered_map<UINT, const char*>& Captions() {
    static auto& captions = *new std::unordered_map<UINT, const char*>;
    return captions;
}

CommandTable::CommandTable(std::span<const CommandRow> rows) {
    std::vector<StringRow> prompts;
    for (const CommandRow& row : rows) {
        Captions()[row.id] = row.caption;
        prompts.push_back({row.id, row.prompt});
    }
    const StringTable registered(prompts);
}

const char* CommandCaption(UINT command) {
    const auto caption = Captions().find(command);
    return caption == Captions().end() ? "" : caption->second;
}
