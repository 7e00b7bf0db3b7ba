#include "platform/core/objects/ObjectPeer.h"

#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <utility>

namespace {

constexpr char kRequestName[] = "objects";

// Never destroyed: at the program's end the toolkit is gone before static objects are.
std::map<uint32_t, std::shared_ptr<ObjectPeer>>& Peers() {
    static auto& peers = *new std::map<uint32_t, std::shared_ptr<ObjectPeer>>;
    return peers;
}

std::string_view AsText(const ByteWriter& bytes) { return {reinterpret_cast<const char*>(bytes.Data()), bytes.Size()}; }

void WriteItem(ByteWriter& out, int32_t number) { out.I32(number); }
void WriteItem(ByteWriter& out, const std::string& text) {
    out.U32(uint32_t(text.size()));
    out.Write(text.data(), text.size());
}
template <class T> void WriteItem(ByteWriter& out, const std::vector<T>& items) {
    out.U32(uint32_t(items.size()));
    for (const T& item : items) WriteItem(out, item);
}

template <class T> T ReadItem(ByteReader& in) {
    if constexpr (std::is_same_v<T, int32_t>) {
        return in.I32();
    } else if constexpr (std::is_same_v<T, std::string>) {
        const auto bytes = in.Take(in.U32());
        return std::string(bytes.begin(), bytes.end());
    } else {
        T items;
        for (uint32_t left = in.U32(); left > 0 && !in.bad; --left) items.push_back(ReadItem<typename T::value_type>(in));
        return items;
    }
}

// Stands for an object of another program.
class RemoteObject final : public CDispatch {
public:
    RemoteObject(std::shared_ptr<ObjectPeer> peer, uint32_t number, DWORD patience)
        : m_peer(std::move(peer)), m_number(number), m_patience(patience) {}
    ~RemoteObject() override { m_peer->Release(m_number); }

    std::optional<int32_t> IdOfName(const std::string& name) override {
        const DispatchResult result = Ask(ObjectCall::IdOfName, {name});
        if (const int32_t* id = result.value.As<int32_t>()) return *id;
        return {};
    }

    DispatchResult Invoke(int32_t id, Access access, std::span<const CVariant> arguments) override {
        std::vector<CVariant> values{id, int32_t(access)};
        values.insert(values.end(), arguments.begin(), arguments.end());
        return Ask(ObjectCall::Invoke, values);
    }

    bool Supports(const std::string& interfaceId) override { return Ask(ObjectCall::Supports, {interfaceId}).value == CVariant(true); }

private:
    DispatchResult Ask(ObjectCall call, const std::vector<CVariant>& values) const {
        return std::shared_ptr(m_peer)->Ask(call, m_number, values, m_patience); // this object may go while it waits
    }

    const std::shared_ptr<ObjectPeer> m_peer;
    const uint32_t m_number;
    const DWORD m_patience;
};

} // namespace

// ---- Who is there

ObjectPeer::ObjectPeer(std::string id, uint32_t process) : m_bus(std::move(id), process) {}
ObjectPeer::~ObjectPeer() = default;

std::shared_ptr<ObjectPeer> ObjectPeer::Of(uint32_t process) {
    if (const auto known = Peers().find(process); known != Peers().end()) return known->second;
    for (const ProgramWindows& program : ProgramEntry::Living()) {
        if (program.process != process) continue;
        const auto peer = std::make_shared<ObjectPeer>(program.id, process);
        if (peer->Watch()) return Peers()[process] = peer;
    }
    return nullptr;
}

bool ObjectPeer::Watch() {
    m_lifeLine = m_bus.Connect();
    if (!m_lifeLine) return false;
    m_notifier = new QSocketNotifier(m_lifeLine->Descriptor(), QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(m_notifier, &QSocketNotifier::activated, [this] {
        if (!m_lifeLine->Read()) return OnGone();
        for (std::vector<uint8_t> answer; m_lifeLine->Next(answer);) {}
    });
    return true;
}

void ObjectPeer::OnGone() {
    const auto self = shared_from_this();
    m_notifier->setEnabled(false);
    m_notifier->deleteLater();
    m_lifeLine.reset();
    Peers().erase(m_bus.Process());
    for (const auto& [number, object] : std::exchange(m_given, {})) object->OnReleased();
}

// ---- Values

void ObjectPeer::Write(ByteWriter& out, const CVariant& value) {
    out.U8(uint8_t(value.GetType()));
    if (const auto* flag = value.As<bool>()) out.U8(*flag);
    if (const auto* whole = value.As<int32_t>()) out.I32(*whole);
    if (const auto* real = value.As<double>()) out.Double(*real);
    if (const auto* text = value.As<std::string>()) WriteItem(out, *text);
    if (const auto* numbers = value.As<CVariant::Numbers>()) WriteItem(out, *numbers);
    if (const auto* texts = value.As<CVariant::Texts>()) WriteItem(out, *texts);
    if (const auto* table = value.As<CVariant::TextTable>()) WriteItem(out, *table);
    if (const auto* object = value.As<CVariant::Object>()) {
        if (*object) m_given[++m_lastGiven] = *object;
        out.U32(*object ? m_lastGiven : 0);
    }
}

CVariant ObjectPeer::Read(ByteReader& in, DWORD patience) {
    using Type = CVariant::Type;
    switch (Type(in.U8())) {
    case Type::Empty: return {};
    case Type::Bool: return in.U8() != 0;
    case Type::Int: return in.I32();
    case Type::Double: return in.Double();
    case Type::Text: return ReadItem<std::string>(in);
    case Type::Numbers: return ReadItem<CVariant::Numbers>(in);
    case Type::Texts: return ReadItem<CVariant::Texts>(in);
    case Type::TextTable: return ReadItem<CVariant::TextTable>(in);
    case Type::Object:
        const uint32_t number = in.U32();
        return CVariant::Object(number ? std::make_shared<RemoteObject>(shared_from_this(), number, patience) : nullptr);
    }
    in.bad = true;
    return {};
}

// ---- Asking

std::vector<uint8_t> ObjectPeer::Request(ObjectCall call, uint32_t object, std::span<const CVariant> values) {
    ByteWriter body;
    body.U8(uint8_t(call));
    body.U32(CurrentProcessId());
    body.U32(object);
    for (const CVariant& value : values) Write(body, value);

    const std::string text = UrlEncode(AsText(body)); // a request on the bus ends at its first zero
    ByteWriter out;
    out.U8(uint8_t(BusCall::Request));
    out.TextZ(kRequestName);
    out.Write(text.data(), text.size());
    return out.Release();
}

DispatchResult ObjectPeer::Ask(ObjectCall call, uint32_t object, std::span<const CVariant> values, DWORD ms) {
    std::vector<uint8_t> answer;
    if (!m_bus.Ask(Request(call, object, values), answer, ms)) return DispatchResult::Failure("the program does not answer");
    ByteReader in(answer);
    const bool served = in.U8();
    DispatchResult result{.error = ReadItem<std::string>(in)};
    result.value = Read(in, INFINITE); // a method may show a dialog for as long as the user likes
    return served && !in.bad ? result : DispatchResult::Failure("the program serves no objects");
}

void ObjectPeer::Release(uint32_t object) {
    if (m_lifeLine) m_lifeLine->Write(Request(ObjectCall::Release, object, {}));
}

// ---- Answering

std::map<std::string, std::function<CVariant::Object()>>& ObjectPeer::Classes() {
    static std::map<std::string, std::function<CVariant::Object()>> classes;
    return classes;
}

void ObjectPeer::ServeRequestsOnce() {
    static bool s_serving = false;
    if (!std::exchange(s_serving, true)) ServeRequests(kRequestName, [](const std::string& request) { return Answer(request); });
}

std::string ObjectPeer::Answer(const std::string& request) {
    const std::string body = UrlDecode(request);
    ByteReader in(body);
    const auto call = ObjectCall(in.U8());
    const auto peer = Of(in.U32());
    if (!peer) return {};
    const uint32_t object = in.U32();
    std::vector<CVariant> values;
    while (in.Left() && !in.bad) values.push_back(peer->Read(in, kObjectAnswerMs));

    const DispatchResult result = in.bad ? DispatchResult::Failure("the request is damaged") : peer->Answer(call, object, values);
    ByteWriter out;
    WriteItem(out, result.error);
    peer->Write(out, result.value);
    return std::string(AsText(out));
}

DispatchResult ObjectPeer::Answer(ObjectCall call, uint32_t number, std::span<const CVariant> values) {
    const std::string* text = values.size() == 1 ? values[0].As<std::string>() : nullptr;
    if (call == ObjectCall::Create && text) {
        const auto maker = Classes().find(*text);
        const CVariant::Object made = maker == Classes().end() ? nullptr : maker->second();
        return made ? DispatchResult{made} : DispatchResult::Failure("the program makes no such object");
    }
    const auto given = m_given.find(number);
    if (given == m_given.end()) return DispatchResult::Failure("the object is gone");
    const CVariant::Object object = given->second; // it may be released while it works

    if (call == ObjectCall::Release) {
        m_given.erase(given);
        object->OnReleased();
        return {};
    }
    if (call == ObjectCall::Supports && text) return {object->Supports(*text)};
    if (call == ObjectCall::IdOfName && text) {
        const auto id = object->IdOfName(*text);
        return {id ? CVariant(*id) : CVariant()};
    }
    if (call == ObjectCall::Invoke && values.size() >= 2) {
        const int32_t *id = values[0].As<int32_t>(), *access = values[1].As<int32_t>();
        if (id && access && *access >= 0 && *access <= int32_t(CDispatch::Access::Call))
            return object->Invoke(*id, CDispatch::Access(*access), values.subspan(2));
    }
    return DispatchResult::Failure("the request is not understood");
}
