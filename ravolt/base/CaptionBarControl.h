// Small picture buttons in the caption of a child window. Views use them for their link modes.
#pragma once
#include "platform/ui/include/Pictures.h"

#include <span>
#include <string>
#include <vector>

class CWnd;

enum class LinkButton { Symbol, Interval };

class CaptionBarControl {
public:
    explicit CaptionBarControl(LinkButton link);
    virtual ~CaptionBarControl() = default;
    virtual const CBitmap* GetBitmap(bool active) const = 0; // null: nothing to draw
    int GetLeft() const { return m_left; }                   // in the window
    int GetWidth() const { return m_size.cx; }
    int GetHeight() const { return m_size.cy; }
    void Draw(CDC& dc) const; // its picture, and on it the word for its link
    void DrawPressed(CDC& dc) const;
    virtual void Advance() = 0; // a click
    virtual void SetState(int state) = 0;
    virtual int GetState() const = 0;
    std::string GetHint() const; // what the window follows

    void SetPlace(CPoint at) { m_left = at.x, m_top = at.y; }
    void SetOwner(CWnd* owner) { m_owner = owner; }

protected:
    void Redraw(); // the owner's caption
    const LinkButton m_link;
    CWnd* m_owner = nullptr;
    int m_left = 0, m_top = 0;
    CSize m_size;
};

// The states 0 to 3: never, when active, always, idle.
class CBC4State : public CaptionBarControl {
public:
    using CaptionBarControl::CaptionBarControl;
    const CBitmap* GetBitmap(bool active) const override;
    void Advance() override;
    void SetState(int state) override; // outside 0 to 3: 1
    int GetState() const override { return m_state; }

private:
    int m_state = 1;
};

// Pictures and state codes from the table of its link.
class CCBNState : public CaptionBarControl {
public:
    explicit CCBNState(LinkButton link);
    const CBitmap* GetBitmap(bool active) const override;
    void Advance() override;
    void SetState(int code) override; // an unknown code: the first entry
    int GetState() const override;

    struct Entry {
        const char* picture;
        int code;
    };

private:
    std::span<const Entry> m_entries;
    size_t m_current = 1;
};
