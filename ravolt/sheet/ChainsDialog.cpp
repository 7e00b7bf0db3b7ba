#include "ravolt/sheet/ChainsDialog.h"

#include "platform/core/include/Letters.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/include/Edit.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/grid/ColorRows.h"
#include "ravolt/sheet/ExpirationPicker.h"

using namespace dlg;

namespace {

using Request = COptionSymbolSetRequest;
using Picker = COptionExpirationCheckedComboBox;

constexpr UINT kPicker = 1161, kStrikeMin = 1164, kStrikeMax = 1165;
constexpr const char* kKinds[] = {Request::kStockOptions, Request::kFutureOptions, Request::kFutures};
constexpr const char* kSides[] = {"[any]", "Puts", "Calls"};

const DlgRows& ChainRows() {
    using V = CDlgOptions1::Values;
    // clang-format off
    static const DlgRows rows = DlgRows{
        Group("Chain"),
            Text(1000, "Underlying or Futures Root:", &V::root).Size(180).Limit(63).Style(ES_UPPERCASE).Focus(),
            Choice(1068, "Chain Type:", &V::kind, {"Stock Options", "Future Options", "Futures"}),
            Custom(kPicker, [] { return std::make_unique<Picker>(); }, "Expiration:"),
            Text(kStrikeMin, "Strike Min:", &V::strikeMin).Limit(16),
            Text(kStrikeMax, "Strike Max:", &V::strikeMax).Limit(16),
            Choice(1067, "Type:", &V::side, {std::begin(kSides), std::end(kSides)}),
        Group("Place"),
            Radio(&V::mode, {{1245, kInsertionTexts[0]}, {1246, kInsertionTexts[1]}, {1247, kInsertionTexts[2]}})}
        + OkCancelRows();
    // clang-format on
    return rows;
}

// The first one when it is none of them.
int32_t IndexOf(std::span<const char* const> texts, const std::string& text) {
    const auto found = std::ranges::find_if(texts, [&](const char* offered) { return CompareNoCase(offered, text) == 0; });
    return found == texts.end() ? 0 : int32_t(found - texts.begin());
}

// A comma would begin the request's next field.
std::string AsField(const std::string& typed) { return Trim(typed.substr(0, typed.find(','))); }

std::string ShownStrike(const std::string& stored) { return stored.empty() ? "*" : stored; }

// A text without a digit, such as "*", means any strike.
std::string TakeStrike(CDataExchange& dx, UINT control) {
    std::string typed;
    DDX_Text(dx, control, typed);
    if (WithPlainLetters(typed).find_first_of("0123456789") == std::string::npos) return "";
    const std::string plain = PlainNumber(Trim(typed)).value_or("");
    if (!IsNumber(plain)) dx.Fail("Enter a strike price, or * for any." + MarksHint(typed));
    DDV_NoThousands(dx, control);
    return ParseDouble(plain) == 0 ? "" : plain;
}

} // namespace

void ProposeChain(Request& request, const std::string& symbol) {
    const auto parsed = ParseSymbol(symbol);
    const bool onFuture = parsed && parsed->kind == kSymbolFutureOption;
    const std::string underlying = onFuture ? parsed->root : StockOfOption(GetSymbolWithoutPrefix(symbol));
    request.m_root = underlying.empty() ? symbol : underlying;
    if (!underlying.empty()) request.m_kind = onFuture ? Request::kFutureOptions : Request::kStockOptions;
}

CDlgOptions1::CDlgOptions1(const Request& request, InsertionMode mode, CWnd* parent)
    : CDialog(1780, "Chains", ChainRows(), &m_values, parent), m_request(request), m_values{request.m_root,
                                                                                            ShownStrike(request.m_strikeMin),
                                                                                            ShownStrike(request.m_strikeMax),
                                                                                            IndexOf(kKinds, request.m_kind),
                                                                                            IndexOf(kSides, request.m_putCall),
                                                                                            mode} {}

BOOL CDlgOptions1::OnInitDialog() {
    const BOOL focus = CDialog::OnInitDialog();
    COptionExpirationData months;
    months.SetFromCode(m_request.m_expirations);
    auto& picker = *static_cast<Picker*>(GetDlgItem(kPicker));
    picker.InsertItems();
    picker.SetData(months);
    return focus;
}

void CDlgOptions1::DoDataExchange(CDataExchange& dx) {
    CDialog::DoDataExchange(dx);
    if (!dx.m_bSaveAndValidate) return;
    m_request.m_strikeMin = TakeStrike(dx, kStrikeMin);
    m_request.m_strikeMax = TakeStrike(dx, kStrikeMax);
}

void CDlgOptions1::OnOK() {
    if (!UpdateData(TRUE)) return;
    m_request.m_root = AsField(m_values.root);
    m_request.m_kind = kKinds[std::max(m_values.kind, 0)];
    if (m_request.m_kind == Request::kFutures) // of ES H7 those of ES
        m_request.m_root = m_request.m_root.substr(0, m_request.m_root.find(' '));
    m_request.m_expirations = static_cast<Picker*>(GetDlgItem(kPicker))->GetData().GetCode();
    m_request.m_putCall = kSides[std::max(m_values.side, 0)];
    CDialog::OnOK();
}
