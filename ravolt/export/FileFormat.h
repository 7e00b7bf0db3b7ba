// Which of its formats an export dialog was left with, counted from 0.
#pragma once
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"

#include <algorithm>
#include <span>

// A typed extension goes before the chosen type, or a program that goes by the name could not read the file.
inline int32_t ChosenFormat(const CFileDialog& dialog, std::span<const std::string_view> extensions) {
    const auto typed = std::ranges::find(extensions, Lower(dialog.GetFileExt()));
    return typed != extensions.end() ? int32_t(typed - extensions.begin()) : dialog.m_filterIndex - 1;
}
