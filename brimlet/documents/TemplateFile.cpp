#include "brimlet/documents/TemplateFile.h"

#include "brimlet/documents/StoredFiles.h"
#include "brimlet/query/ItemName.h"

constexpr uint32_t kMostWindows = 1000; // a file that names more would only hang the program

StoredTemplate ReadTemplateFile(const std::string& path) {
    CMemFile file(ReadStoredFile(path));
    CArchive archive(file);
    if (archive.Left() == 0) return {};
    CheckVersionHeader(archive);
    const auto count = uint32_t(archive.ReadNumber());
    if (count > kMostWindows) ThrowForeignFile();
    StoredTemplate stored{std::vector<TemplateWindow>(count), ""};
    std::vector<TemplateWindow>& windows = stored.windows;
    for (auto& [itemName, rect, alert, options, standing] : windows) {
        itemName = archive.ReadText();
        if (!ItemName::Parse(itemName)) ThrowForeignFile();
        for (auto* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = archive.ReadNumber();
    }
    if (archive.Left() == 0) return stored;
    for (TemplateWindow& window : windows) window.alert = archive.ReadNumber() != 0;
    if (archive.Left() == 0) return stored;
    for (TemplateWindow& window : windows) {
        ListOptions::Stored values;
        for (int32_t& value : values) value = archive.ReadNumber();
        window.options = ListOptions::From(values);
    }
    if (archive.Left() == 0) return stored;
    for (TemplateWindow& window : windows) window.standing = TemplateWindow::Standing(archive.ReadNumber());
    if (archive.Left() > 0) stored.unsavedFrom = archive.ReadText();
    return stored;
}

void WriteTemplateFile(const std::string& path, const std::vector<TemplateWindow>& windows, const std::string& unsavedFrom) {
    CMemFile file;
    CArchive archive(file);
    WriteVersionHeader(archive);
    archive.WriteNumber(int32_t(windows.size()));
    for (const auto& [itemName, rect, alert, options, standing] : windows) {
        archive.WriteText(itemName);
        for (const int edge : {rect.left, rect.top, rect.right, rect.bottom}) archive.WriteNumber(edge);
    }
    // Older programs know fewer of these, and stop reading before the others.
    for (const TemplateWindow& window : windows) archive.WriteNumber(window.alert.value_or(false));
    for (const TemplateWindow& window : windows)
        for (const int32_t value : window.options.value_or(ListOptions()).ToStored()) archive.WriteNumber(value);
    for (const TemplateWindow& window : windows) archive.WriteNumber(int32_t(window.standing));
    if (!unsavedFrom.empty()) archive.WriteText(unsavedFrom);
    WriteStoredFile(path, file.Detach());
}
