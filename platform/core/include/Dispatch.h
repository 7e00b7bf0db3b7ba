// Objects whose members are reached by name or number, also from another program of the same user. All of it runs on the GUI thread.
#pragma once
#include "platform/core/include/Variant.h"

#include <functional>
#include <span>
#include <string_view>

struct DispatchResult {
    CVariant value;
    std::string error; // empty when the call succeeded

    static DispatchResult Failure(std::string reason) { return {{}, std::move(reason)}; }
    explicit operator bool() const { return error.empty(); }
};

// What can be done with an object beside its members. They are called like methods, by these numbers.
enum class ObjectVerb : int32_t {
    Describe = -1, // answers the lines of its type library
    Load = -2,     // path
    Save = -3,     // path
    Embed = -4,    // from now on it raises events, and shows itself in a frame of its own
    Show = -5,
    SetSize = -6,   // width and height in pixels
    GetExtent = -7, // answers both in hundredths of a millimetre
    Command = -8,   // a number of its command group
};

class CDispatch {
public:
    enum class Access : uint8_t { Get, Put, Call };

    virtual ~CDispatch() = default;
    virtual std::optional<int32_t> IdOfName(const std::string& name) = 0; // in any case of letters
    virtual DispatchResult Invoke(int32_t id, Access access, std::span<const CVariant> arguments) = 0;
    virtual bool Supports(const std::string& interfaceId) = 0;
    virtual void OnReleased() {} // the program that held it has let go, or has ended

    DispatchResult Get(const std::string& name) { return ByName(name, Access::Get, {}); }
    DispatchResult Put(const std::string& name, const CVariant& value) { return ByName(name, Access::Put, {&value, 1}); }
    DispatchResult Call(const std::string& name, const std::vector<CVariant>& arguments = {}) {
        return ByName(name, Access::Call, arguments);
    }
    DispatchResult Do(ObjectVerb verb, const std::vector<CVariant>& arguments = {}) {
        return Invoke(int32_t(verb), Access::Call, arguments);
    }

private:
    DispatchResult ByName(const std::string& name, Access access, std::span<const CVariant> arguments);
};

// Asks the program that is registered for "Name.Of.Class" or "{class id}", or starts it with "/Automation". The value is the object; it
// lives as long as the pointer. An object that is handed to it as an argument has five seconds to answer each call.
DispatchResult CreateObject(const std::string& programmaticOrClassId);

// Lets other programs create objects of this class here; an empty maker takes that back.
void ServeClass(const std::string& classId, std::function<CVariant::Object()> make);

// A program that was started for a client must not keep the client's output open: whoever reads it would wait for ever.
void LeaveStandardOutput();

// The classes that the registry's user root knows.
struct ClassRegistration {
    std::string classId, programmaticId, typeName, extension, typeLibraryId, program;
};
struct TypeLibraryRegistration {
    std::string id, version, name, program;
};
[[nodiscard]] bool RegisterObjectClass(const ClassRegistration& registration); // writes only what differs
[[nodiscard]] bool RegisterTypeLibrary(const TypeLibraryRegistration& registration);
void UnregisterObjectClass(const ClassRegistration& registration);
void UnregisterTypeLibrary(const TypeLibraryRegistration& registration);
