// Pictures, icons and pointers that are compiled into a program, and pictures taken of windows.
#pragma once
#include "platform/ui/include/GdiObjects.h"

#include <memory>
#include <string>

class CDC;
class CWnd;

// A picture is the file res/<name>.svg of a room. Null when missing; callers then draw nothing. Shared: the same name and width give the
// same object, which lives until the program ends. Black and pure blue stand for the text and the accent colour of the desktop.
CBitmap* LoadBitmap(const std::string& name, int width = 0);                   // 0: as wide as its file says
CBitmap LoadBitmapFile(const std::string& path, const std::string& otherwise); // without that file the named picture, in its own colours

class CIcon {
public:
    CBitmap bitmap;
};
CIcon* LoadIcon(const std::string& name, int size = 32); // in its own colours, like a pointer

struct CursorShape;
class CCursor {
public:
    explicit CCursor(std::shared_ptr<const CursorShape> shape) : m_shape(std::move(shape)) {}
    const std::shared_ptr<const CursorShape>& Shape() const { return m_shape; }

private:
    std::shared_ptr<const CursorShape> m_shape;
};
CCursor* LoadCursor(const std::string& name, CPoint hotSpot);
// clang-format off
enum StandardCursor : UINT {
    IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515, IDC_SIZENWSE = 32642, IDC_SIZENESW = 32643, IDC_SIZEWE = 32644,
    IDC_SIZENS = 32645, IDC_SIZEALL = 32646, IDC_NO = 32648, IDC_HAND = 32649
};
// clang-format on
CCursor* LoadStandardCursor(UINT id);
CCursor* SetCursor(CCursor* cursor); // until the next move; answers the old one

class CImageList {
public:
    bool Create(int width, int height, COLORREF mask = kNoColor);
    int Add(const CBitmap& strip); // as many pictures as the strip is wide; answers the first one's index
    int GetImageCount() const { return int(m_images.size()); }
    CSize ImageSize() const { return m_size; }
    const CBitmap* Image(int index) const { return index >= 0 && index < GetImageCount() ? &m_images[size_t(index)] : nullptr; }

private:
    CSize m_size;
    COLORREF m_mask = kNoColor;
    std::vector<CBitmap> m_images;
};

CBitmap CaptureWindow(CWnd& window, bool whole = false); // repaints first; child controls included, with `whole` its frame too
[[nodiscard]] bool SavePicture(const CBitmap& bitmap, const std::string& path, const std::string& format = "png", int quality = 90);
