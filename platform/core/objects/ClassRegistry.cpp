#include "platform/core/objects/ClassRegistry.h"

#include "platform/core/include/Dispatch.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr char kClasses[] = "Software\\Classes\\";

// Each key has one text, under the empty name.
struct Entry {
    std::string key, text;
};

std::string Read(const std::string& key) {
    CRegKey opened;
    std::string text;
    return opened.Open(kRegUser, kClasses + key) && opened.GetText("", text) ? text : "";
}

bool Write(const Entry& entry) {
    CRegKey key;
    std::string present;
    if (!key.Create(kRegUser, kClasses + entry.key)) return false;
    return (key.GetText("", present) && present == entry.text) || key.SetText("", entry.text) == kRegOk;
}

void Delete(const std::string& key) { CRegKey::DeleteTree(kRegUser, kClasses + key); }

} // namespace

std::string ClassIdOf(const std::string& id) { return Upper(id.starts_with('{') ? id : Read(id + "\\CLSID")); }
std::string ProgramOfClass(const std::string& classId) { return Read("CLSID\\" + classId + "\\LocalServer32"); }

bool RegisterObjectClass(const ClassRegistration& it) {
    const std::string ofClass = "CLSID\\" + it.classId;
    const Entry entries[] = {
        {it.extension, it.programmaticId},
        {it.programmaticId, it.typeName},
        {it.programmaticId + "\\CLSID", it.classId},
        {it.programmaticId + "\\Insertable", ""},
        {ofClass, it.typeName},
        {ofClass + "\\ProgID", it.programmaticId},
        {ofClass + "\\DefaultExtension", it.extension},
        {ofClass + "\\Insertable", ""},
        {ofClass + "\\TypeLib", it.typeLibraryId},
        {ofClass + "\\LocalServer32", it.program},
    };
    return std::ranges::all_of(entries, Write);
}

bool RegisterTypeLibrary(const TypeLibraryRegistration& it) {
    const std::string key = "TypeLib\\" + it.id + "\\" + it.version;
    return Write({key, it.name}) && Write({key + "\\Program", it.program});
}

void UnregisterObjectClass(const ClassRegistration& it) {
    for (const std::string& key : {it.extension, it.programmaticId, "CLSID\\" + it.classId}) Delete(key);
}

void UnregisterTypeLibrary(const TypeLibraryRegistration& it) { Delete("TypeLib\\" + it.id); }
