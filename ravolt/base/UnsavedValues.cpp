#include "ravolt/base/UnsavedValues.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Registry.h"

#include <map>

using ValueName = std::pair<std::string, std::string>; // with its key first
static std::map<ValueName, std::string> s_unsaved;
static std::map<std::string, std::function<void(StreamData&)>> s_unsavedFiles; // by path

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

static bool WriteStream(const std::string& path, const std::function<void(StreamData&)>& write) {
    StreamData stream;
    if (!stream.Open(path, true)) return false;
    write(stream);
    return stream.Commit();
}

bool SaveOrKeepStream(const std::string& path, const std::string& what, const std::function<void(StreamData&)>& write) {
    const bool saved = what.empty() ? WriteStream(path, write) : SaveStream(path, what, write);
    if (saved)
        s_unsavedFiles.erase(path);
    else
        s_unsavedFiles[path] = write;
    return saved;
}

void RetryUnsavedValues() {
    std::erase_if(s_unsavedFiles, [](const auto& file) { return WriteStream(file.first, file.second); });
    while (!s_unsaved.empty() && Write(s_unsaved.begin()->first, s_unsaved.begin()->second)) s_unsaved.erase(s_unsaved.begin());
}
