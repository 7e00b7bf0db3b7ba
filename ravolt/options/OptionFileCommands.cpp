// A montage's way into and out of files. Their formats are in OptionFiles.cpp.
#include "ECommon/GUtil.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/CaptionBarControl.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolListFile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/export/ExportFileDialog.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/sheet/SheetFiles.h"

#include <algorithm>

constexpr LayoutKind kContentFile{"Option Sheet Content", "opc"};

void EOptionView::BindFileCommands() {
    Bind(ID_EXPORT_DATA, [this] {
        std::string path = SafeFileName(m_title);
        ExportOptions options;
        if (!AskExportFile(this, ExportKind::Quotes, path, options)) return;
        if (ExportData(path, options.Separator()) && options.openInEditor) GUtil::OpenInNotepad(path);
    });
    Bind(ID_EXPORT_IMAGE, [this] { ExportViewImage(*GetParentFrame(), GridFont(), Colors().text, Colors().back); });
    Bind(ID_EXPORT_SYMBOLS, [this] { ExportSymbols(); });
    Bind(ID_EXPORT_QUOTE_FILE, [this] {
        std::string path;
        if (!AskFile(this, kContentFile, true, GetOptionsFolder(), path) || !ConfirmFileNotReadOnly(path)) return;
        SaveStream(path, "The option montage", [this](StreamData& stream) { SaveState(stream); });
    });
    Bind(ID_IMPORT_OPTION_FILE, [this] {
        if (std::string path; AskFile(this, kContentFile, false, GetOptionsFolder(), path)) ImportContentFile(path);
    });
}

// ---- Layouts and states

void EOptionView::SaveLayout(StreamData& stream) const { WriteOptionLayout(stream, GetLayout(), *m_pane); }

bool EOptionView::LoadLayout(StreamData& stream) {
    OptionLayout layout = GetLayout();
    std::unique_ptr<CSingleQuotePane> pane = MakePane();
    if (!ReadOptionLayout(stream, layout, *pane)) return false;
    pane->ChangeSymbol(m_pane->GetExpr(true));
    m_pane = std::move(pane);
    SetLayout(layout);
    RequestChain();
    return true;
}

void EOptionView::SaveState(StreamData& stream) const {
    const OptionRecord* row = IsCursorPlaced() ? CursorOption() : nullptr;
    const OptionState state{.layout = GetLayout(),
                            .link = m_link.m_nSymbolLink,
                            .underlying = m_pane->GetExpr(true),
                            .chosen = row ? row->GetExpr() : m_storedOption,
                            .chosenIsLatest = IsCursorLatest() || IsRowMeant(),
                            .lastDayOfChosen = row ? row->StoredLastDay() : m_lastDayOfStored};
    WriteOptionState(stream, state, *m_pane, m_chain);
}

bool EOptionView::MayReplace(const std::vector<OptionEntries<SheetRows::Row>>& entries) {
    std::string held;
    for (const auto& [underlying, rows] : m_chain.Entries()) {
        const auto isOfSame = [&](const auto& other) { return IsSameSymbol(other.underlying, underlying); };
        if (std::ranges::any_of(rows, &QuoteRecord::IsQuote) && std::ranges::any_of(entries, isOfSame))
            held += (held.empty() ? "" : ", ") + GetSymbolWithoutPrefix(underlying);
    }
    const std::string question = Format("This montage holds positions or comments in options on %s. Replace them by the file's?", held);
    return held.empty() || MessageBox(question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}

bool EOptionView::LoadState(StreamData& stream) {
    OptionState state{GetLayout(), m_link.m_nSymbolLink, m_pane->GetExpr(true)};
    std::unique_ptr<CSingleQuotePane> pane = MakePane();
    if (!ReadOptionState(stream, state, *pane, m_chain.Records())) return false;
    if (!MayReplace(state.entries)) return true;
    if (!state.entries.empty()) m_chain.ReplaceEntries(std::move(state.entries));
    m_pane = std::move(pane);
    m_link.m_nSymbolLink = state.link;
    if (m_linkButton) m_linkButton->SetState(state.link);
    SetLayout(state.layout);
    ChangeUnderlying(state.underlying);
    ResetView();
    m_storedOption = state.chosen;
    m_lastDayOfStored = state.lastDayOfChosen;
    if (!state.chosen.empty()) HoldCursor();
    if (!state.chosenIsLatest) DoubtCursor(Doubt::OtherSymbol);
    if (state.link != kLinkNever && !state.underlying.empty()) Frame().ShowExpressionInToolbar(state.underlying);
    return true;
}

void EOptionView::ImportContentFile(const std::string& path) {
    if (StreamData stream; !stream.Open(path, false) || !LoadState(stream))
        AfxMessageBox("This option file is missing or damaged:\n" + path, MB_ICONEXCLAMATION);
}

// ---- Lists and data

void EOptionView::ExportSymbols() {
    std::string path = SafeFileName(m_title);
    if (!AskSymbolListFile(this, true, path) || !SaveSymbolListFile(path, WriteSymbolList(m_chain.Records(), SymbolList::Symbols))) return;
    const std::string name = PathTail(path);
    m_title = name.substr(0, name.rfind('.'));
}

bool EOptionView::ExportData(const std::string& path, char separator) {
    PumpChanges(); // positions and sums then belong to the prices beside them
    return WriteOptionData(m_chain.Records(), m_columns.Fields(), separator).Save(path);
}
