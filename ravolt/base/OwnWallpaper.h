// The program's own pictures behind the windows. They are drawn on the plain ground and follow its colour; a file of their name in the
// program folder replaces them.
#pragma once
#include <string>

struct OwnWallpaper {
    const char* fileName;
    const char* picture;
    std::string Path() const;
};
inline constexpr OwnWallpaper kStartWallpaper{"RavoltBackground.bmp", "wallpaper-dots"};
inline constexpr OwnWallpaper kReadyWallpaper{"RavoltBackground_plus.bmp", "wallpaper-crosses"};

const OwnWallpaper* FindOwnWallpaper(const std::string& path); // null: the user's picture
