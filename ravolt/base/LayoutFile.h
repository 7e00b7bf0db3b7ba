// Files with the look of a kind of window: those that the user names, and the default one that new windows begin with.
#pragma once
#include "platform/ui/include/StoredLook.h"

#include <functional>
#include <string>

class CWnd;
class StreamData;

struct LayoutKind {
    const char *name, *extension; // "Chart Layout", "rvl"
    bool isText = false;          // other programs read it, also under their own endings
};
std::string DefaultLayoutPath(const LayoutKind& kind);
struct WithoutDefaultLayouts { // while one lives, new windows open as delivered
    WithoutDefaultLayouts();
    ~WithoutDefaultLayouts();
};
bool AskFile(CWnd* parent, const LayoutKind& kind, bool save, const std::string& folder, std::string& path);
bool AskLayoutFile(CWnd* parent, const LayoutKind& kind, bool save, std::string& path);       // proposes the path and takes the chosen one
bool WriteLayoutFile(const std::string& path, const std::function<void(StreamData&)>& write); // tells the user when it fails
bool MayReplaceDefaultLayout(const LayoutKind& kind);                                         // asks where one has been set
// Asks where the window's look, which `write` stores, isn't that of the default layout.
bool MayLoadDefaultLayout(const LayoutKind& kind, const std::function<void(StreamData&)>& write);
void TellUnreadableLayout(const std::string& path);
void TellNoDefaultLayout(const LayoutKind& kind); // none has been set, or it is damaged
