#include "daskel/delivery/TextDelivery.h"

#include "daskel/Daskel.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Kinds.h"
#include "daskel/base/Texts.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/subscriptions/Interest.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Paths.h"

namespace {

void SendMessageBlock(std::string_view group, const MessageRecord& message, std::initializer_list<std::string_view> names) {
    FlatBlockWriter block;
    if (!g_socks || !block.AddMessage(group, message)) return;
    for (std::string_view name : names) g_socks->OutputBlock(name, block.Block());
    g_socks->CountRecordSent();
}

} // namespace

void DeliverMessageRecord(std::string_view symbol, const MessageRecord& message) {
    if (g_dde) g_dde->PostDdeTopicUpdate(symbol, {.message = &message, .symbol = symbol});
    SendMessageBlock(symbol, message, {symbol, Contains(symbol, '*') ? ChainWildcard(symbol) + '(' : ""});
}

void DeliverTextRecord(std::string_view text, std::string_view symbol, int recordKind) {
    const std::string_view list = GetAllListName(recordKind);
    const std::string line(text);
    if (g_dde) {
        g_dde->PostDdeTopicUpdate(symbol, {.text = &line});
        if (list != symbol) g_dde->PostDdeTopicUpdate(list, {.text = &line});
    }
    if (recordKind == kFileList)
        SendMessageBlock(list, {MessageRecord::FileNotice, Options().url + PathTail(text)}, {list});
    else
        SendMessageBlock(list, {MessageRecord::Text, line}, {list});
}
