// Menus, accelerators and the state of their commands. Menus are tables of rows, found by resource number:
//
//   using namespace menu;
//   static const MenuRow chartMenu[] = { Popup("&Chart"), Item(32805, "&Bar"), Sep(), Item(32806, "&Candle"), End() };
//   static const MenuTable chart(129, chartMenu);
#pragma once
#include "platform/core/include/CmdTarget.h"
#include "platform/core/include/Geometry.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

class CBitmap;
class CWnd;
struct MSG;

struct MenuRow {
    enum Kind { kPopup, kItem, kSeparator, kEnd };
    Kind kind = kItem;
    UINT id = 0;
    const char* text = "";
};
namespace menu {
constexpr MenuRow Popup(const char* text) { return {MenuRow::kPopup, 0, text}; }
constexpr MenuRow Item(UINT id, const char* text) { return {MenuRow::kItem, id, text}; }
constexpr MenuRow Sep() { return {MenuRow::kSeparator, 0, ""}; }
constexpr MenuRow End() { return {MenuRow::kEnd, 0, ""}; }
} // namespace menu
class MenuTable { // registers the rows while the program is loaded
public:
    MenuTable(UINT resource, std::span<const MenuRow> rows);
};

enum AccelModifier : BYTE { kShift = 4, kCtrl = 8, kAlt = 16 };
struct AccelRow {
    UINT id;
    WORD key; // virtual key
    BYTE modifiers = 0;
};
class AccelTable {
public:
    AccelTable(UINT resource, std::span<const AccelRow> rows);
};
std::span<const AccelRow> LoadAccelerators(UINT resource);
bool TranslateAccelerator(CWnd& target, std::span<const AccelRow> table, const MSG& message); // sends the command when a row fits
bool IsCommandEnabled(CCmdTarget& target, UINT id);
std::string AcceleratorText(UINT command); // "Ctrl+S", shown behind menu texts

enum MenuFlag : UINT {
    MF_BYCOMMAND = 0,
    MF_ENABLED = 0,
    MF_STRING = 0,
    MF_UNCHECKED = 0,
    MF_GRAYED = 1,
    MF_DISABLED = 2,
    MF_CHECKED = 8,
    MF_POPUP = 0x10,
    MF_MENUBARBREAK = 0x20,
    MF_MENUBREAK = 0x40,
    MF_HILITE = 0x80,
    MF_BYPOSITION = 0x400,
    MF_SEPARATOR = 0x800,
    MF_RADIO = 0x200
};
enum TrackFlag : UINT {
    TPM_LEFTALIGN = 0,
    TPM_RIGHTBUTTON = 2,
    TPM_CENTERALIGN = 4,
    TPM_RIGHTALIGN = 8,
    TPM_BOTTOMALIGN = 0x20,
    TPM_RETURNCMD = 0x100
};

// A model; shown only by TrackPopupMenu or as the bar of a frame. Ids that are absent are ignored. A popup belongs to its menu.
class CMenu {
public:
    CMenu();
    ~CMenu();
    CMenu(const CMenu&) = delete;
    CMenu& operator=(const CMenu&) = delete;

    bool LoadMenu(UINT resource);
    bool CreateMenu();
    bool CreatePopupMenu() { return CreateMenu(); }

    CMenu* GetSubMenu(int position) const;
    int GetMenuItemCount() const;
    UINT GetMenuItemID(int position) const; // 0 separator, -1 popup
    std::string GetMenuString(UINT item, UINT flags = MF_BYCOMMAND) const;
    UINT GetMenuState(UINT item, UINT flags = MF_BYCOMMAND) const; // -1: no such item
    bool AppendMenu(UINT flags, UINT id = 0, const std::string& text = "");
    bool AppendMenu(std::unique_ptr<CMenu> popup, const std::string& text);
    bool InsertMenu(UINT before, UINT flags, UINT id = 0, const std::string& text = "");
    bool InsertMenu(UINT before, UINT flags, std::unique_ptr<CMenu> popup, const std::string& text);
    bool ModifyMenu(UINT item, UINT flags, UINT id = 0, const std::string& text = "");
    bool DeleteMenu(UINT item, UINT flags = MF_BYCOMMAND);
    std::unique_ptr<CMenu> RemoveMenu(UINT item, UINT flags = MF_BYCOMMAND); // hands back a popup
    UINT CheckMenuItem(UINT item, UINT flags);
    UINT EnableMenuItem(UINT item, UINT flags);
    bool CheckMenuRadioItem(UINT first, UINT last, UINT checked, UINT flags = MF_BYCOMMAND);
    bool SetDefaultItem(UINT item, BOOL byPosition = FALSE);
    bool SetMenuItemBitmap(UINT item, UINT flags, const CBitmap& bitmap);

    // Blocks. The chosen command is posted to the owner before the call returns, and answered with TPM_RETURNCMD instead.
    int TrackPopupMenu(UINT flags, int x, int y, CWnd* owner);

    struct Item {
        UINT id = 0, flags = 0; // MF_... states
        std::string text;       // "&Name" up to a tab, then the key's name
        std::unique_ptr<CMenu> popup;
        std::shared_ptr<CBitmap> bitmap;
        bool standard = false; // drawn bold
    };
    const std::vector<Item>& Items() const { return m_items; }
    unsigned Version() const { return m_version; }                 // counts changes, so that a shown bar can follow
    const std::shared_ptr<CMenu*>& Self() const { return m_self; } // for widgets that may outlive it

private:
    Item* Find(UINT item, UINT flags, CMenu** owner = nullptr, int* position = nullptr);
    std::vector<Item> m_items;
    unsigned m_version = 0;
    std::shared_ptr<CMenu*> m_self = std::make_shared<CMenu*>(this);
};

// The state of a menu item. A handler may delete its placeholder and append others to m_pMenu.
class CMenuCmdUI : public CCmdUI {
public:
    void Enable(BOOL on = TRUE) override;
    void SetCheck(int state) override;
    void SetRadio(BOOL on) override;
    void SetText(const std::string& text) override;
    CMenu* m_pMenu = nullptr;

private:
    UINT Position() const;
};
// The menu behind an update, null for buttons and panes.
CMenu* MenuOf(CCmdUI& ui);
// Asks for the state of every item; one that nobody handles is greyed.
void UpdateMenu(CMenu& menu, CCmdTarget& target, bool disableIfNoHandler = true);

std::string CommandPrompt(UINT command); // the command's string up to its line feed
std::string CommandTip(UINT command);    // the rest

class CRecentFileList {
public:
    CRecentFileList(int size, const std::string& section, const std::string& entryFormat = "File%d");
    void Add(const std::string& text);
    void Remove(int index);
    void Rename(const std::string& old, const std::string& name);
    int GetSize() const { return int(m_names.size()); }
    const std::string& operator[](int index) const { return m_names[size_t(index)]; }
    void ReadList();
    void WriteList();
    void UpdateMenu(CCmdUI& ui); // fills the items from 57616 on

private:
    std::vector<std::string> m_names;
    std::string m_section, m_format;
};
