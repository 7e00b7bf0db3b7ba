// `suite object`: a client for the objects of other programs, driven by one verb a line.
#include "platform/tools/Command.h"

#include "platform/core/include/Dispatch.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"

#include <cstdio>
#include <deque>
#include <iomanip>
#include <iostream>
#include <map>
#include <sstream>

namespace {

constexpr DWORD kEventWaitMs = 30000;

void Say(const std::string& line) {
    Print(line);
    std::fflush(stdout);
}

std::string Shown(const CVariant& value) {
    if (const bool* flag = value.As<bool>()) return *flag ? "True" : "False";
    std::string list;
    if (const auto* numbers = value.As<CVariant::Numbers>())
        for (const int32_t number : *numbers) list += Format("%s%d", list.empty() ? "" : " ", number);
    return value.ToText().value_or(list);
}

// Takes the first word off the line.
std::string TakeWord(std::string& line) {
    const std::string word = line.substr(0, line.find_first_of(" \t"));
    line = TrimLeft(std::string_view(line).substr(word.size()));
    return word;
}

// All travel as texts; the object converts them. Double quotes keep blanks and make an empty one.
std::vector<CVariant> ArgumentsIn(const std::string& line) {
    std::vector<CVariant> arguments;
    std::istringstream in(line);
    for (std::string word; in >> std::quoted(word);) arguments.push_back(word);
    return arguments;
}

// Takes the events of whatever interface the object's type library names as its source, and prints them.
class EventPrinter final : public CDispatch {
public:
    explicit EventPrinter(const CVariant::Texts& library) {
        std::string source;
        bool inSource = false;
        for (const std::string& line : library) {
            const auto words = Split(line.substr(0, line.find('(')), ' ', false);
            if (words.size() == 2 && words[0] == "source") source = words[1];
            if (!line.starts_with(' ')) inSource = words.size() == 3 && words[0] == "interface" && words[1] == source;
            if (!inSource || words.size() != 3) continue;
            if (line.starts_with(' '))
                m_names[ParseInt(words[0])] = words[2];
            else
                m_interfaceId = words[2];
        }
    }

    std::optional<int32_t> IdOfName(const std::string&) override { return {}; }
    bool Supports(const std::string& interfaceId) override { return interfaceId == m_interfaceId; }
    DispatchResult Invoke(int32_t id, Access, std::span<const CVariant> arguments) override {
        std::string event = m_names[id];
        for (const CVariant& argument : arguments) event += ' ' + Shown(argument);
        Say("event " + event);
        m_unawaited.push_back(event);
        PostFunction([] {}); // a wait for it looks again
        return {answer};
    }
    void OnReleased() override {
        m_released = true;
        PostFunction([] {}); // no wait goes on for an event that can't come
    }
    bool IsReleased() const { return m_released; }

    // Uses up the first event that begins so, also one that has come before.
    bool TakeEvent(const std::string& start) {
        const auto found = std::ranges::find_if(m_unawaited, [&](const std::string& event) { return event.starts_with(start); });
        if (found == m_unawaited.end()) return false;
        m_unawaited.erase(found);
        return true;
    }

    bool answer = false;

private:
    std::string m_interfaceId;
    std::map<int32_t, std::string> m_names;
    std::deque<std::string> m_unawaited;
    bool m_released = false;
};

class Session {
public:
    DispatchResult Run(std::string line);
    static DispatchResult Help();

private:
    struct Verb {
        const char *name, *help;
        std::function<DispatchResult(Session&, std::string rest)> run;
    };
    static const std::vector<Verb>& Verbs();
    static auto Member(CDispatch::Access access);
    static auto Plain(ObjectVerb verb);
    static auto WithPath(ObjectVerb verb);

    DispatchResult Create(const std::string& id);
    DispatchResult Advise(const std::string& answer);
    DispatchResult Wait(const std::string& event);

    CVariant::Object m_object;
    std::shared_ptr<EventPrinter> m_events;
};

auto Session::Member(CDispatch::Access access) {
    return [access](Session& session, std::string rest) {
        const std::string name = TakeWord(rest);
        const auto id = IsNumber(name) ? ParseInt(name) : session.m_object->IdOfName(name);
        if (!id) { // unless its program has ended
            const DispatchResult library = session.m_object->Do(ObjectVerb::Describe);
            return library ? DispatchResult::Failure(Format("unknown name \"%s\"", name)) : library;
        }
        return session.m_object->Invoke(*id, access, access == CDispatch::Access::Put ? std::vector<CVariant>{rest} : ArgumentsIn(rest));
    };
}

auto Session::Plain(ObjectVerb verb) {
    return [verb](Session& session, const std::string& rest) { return session.m_object->Do(verb, ArgumentsIn(rest)); };
}

auto Session::WithPath(ObjectVerb verb) {
    return [verb](Session& session, const std::string& path) { return session.m_object->Do(verb, {AbsolutePath(path)}); };
}

const std::vector<Session::Verb>& Session::Verbs() {
    using Access = CDispatch::Access;
    static const std::vector<Verb> verbs = {
        {"create", "<programmatic id or class id>: takes the place of the object before", &Session::Create},
        {"get", "<name or id>", Member(Access::Get)},
        {"set", "<name or id> <the rest of the line>", Member(Access::Put)},
        {"call", "<name or id> [arguments, in double quotes when empty or with blanks]", Member(Access::Call)},
        {"describe", "lists the type library", Plain(ObjectVerb::Describe)},
        {"load", "<file>", WithPath(ObjectVerb::Load)},
        {"save", "<file>", WithPath(ObjectVerb::Save)},
        {"embed", "makes it an embedded object; only such a one raises events", Plain(ObjectVerb::Embed)},
        {"advise", "[True]: prints its events; with True they are answered as handled", &Session::Advise},
        {"wait", "<the beginning of an event's line>: waits for one such event, 30 seconds at most", &Session::Wait},
        {"show", "opens its window", Plain(ObjectVerb::Show)},
        {"size", "<width> <height> in pixels", Plain(ObjectVerb::SetSize)},
        {"extent", "its size in hundredths of a millimetre", Plain(ObjectVerb::GetExtent)},
        {"command", "<number of its command group>", Plain(ObjectVerb::Command)},
        {"release", "lets go of it", [](Session& session, const std::string&) { return session = {}, DispatchResult(); }},
    };
    return verbs;
}

DispatchResult Session::Help() {
    CVariant::Texts lines;
    for (const Verb& verb : Verbs()) lines.push_back(Format("%-9s %s", verb.name, verb.help));
    return {lines};
}

DispatchResult Session::Run(std::string line) {
    const std::string name = TakeWord(line);
    if (name == "help") return Help();
    const auto verb = std::ranges::find_if(Verbs(), [&](const Verb& each) { return name == each.name; });
    if (verb == Verbs().end()) return DispatchResult::Failure(Format("no verb \"%s\"; \"help\" lists them", name));
    if (!m_object && name != "create") return DispatchResult::Failure("there is no object");
    return verb->run(*this, line);
}

DispatchResult Session::Create(const std::string& id) {
    const DispatchResult made = CreateObject(id);
    const auto* object = made.value.As<CVariant::Object>();
    if (!object) return made;
    m_object = *object;
    m_events.reset();
    return {};
}

DispatchResult Session::Advise(const std::string& answer) {
    const DispatchResult library = m_object->Do(ObjectVerb::Describe);
    const auto* lines = library.value.As<CVariant::Texts>();
    if (!lines) return library;
    m_events = std::make_shared<EventPrinter>(*lines);
    m_events->answer = CVariant(answer).ToBool().value_or(false);
    return m_object->Call("Advise", {CVariant::Object(m_events)});
}

DispatchResult Session::Wait(const std::string& event) {
    if (!m_events) return DispatchResult::Failure("no events come before \"advise\"");
    bool came = false;
    PumpFor(kEventWaitMs, [&] { return (came = came || m_events->TakeEvent(event)) || m_events->IsReleased(); });
    if (came) return {};
    const DispatchResult library = m_object->Do(ObjectVerb::Describe);
    return library ? DispatchResult::Failure("no such event has come") : library; // its program has ended
}

// Events are served while the next line is waited for.
std::optional<std::string> NextLine() {
    std::optional<std::string> line;
    bool done = false;
    CThread reader;
    reader.Start([&] {
        if (std::string text; std::getline(std::cin, text)) line = Trim(FromUtf8(text));
        PostFunction([&done] { done = true; });
        return 0;
    });
    PumpFor(INFINITE, [&] { return done; });
    reader.Join();
    return line;
}

int Object(const Arguments&) {
    Session session;
    bool failed = false;
    while (const auto line = NextLine()) {
        if (line->empty() || line->starts_with('#')) continue;
        const DispatchResult result = session.Run(*line);
        if (const auto* lines = result.value.As<CVariant::Texts>())
            for (const std::string& each : *lines) Say(each);
        Say(result ? TrimRight("ok " + Shown(result.value)) : "error " + result.error);
        failed |= !result;
    }
    return failed ? 1 : 0;
}

const Command kRows[] = {
    {"object", "", "drives another program's objects by verbs from standard input; the verb \"help\" lists them", Object}};
const CommandRows s_rows(kRows);

} // namespace
