// Menus and accelerators are tables that a program registers while it is loaded.
#include "platform/ui/menus/MenuTables.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/input/Keys.h"

#include <unordered_map>

namespace {

template <class Row> std::unordered_map<UINT, std::span<const Row>>& Tables() {
    static auto& tables = *new std::unordered_map<UINT, std::span<const Row>>;
    return tables;
}

std::unordered_map<UINT, std::string>& AcceleratorTexts() {
    static auto& texts = *new std::unordered_map<UINT, std::string>;
    return texts;
}

constexpr struct {
    UINT key;
    const char* name;
} kKeyNames[] = {{VK_BACK, "Backspace"}, {VK_TAB, "Tab"},        {VK_RETURN, "Enter"},   {VK_ESCAPE, "Esc"},   {VK_SPACE, "Space"},
                 {VK_PRIOR, "Page Up"},  {VK_NEXT, "Page Down"}, {VK_END, "End"},        {VK_HOME, "Home"},    {VK_LEFT, "Left"},
                 {VK_UP, "Up"},          {VK_RIGHT, "Right"},    {VK_DOWN, "Down"},      {VK_INSERT, "Ins"},   {VK_DELETE, "Del"},
                 {VK_ADD, "Num +"},      {VK_SUBTRACT, "Num -"}, {VK_MULTIPLY, "Num *"}, {VK_DIVIDE, "Num /"}, {VK_OEM_PLUS, "+"},
                 {VK_OEM_MINUS, "-"},    {VK_OEM_COMMA, ","},    {VK_OEM_PERIOD, "."},   {VK_OEM_1, ";"},      {VK_OEM_2, "/"},
                 {VK_OEM_3, "`"},        {VK_OEM_4, "["},        {VK_OEM_5, "\\"},       {VK_OEM_6, "]"},      {VK_OEM_7, "'"}};

std::string KeyText(const AccelRow& row) {
    std::string text;
    if (row.modifiers & kCtrl) text += "Ctrl+";
    if (row.modifiers & kShift) text += "Shift+";
    if (row.modifiers & kAlt) text += "Alt+";
    if (IsDigit(row.key) || IsUpper(row.key)) return text + char(row.key);
    if (row.key >= VK_F1 && row.key < VK_F1 + 24) return text + Format("F%d", row.key - VK_F1 + 1);
    if (row.key >= VK_NUMPAD0 && row.key <= VK_NUMPAD0 + 9) return text + Format("Num %d", row.key - VK_NUMPAD0);
    for (const auto& name : kKeyNames)
        if (name.key == row.key) return text + name.name;
    return "";
}

} // namespace

MenuTable::MenuTable(UINT resource, std::span<const MenuRow> rows) { Tables<MenuRow>()[resource] = rows; }

std::vector<UINT> MenuResources() {
    std::vector<UINT> resources;
    for (const auto& [resource, rows] : Tables<MenuRow>()) resources.push_back(resource);
    std::ranges::sort(resources);
    return resources;
}

AccelTable::AccelTable(UINT resource, std::span<const AccelRow> rows) {
    Tables<AccelRow>()[resource] = rows;
    for (const AccelRow& row : rows) AcceleratorTexts().try_emplace(row.id, KeyText(row)); // the first key of a command is its name
}

std::span<const AccelRow> LoadAccelerators(UINT resource) {
    const auto it = Tables<AccelRow>().find(resource);
    return it == Tables<AccelRow>().end() ? std::span<const AccelRow>() : it->second;
}

std::string AcceleratorText(UINT command) {
    const auto it = AcceleratorTexts().find(command);
    return it == AcceleratorTexts().end() ? "" : it->second;
}

static bool IsWhollySelectedBox(const CWnd& field) {
    const auto* box = dynamic_cast<const CComboBox*>(field.GetParent());
    if (!box) return false;
    int start, end;
    box->GetEditSel(start, end);
    return start == 0 && size_t(end) == box->GetWindowText().size();
}

// All, copy, paste, cut and undo are a text field's own while it has the focus. A bar's box keeps the focus after Enter, with its
// text selected; Ctrl+A would do nothing there, so it is the program's again.
static bool IsKeyOfText(const MSG& message, int modifiers) {
    constexpr std::string_view kKeys = "ACVXZ";
    if (modifiers != kCtrl || message.wParam > 'Z' || kKeys.find(char(message.wParam)) == kKeys.npos) return false;
    const CWnd* window = CWnd::FromWindowHandle(message.hwnd);
    if (window && message.wParam == 'A' && IsWhollySelectedBox(*window)) return false;
    return dynamic_cast<const CEdit*>(window) || dynamic_cast<const CRichEditCtrl*>(window);
}

bool TranslateAccelerator(CWnd& target, std::span<const AccelRow> table, const MSG& message) {
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    const Qt::KeyboardModifiers held = ModifiersOfKey();
    const int modifiers =
        (held & Qt::ShiftModifier ? kShift : 0) | (held & Qt::ControlModifier ? kCtrl : 0) | (held & Qt::AltModifier ? kAlt : 0);
    if (IsKeyOfText(message, modifiers)) return false;
    for (const AccelRow& row : table)
        if (row.key == message.wParam && row.modifiers == modifiers) {
            target.SendMessage(WM_COMMAND, WPARAM(MAKELONG(row.id, 1)));
            return true;
        }
    return false;
}

// Rows up to the next End, sub-menus included; answers the row behind it.
static size_t FillMenu(CMenu& menu, std::span<const MenuRow> rows, size_t at) {
    menu.CreateMenu();
    while (at < rows.size() && rows[at].kind != MenuRow::kEnd) {
        const MenuRow& row = rows[at++];
        if (row.kind == MenuRow::kPopup) {
            auto popup = std::make_unique<CMenu>();
            at = FillMenu(*popup, rows, at);
            menu.AppendMenu(std::move(popup), row.text);
        } else
            menu.AppendMenu(row.kind == MenuRow::kSeparator ? MF_SEPARATOR : MF_STRING, row.id,
                            *row.text ? row.text : CommandCaption(row.id));
    }
    return at + 1;
}

bool CMenu::LoadMenu(UINT resource) {
    const auto it = Tables<MenuRow>().find(resource);
    if (it == Tables<MenuRow>().end()) return false;
    FillMenu(*this, it->second, 0);
    return true;
}

std::string CommandPrompt(UINT command) {
    const std::string text = LoadString(command);
    return text.substr(0, text.find('\n'));
}

std::string CommandTip(UINT command) {
    const std::string text = LoadString(command);
    const size_t end = text.find('\n');
    return end == std::string::npos ? "" : text.substr(end + 1);
}
