#include "formats/compound/CompoundFile.h"

#include "platform/core/include/Services.h"

#include <gsf/gsf.h>

#include <algorithm>
#include <memory>
#include <mutex>

namespace {

constexpr uint8_t kSignature[] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};

template <class T> auto Owned(T* object) { return std::unique_ptr<T, void (*)(gpointer)>(object, g_object_unref); }

// What the library says about a damaged file belongs in the trace, not on the user's terminal.
void TraceComplaints() {
    for (const char* domain : {"libgsf", "libgsf:msole", static_cast<const char*>(nullptr)}) // some complaints name none
        g_log_set_handler(
            domain, G_LOG_LEVEL_MASK, [](const gchar*, GLogLevelFlags, const gchar* text, gpointer) { OutputDebugString(text); }, nullptr);
}

} // namespace

bool CCompoundFile::HasSignature(std::span<const uint8_t> file) {
    return file.size() >= sizeof kSignature && std::ranges::equal(file.first(sizeof kSignature), kSignature);
}

std::optional<CCompoundFile::Bytes> CCompoundFile::ReadStream(std::span<const uint8_t> file, const std::string& name) {
    if (!HasSignature(file)) return {};
    static std::once_flag s_traced;
    std::call_once(s_traced, TraceComplaints);
    const auto input = Owned(gsf_input_memory_new(file.data(), gsf_off_t(file.size()), FALSE));
    const auto storage = Owned(input ? gsf_infile_msole_new(input.get(), nullptr) : nullptr);
    const auto stream = Owned(storage ? gsf_infile_child_by_name(storage.get(), name.c_str()) : nullptr);
    const gsf_off_t size = stream ? gsf_input_size(stream.get()) : -1;
    if (size < 0 || size > std::ssize(file)) return {};
    Bytes content(static_cast<size_t>(size));
    if (size > 0 && !gsf_input_read(stream.get(), content.size(), content.data())) return {};
    return content;
}

std::optional<CCompoundFile::Bytes> CCompoundFile::ToBytes() const {
    const auto output = Owned(gsf_output_memory_new());
    const auto storage = Owned(gsf_outfile_msole_new(output.get()));
    bool written = true;
    for (const auto& [name, content] : m_streams) {
        const auto stream = Owned(gsf_outfile_new_child(storage.get(), name.c_str(), FALSE));
        written &= stream && gsf_output_write(stream.get(), content.size(), content.data()) && gsf_output_close(stream.get());
    }
    if (!gsf_output_close(GSF_OUTPUT(storage.get())) || !written) return {};
    const uint8_t* bytes = gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(output.get()));
    return Bytes(bytes, bytes + gsf_output_size(output.get()));
}
