#include "platform/ui/include/CommandTable.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <stdexcept>
#include <unordered_map>

static std::unordered_map<UINT, const char*>& Captions() {
    static auto& captions = *new std::unordered_map<UINT, const char*>;
    return captions;
}

CommandTable::CommandTable(std::span<const CommandRow> rows) {
    std::vector<StringRow> prompts;
    for (const CommandRow& row : rows) {
        const auto [known, isNew] = Captions().try_emplace(row.id, row.caption);
        // Each would do what the other should. Seen at the first start after the mistake, this ends the program.
        if (!isNew) throw std::logic_error(Format("\"%s\" and \"%s\" have one command number, %u", known->second, row.caption, row.id));
        prompts.push_back({row.id, row.prompt});
    }
    const StringTable registered(prompts);
}

const char* CommandCaption(UINT command) {
    const auto caption = Captions().find(command);
    return caption == Captions().end() ? "" : caption->second;
}
