// The menus and keys that belong to no frame, and the pictures of commands.
#pragma once
#include "platform/ui/include/Menu.h"

constexpr UINT IDR_LIST_CONTEXT = 143, IDR_LIST_KEYS = 156;
enum ListContextMenu { kHeaderMenu, kColumnMenu }; // the popups of IDR_LIST_CONTEXT

void AddCommandPictures(CMenu& menu);
