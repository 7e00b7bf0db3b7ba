#include "platform/ui/include/ToolBar.h"

#include "platform/qt.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/Tip.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/SurfacePainter.h"

#include <algorithm>

constexpr int kSeparator = 9, kTextGap = 6; // widths

static bool IsSeparator(const TBBUTTON& button) { return button.fsStyle & TBSTYLE_SEP; }
static bool IsHidden(const TBBUTTON& button) { return button.fsState & TBSTATE_HIDDEN; }

bool CToolBar::Create(CWnd* parent, DWORD style, UINT id) { return CWnd::Create("ToolbarWindow32", "", style, {}, parent, id); }

bool CToolBar::SetButtons(std::span<const UINT> ids) {
    m_buttons.clear();
    int image = 0;
    for (UINT id : ids) {
        TBBUTTON& button = m_buttons.emplace_back();
        button.idCommand = id;
        if (id)
            button.iBitmap = image++;
        else
            button.fsStyle = TBSTYLE_SEP, button.iBitmap = kSeparator;
    }
    m_extras.assign(m_buttons.size(), {});
    m_nCount = GetButtonCount();
    Changed(-1, true);
    return true;
}

bool CToolBar::LoadStrip(const CBitmap& strip, CSize size) {
    m_pictures.clear();
    m_imageSize = size;
    m_images.Create(size.cx, size.cy);
    const bool loaded = m_images.Add(strip) >= 0;
    Invalidate();
    return loaded;
}

bool CToolBar::LoadToolBar(std::span<const ToolButton> buttons) {
    std::vector<UINT> commands;
    m_pictures.clear();
    for (const ToolButton& button : buttons) {
        commands.push_back(button.command);
        if (button.command) m_pictures.push_back(button.picture);
    }
    return LoadPictures() && SetButtons(commands);
}

bool CToolBar::LoadPictures() {
    if (m_pictures.empty()) return true;
    m_images.Create(m_imageSize.cx, m_imageSize.cy);
    Invalidate();
    for (const std::string& name : m_pictures) {
        const CBitmap* picture = LoadBitmap(name, m_imageSize.cx);
        if (!picture) return false;
        m_images.Add(*picture);
    }
    return true;
}

void CToolBar::SetSizes(CSize button, CSize image) {
    m_buttonSize = button;
    m_imageSize = image;
    LoadPictures();
    Changed(-1, true);
}

bool CToolBar::GetButton(int index, TBBUTTON& button) const {
    if (Has(index)) button = m_buttons[size_t(index)];
    return Has(index);
}

bool CToolBar::SetButton(int index, const TBBUTTON& button) {
    if (!Has(index)) return false;
    const TBBUTTON old = std::exchange(m_buttons[size_t(index)], button);
    const bool width = old.fsStyle != button.fsStyle || (IsSeparator(button) && old.iBitmap != button.iBitmap)
                       || (old.fsState ^ button.fsState) & TBSTATE_HIDDEN;
    if (width || (old.fsState ^ button.fsState) & TBSTATE_WRAP) Arrange();
    Changed(index, width);
    return true;
}

bool CToolBar::InsertButton(int index, const TBBUTTON& button) {
    if (index < 0 || index > GetButtonCount()) index = GetButtonCount();
    m_buttons.insert(m_buttons.begin() + index, button);
    m_extras.insert(m_extras.begin() + index, Extras());
    m_nCount = GetButtonCount();
    Changed(-1, true);
    return true;
}

bool CToolBar::DeleteButton(int index) {
    if (!Has(index)) return false;
    m_buttons.erase(m_buttons.begin() + index);
    m_extras.erase(m_extras.begin() + index);
    m_nCount = GetButtonCount();
    m_hot = m_pressed = -1;
    Changed(-1, true);
    return true;
}

int CToolBar::CommandToIndex(UINT id) const {
    const auto at = std::find_if(m_buttons.begin(), m_buttons.end(), [id](const TBBUTTON& button) { return button.idCommand == id; });
    return at == m_buttons.end() ? -1 : int(at - m_buttons.begin());
}

UINT CToolBar::GetItemID(int index) const { return Has(index) ? m_buttons[size_t(index)].idCommand : 0; }

void CToolBar::SetButtonText(int index, const std::string& text) {
    if (!Has(index) || std::exchange(m_extras[size_t(index)].text, text) == text) return;
    Changed(index, true);
}

static bool SetBit(CToolBar& bar, UINT id, BYTE bit, BOOL on) {
    TBBUTTON button;
    const int index = bar.CommandToIndex(id);
    if (!bar.GetButton(index, button)) return false;
    const BYTE state = on ? button.fsState | bit : button.fsState & ~bit;
    if (state == button.fsState) return true;
    button.fsState = state;
    return bar.SetButton(index, button);
}

bool CToolBar::EnableButton(UINT id, BOOL enable) { return SetBit(*this, id, TBSTATE_ENABLED, enable); }
bool CToolBar::CheckButton(UINT id, BOOL check) { return SetBit(*this, id, TBSTATE_CHECKED, check); }

void CToolBar::Changed(int index, bool layout) {
    if (layout) {
        Arrange();
        m_bDelayedButtonLayout = TRUE;
        if (m_frame) m_frame->DelayRecalcLayout();
    }
    if (layout || !Has(index))
        Invalidate();
    else
        InvalidateRect(m_extras[size_t(index)].rect);
}

// ---- Layout

int CToolBar::WidthOf(int index) const {
    const TBBUTTON& button = m_buttons[size_t(index)];
    if (IsSeparator(button)) return button.iBitmap;
    const std::string& text = m_extras[size_t(index)].text;
    if (text.empty()) return m_buttonSize.cx;
    const bool picture = m_images.Image(button.iBitmap) || m_extras[size_t(index)].bitmap.IsValid();
    return QFontMetrics(InterfaceFont()).horizontalAdvance(ToQt(text)) + 2 * kTextGap + (picture ? m_imageSize.cx + kTextGap : 0);
}

// Rows end at a separator when they have one, else before the button that doesn't fit.
int CToolBar::WrapToWidth(int width) {
    int x = 0, rows = 1, last = -1, separator = -1;
    for (TBBUTTON& button : m_buttons) button.fsState &= ~TBSTATE_WRAP;
    for (int i = 0; i < GetButtonCount(); ++i) {
        const TBBUTTON& button = m_buttons[size_t(i)];
        if (IsHidden(button)) continue;
        const bool free = IsSeparator(button) && !button.idCommand;
        if (!free && x > 0 && x + WidthOf(i) > width) {
            const int end = separator >= 0 ? separator : last;
            m_buttons[size_t(end)].fsState |= TBSTATE_WRAP;
            ++rows;
            x = 0;
            for (int k = end + 1; k < i; ++k)
                if (!IsHidden(m_buttons[size_t(k)])) x += WidthOf(k);
            separator = -1;
        }
        x += WidthOf(i);
        last = i;
        if (free) separator = i;
    }
    Arrange();
    return rows;
}

void CToolBar::Arrange() {
    int x = 0, y = 0;
    for (int i = 0; i < GetButtonCount(); ++i) {
        const TBBUTTON& button = m_buttons[size_t(i)];
        Extras& extras = m_extras[size_t(i)];
        if (IsHidden(button)) {
            extras.rect = {};
            continue;
        }
        const int width = WidthOf(i);
        extras.rect = {CPoint{x, y}, CSize{width, m_buttonSize.cy}};
        if (extras.control && extras.control->m_hWnd) {
            const int height = std::min(extras.control->GetWindowRect().Height(), m_buttonSize.cy);
            extras.control->MoveWindow(x, y + (m_buttonSize.cy - height) / 2, width, height);
        }
        x += width;
        if (!(button.fsState & TBSTATE_WRAP)) continue;
        y += m_buttonSize.cy + (IsSeparator(button) && !button.idCommand ? width : 0); // it lies between two rows then
        if (IsSeparator(button) && !button.idCommand) extras.rect = {0, y - width, 32767, y};
        x = 0;
    }
}

CSize CToolBar::Size() const {
    CSize size;
    for (size_t i = 0; i < m_extras.size(); ++i) {
        const CRect& rect = m_extras[i].rect;
        size.cy = std::max(size.cy, rect.bottom);
        if (rect.right < 32767) size.cx = std::max(size.cx, rect.right);
    }
    return size;
}

bool CToolBar::GetItemRect(int index, CRect& rect) const {
    if (!Has(index) || IsHidden(m_buttons[size_t(index)])) return false;
    rect = m_extras[size_t(index)].rect;
    return true;
}

int CToolBar::HitTest(CPoint point) const {
    for (int i = 0; i < GetButtonCount(); ++i)
        if (!IsSeparator(m_buttons[size_t(i)]) && m_extras[size_t(i)].rect.PtInRect(point)) return i;
    return -1;
}

bool CToolBar::HostControl(int index, CWnd& control, int width) {
    if (!Has(index)) return false;
    TBBUTTON& button = m_buttons[size_t(index)];
    button.idCommand = control.GetDlgCtrlID();
    button.fsStyle = TBSTYLE_SEP;
    button.iBitmap = width;
    m_extras[size_t(index)].control = &control;
    Changed(index, true);
    return true;
}

CSize CToolBar::CalcFixedLayout(BOOL stretch, BOOL horizontal) {
    return CalcDynamicLayout(-1, DWORD(stretch ? UINT(LM_STRETCH) : 0U) | (horizontal ? DWORD(LM_HORZ | LM_HORZDOCK) : DWORD(LM_VERTDOCK)));
}

CSize CToolBar::CalcDynamicLayout(int length, DWORD mode) {
    const bool horizontal = mode & LM_HORZ;
    CRect inside;
    CalcInsideRect(inside, horizontal);
    const CSize border{inside.left - inside.right, inside.top - inside.bottom};
    std::vector<BYTE> before;
    for (const TBBUTTON& button : m_buttons) before.push_back(button.fsState);
    if (!(m_dwStyle & CBRS_SIZE_FIXED)) {
        int width = horizontal ? 32767 : 0;
        if (mode & LM_MRUWIDTH)
            width = int(m_nMRUWidth);
        else if (length >= 0 && !(mode & (LM_HORZDOCK | LM_VERTDOCK | LM_LENGTHY)))
            width = length - border.cx;
        WrapToWidth(width);
    }
    CSize size = Size();
    if (mode & LM_COMMIT) {
        if (IsFloating()) m_nMRUWidth = UINT(std::max(size.cx, 1));
        Invalidate();
    } else { // only measured
        for (size_t i = 0; i < before.size(); ++i) m_buttons[i].fsState = before[i];
        Arrange();
    }
    size = {size.cx + border.cx, size.cy + border.cy};
    if (mode & LM_STRETCH) (horizontal ? size.cx : size.cy) = 32767;
    return size;
}

// ---- Painting

static void DrawPicture(QPainter& painter, const CBitmap& bitmap, const QRect& box, bool enabled) {
    const QImage picture = bitmap.Image()->Header();
    painter.setOpacity(enabled ? 1 : 0.35);
    painter.drawImage(box.center() - QPoint((bitmap.Size().cx - 1) / 2, (bitmap.Size().cy - 1) / 2), picture);
    painter.setOpacity(1);
}

void CToolBar::OnPaint() {
    CPaintDC dc(this);
    const UiColors& c = Colors();
    SurfacePainter painter(static_cast<SurfacePeer&>(*Peer()), dc.m_rcPaint);
    const CRect& box = dc.m_rcPaint;
    painter->fillRect(box.left, box.top, box.Width(), box.Height(), c.window); // the box may hold more than has been erased
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setFont(InterfaceFont());
    for (int i = 0; i < GetButtonCount(); ++i) {
        const TBBUTTON& button = m_buttons[size_t(i)];
        const Extras& extras = m_extras[size_t(i)];
        if (IsHidden(button) || extras.control) continue;
        const CRect& r = extras.rect;
        const QRect box(r.left, r.top, std::min(r.Width(), GetClientRect().Width()), r.Height());
        if (IsSeparator(button)) {
            if (button.fsState & TBSTATE_WRAP)
                painter->fillRect(box.left() + 4, box.center().y(), box.width() - 8, 1, c.line);
            else if (!button.idCommand)
                painter->fillRect(box.center().x(), box.top() + 4, 1, box.height() - 8, c.line);
            continue;
        }
        const bool enabled = button.fsState & TBSTATE_ENABLED, down = (button.fsState & TBSTATE_PRESSED) || (m_pressed == i && m_hot == i);
        const bool on = button.fsState & (TBSTATE_CHECKED | TBSTATE_INDETERMINATE), hot = m_hot == i && enabled;
        if (on || down || hot) {
            painter->setPen(Qt::NoPen);
            painter->setBrush(on ? hot ? Mix(c.checkedTool, c.accent, 0.10) : c.checkedTool : Mix(c.window, c.text, down ? 0.14 : 0.07));
            painter->drawRoundedRect(QRectF(box).adjusted(1, 1, -1, -1), look::kRadius, look::kRadius);
        }
        const CBitmap* picture = extras.bitmap.IsValid() ? &extras.bitmap : m_images.Image(button.iBitmap);
        if (extras.text.empty()) {
            if (picture && picture->IsValid()) DrawPicture(*painter, *picture, box, enabled);
            continue;
        }
        const int left = picture ? m_imageSize.cx + kTextGap : 0;
        if (picture) DrawPicture(*painter, *picture, QRect(box.left() + kTextGap, box.top(), m_imageSize.cx, box.height()), enabled);
        painter->setPen(enabled ? c.text : c.disabledText);
        painter->drawText(box.adjusted(kTextGap + left, 0, -kTextGap, 0), Qt::AlignVCenter | Qt::AlignLeft, ToQt(extras.text));
    }
}

void CToolBar::OnSize(UINT kind, int cx, int cy) {
    CControlBar::OnSize(kind, cx, cy);
    Arrange();
    Invalidate();
}

// ---- Mouse

std::string CToolBar::GetTipText(int index) const { return CommandTip(GetItemID(index)); }

void CToolBar::SetHot(int index) {
    const int old = std::exchange(m_hot, index);
    if (old == index) return;
    for (int i : {old, index})
        if (Has(i)) InvalidateRect(m_extras[size_t(i)].rect);
    if (m_dwStyle & CBRS_TOOLTIPS) SetTip(*this, Has(index) ? GetTipText(index) : "");
    if ((m_dwStyle & CBRS_FLYBY) && m_frame) {
        constexpr UINT kIdleMessage = 57345;
        m_frame->SetMessageText(Has(index) ? GetItemID(index) : kIdleMessage);
    }
}

void CToolBar::OnMouseMove(UINT flags, CPoint point) {
    CControlBar::OnMouseMove(flags, point);
    const int index = HitTest(point);
    if (index >= 0) TrackMouseLeave();
    SetHot(m_pressed < 0 || m_pressed == index ? index : -1);
}

void CToolBar::OnMouseLeave() {
    CControlBar::OnMouseLeave();
    if (m_pressed < 0) SetHot(-1);
}

void CToolBar::OnLButtonDown(UINT flags, CPoint point) {
    const int index = HitTest(point);
    if (index < 0) return CControlBar::OnLButtonDown(flags, point); // drags the bar
    if (m_frame) OnUpdateCmdUI(m_frame, TRUE); // the window that he has just clicked may allow it, and no idle moment has come since
    if (!(m_buttons[size_t(index)].fsState & TBSTATE_ENABLED)) return;
    m_pressed = index;
    SetHot(index);
    SetCapture();
    InvalidateRect(m_extras[size_t(index)].rect);
}

void CToolBar::OnLButtonUp(UINT flags, CPoint point) {
    if (m_pressed < 0) return CControlBar::OnLButtonUp(flags, point);
    const int index = std::exchange(m_pressed, -1);
    const HWND self = m_hWnd;
    ReleaseCapture();
    if (FromWindowHandle(self) != this) return;
    SetHot(HitTest(point));
    if (!Has(index)) return;
    InvalidateRect(m_extras[size_t(index)].rect);
    if (HitTest(point) == index && m_frame) m_frame->SendMessage(WM_COMMAND, GetItemID(index));
}

void CToolBar::OnCaptureChanged(CWnd* next) {
    CControlBar::OnCaptureChanged(next);
    if (Has(std::exchange(m_pressed, -1))) Invalidate();
}

void CToolBar::OnSysColorChange() {
    CControlBar::OnSysColorChange();
    LoadPictures();
}

// ---- State

namespace {
class ToolState : public CCmdUI {
public:
    ToolState(CToolBar& bar, int index) : m_bar(bar) { m_nIndex = UINT(index), m_nID = bar.GetItemID(index); }
    void Enable(BOOL on) override {
        CCmdUI::Enable(on);
        m_bar.EnableButton(m_nID, on);
    }
    void SetCheck(int state) override {
        m_bar.CheckButton(m_nID, state == 1);
        SetBit(m_bar, m_nID, TBSTATE_INDETERMINATE, state == 2);
    }
    void SetRadio(BOOL on) override { SetCheck(on != 0); }

private:
    CToolBar& m_bar;
};
} // namespace

void CToolBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    for (int i = 0; i < GetButtonCount(); ++i) {
        if (IsSeparator(m_buttons[size_t(i)]) || IsHidden(m_buttons[size_t(i)])) continue;
        ToolState state(*this, i);
        const bool asked =
            OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state) || target->OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state);
        if (!asked) state.SetCheck(0);
        if (state.m_enableChanged || (!asked && !disableIfNoHandler)) continue;
        CCmdInfo info;
        state.Enable(asked || target->OnCmdMsg(state.m_nID, CN_COMMAND, nullptr, &info));
    }
    UpdateDialogControls(target, disableIfNoHandler);
}
