// Another program with which this one shares objects. It holds what it was given until it releases it or ends. Kept by a list of the
// process while the program lives, and by the stand-ins for its objects.
#pragma once
#include "platform/core/bus/BusPeer.h"
#include "platform/core/include/Dispatch.h"

#include <map>

class QSocketNotifier;

// The first byte of a request. Behind it stand the number of the sender's process and that of the object.
enum class ObjectCall : uint8_t { Create = 1, IdOfName, Invoke, Supports, Release };

constexpr DWORD kObjectAnswerMs = 5000;

class ObjectPeer : public std::enable_shared_from_this<ObjectPeer> {
public:
    static std::shared_ptr<ObjectPeer> Of(uint32_t process); // null unless it is on the bus
    static void ServeRequestsOnce();
    static std::map<std::string, std::function<CVariant::Object()>>& Classes();

    ObjectPeer(std::string id, uint32_t process);
    ~ObjectPeer();

    DispatchResult Ask(ObjectCall call, uint32_t object, std::span<const CVariant> values, DWORD ms);
    void Release(uint32_t object); // never waits

private:
    static std::string Answer(const std::string& request);
    DispatchResult Answer(ObjectCall call, uint32_t object, std::span<const CVariant> values);
    std::vector<uint8_t> Request(ObjectCall call, uint32_t object, std::span<const CVariant> values);
    void Write(ByteWriter& out, const CVariant& value);
    CVariant Read(ByteReader& in, DWORD patience); // of the calls to an object that comes
    bool Watch();
    void OnGone();

    BusPeer m_bus;
    std::unique_ptr<BusLink> m_lifeLine; // closes when the program ends, however it does; carries the releases
    QSocketNotifier* m_notifier = nullptr;
    std::map<uint32_t, CVariant::Object> m_given;
    uint32_t m_lastGiven = 0;
};
