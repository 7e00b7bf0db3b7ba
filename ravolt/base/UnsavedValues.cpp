#include "ravolt/base/UnsavedValues.h"

#include "platform/core/include/Registry.h"

#include <map>

using ValueName = std::pair<std::string, std::string>; // with its key first
static std::map<ValueName, std::string> s_unsaved;

static bool Write(const ValueName& value, const std::string& bytes) {
    CRegKey key;
    return key.Create(kRegUser, value.first) && key.SetBinary(value.second, bytes.data(), DWORD(bytes.size())) == kRegOk;
}

bool WriteOrKeepValue(const std::string& key, const std::string& name, const std::string& bytes) {
    const bool written = Write({key, name}, bytes);
    if (written)
        s_unsaved.erase({key, name});
    else
        s_unsaved[{key, name}] = bytes;
    return written;
}

void RetryUnsavedValues() {
    while (!s_unsaved.empty() && Write(s_unsaved.begin()->first, s_unsaved.begin()->second)) s_unsaved.erase(s_unsaved.begin());
}
