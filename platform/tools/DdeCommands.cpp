#include "platform/tools/Command.h"

#include "platform/core/include/Dde.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

#include <cstdio>

namespace {

// Every command's arguments begin with the service and the topic.
std::span<const std::string> Items(const Arguments& args) { return std::span(args).subspan(2); }

// One that hangs still takes the connection. Who takes it for ended would start another.
bool IsSilent() { return DdeGetLastError() == kDdeServerDied; }
int NoAnswer(const std::string& service) { return Fail(Format("\"%s\" doesn't answer", service)); }

int NoService(const std::string& service) { return IsSilent() ? NoAnswer(service) : Fail(Format("no program serves \"%s\"", service)); }

int NoConversation(const Arguments& args) {
    if (IsSilent()) return NoAnswer(args[0]);
    if (DdeConnectList(args[0]).empty()) return NoService(args[0]);
    return Fail(Format("no topic \"%s\"; \"suite dde topics %s\" lists them", args[1], args[0]));
}

// A text value ends in a zero and may hold several records, each a line.
void PrintValue(const std::string& prefix, std::string value) {
    std::erase_if(value, [](char c) { return c == '\r' || c == '\0'; });
    if (value.empty()) Print(prefix);
    for (const std::string& line : Split(value, '\n', false)) Print(prefix + line);
    std::fflush(stdout);
}

int Request(const Arguments& args) {
    const HCONV conversation = DdeConnect(args[0], args[1]);
    if (!conversation) return NoConversation(args);
    const auto value = DdeRequest(conversation, args[2]);
    if (!value) return Fail(Format("no answer for \"%s\"", args[2]));
    PrintValue("", *value);
    return 0;
}

int Advise(const Arguments& args) {
    bool gone = false;
    const HCONV conversation = DdeConnect(args[0], args[1], [&] { gone = true; });
    if (!conversation) return NoConversation(args);
    for (const std::string& item : Items(args))
        if (!DdeAdvise(conversation, item, CF_TEXT, [item](const std::string& value) { PrintValue(item + '\t', value); }))
            return Fail(Format("no link to \"%s\": this topic doesn't have it, or the service takes no more links", item));
    PumpFor(INFINITE, [&] { return gone; });
    return gone ? Fail(Format("%s has ended", args[0])) : 0;
}

int Execute(const Arguments& args) {
    const HCONV conversation = DdeConnect(args[0], args[1]);
    if (!conversation) return NoConversation(args);
    for (const std::string& command : Items(args))
        if (const uint32_t result = DdeExecute(conversation, command); result != kDdeDone)
            return Fail(Format(result == kDdeBusy ? "busy: %s" : "not carried out: %s", command));
    return 0;
}

int Topics(const Arguments& args) {
    const std::vector<std::string> topics = DdeConnectList(args[0]);
    for (const std::string& topic : topics) Print(topic);
    return topics.empty() ? NoService(args[0]) : 0;
}

const Command kRows[] = {
    {"dde request", "<service> <topic> <item>", "one value, as in \"daskel Last XYZ\"", Request},
    {"dde advise", "<service> <topic> <item> [item...]", "a line for each change, until it is ended", Advise},
    {"dde execute", "<service> <topic> <command> [command...]", "sends the commands in one conversation", Execute},
    {"dde topics", "<service>", "the topics of a service", Topics},
};
const CommandRows s_rows(kRows);

} // namespace
