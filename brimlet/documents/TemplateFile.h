// The file of a template: which windows were open, and where. Both functions throw as those of StoredFiles.h do.
#pragma once
#include "brimlet/documents/ListOptions.h"
#include "platform/core/include/Geometry.h"

#include <optional>
#include <string>
#include <vector>

struct TemplateWindow {
    enum class Standing { Behind, InFront, Maximized }; // the last one is in front too
    std::string itemName;
    CRect rect; // in the main frame's middle
    // Of a list; none in an older file.
    std::optional<bool> alert{};
    std::optional<ListOptions> options{};
    Standing standing = Standing::Behind; // as of all windows in an older file
};

struct StoredTemplate {
    std::vector<TemplateWindow> windows;
    std::string unsavedFrom; // where a logout has kept them: the template to which they belong, or empty
};

StoredTemplate ReadTemplateFile(const std::string& path); // all or nothing; every name is an item name
void WriteTemplateFile(const std::string& path, const std::vector<TemplateWindow>& windows, const std::string& unsavedFrom = "");
