// Dragging texts, mostly symbols, between windows.
#pragma once
#include "platform/core/include/Geometry.h"

#include <map>
#include <string>

class CWnd;

using DROPEFFECT = DWORD;
enum DropEffect : DWORD { DROPEFFECT_NONE = 0, DROPEFFECT_COPY = 1, DROPEFFECT_MOVE = 2, DROPEFFECT_LINK = 4 };
constexpr UINT CF_TEXT = 1;

class CDataObject {
public:
    bool IsDataAvailable(UINT format) const { return m_data.count(format) != 0; }
    std::string GetData(UINT format) const { // a text without its end
        const auto it = m_data.find(format);
        return it == m_data.end() ? "" : it->second;
    }
    size_t GetSize(UINT format) const { return IsDataAvailable(format) ? GetData(format).size() + 1 : 0; }
    void SetData(UINT format, const std::string& data) { m_data[format] = data; }

private:
    std::map<UINT, std::string> m_data;
};

// Lets a view hear of drags over it.
class COleDropTarget {
public:
    ~COleDropTarget() { Revoke(); }
    bool Register(CWnd* window);
    void Revoke();

private:
    HWND m_window = 0;
};

// Blocks until the drop; returns at once after a click without movement.
DROPEFFECT DoDragDrop(const std::string& text, CWnd* source = nullptr);
