// The lists of the expression bar's boxes: the usual intervals, and the symbols used last, which it keeps in a file.
#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Paths.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>

void ExpressionBar::FillIntervals() {
    CComboBox* box = IntervalBox();
    if (!box) return;
    const std::string typed = box->GetWindowText();
    int from = 0, to = 0;
    box->GetEditSel(from, to);
    box->ResetContent();
    for (const char* interval : kUsualIntervals) box->AddString(interval);
    if (typed.empty()) {
        box->SelectString(-1, "Daily");
        if (HasFocus(*box)) box->SetEditSel(0, -1); // behind a symbol's comma he is about to type the interval
    } else {
        box->SetWindowText(typed);
        box->SetEditSel(from, to);
    }
    RefreshWholeDay(box->GetWindowText());
}

void ExpressionBar::AddRecentSymbol(const std::string& symbol) {
    CComboBox* box = SymbolBox();
    if (!box || !Prefs().m_nMRUMax || symbol.empty()) return;
    const MapSymbol_FindTagOrChain mapped(symbol.c_str(), 1);
    const std::string text = mapped ? static_cast<const char*>(mapped) : symbol;
    int index = box->FindStringExact(-1, text);
    if (index < 0) {
        TrimRecentSymbols(Prefs().m_nMRUMax - 1);
        index = box->AddString(text);
    }
    box->SetItemData(index, pArkwellClient->GetServerETime().GetValue());
}

void ExpressionBar::TrimRecentSymbols(int most) {
    CComboBox* box = SymbolBox();
    if (!box) return;
    while (box->GetCount() > std::max(most, 0)) {
        int oldest = 0;
        for (int i = 1; i < box->GetCount(); ++i)
            if (box->GetItemData(i) < box->GetItemData(oldest)) oldest = i;
        box->DeleteString(oldest);
    }
}

bool ExpressionBar::DeleteListedSymbol(const MSG& message) {
    if (message.wParam != VK_DELETE || (message.message != WM_KEYDOWN && message.message != WM_KEYUP && message.message != WM_CHAR))
        return false;
    CComboBox* box = SymbolBox();
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (!box || !target || (target != box && !box->IsChild(target)) || !box->GetDroppedState()) return false;
    if (message.message == WM_KEYDOWN && box->GetCurSel() >= 0) box->DeleteString(box->GetCurSel());
    return true;
}

std::string ExpressionBar::SymbolListFile() { return PathJoin(GetUserFolder(), "MRUSymbolList.dat"); }

void ExpressionBar::LoadSymbolList(const std::string& path) {
    CComboBox* box = SymbolBox();
    StreamData stream;
    if (!box || !stream.Open(path, false)) return;
    stream.OpenBlock();
    for (int32_t count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        const std::string symbol = stream.GetString();
        const uint32_t stamp = stream.GetDWord();
        if (!symbol.empty()) box->AddItem(symbol, stamp);
    }
    stream.CloseBlock();
}

void ExpressionBar::SaveSymbolList(const std::string& path) const {
    const CComboBox* box = SymbolBox();
    if (!box) return;
    SaveStream(path, "The list of symbols", [&](StreamData& stream) {
        stream.OpenBlock();
        stream.PutLong(box->GetCount());
        for (int i = 0; i < box->GetCount(); ++i) {
            stream.PutString(box->GetLBText(i));
            stream.PutLong(int32_t(box->GetItemData(i)));
        }
        stream.CloseBlock();
    });
}
