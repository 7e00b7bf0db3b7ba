// One update to all clients of a name, each in the form and coding that it reads.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Kinds.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/delivery/HeadlineCount.h"
#include "platform/core/include/Clock.h"

namespace {

// The blocks of one walk, each made when its first client comes.
class CodedBlocks {
public:
    explicit CodedBlocks(OutputForms& forms) : m_forms(forms) {}

    bool SendTo(CDkSockSv& client, OutputForms::Form form) {
        const Bytes flat = m_forms.Get(form);
        if (form == OutputForms::Extras) return client.SendShortUpdate(flat);
        const size_t plainLength = kRecordHeadSize + flat.size();
        if (NeedsHeadlineCount(flat, client)) {
            std::vector<uint8_t> own(flat.begin(), flat.end());
            UpdateHeadlineCount(own, client);
            own = Code(own, client.Coding());
            return client.SendUpdate(own, plainLength);
        }
        std::vector<uint8_t>& shared = m_blocks[form][client.Coding()];
        if (shared.empty()) shared = Code(flat, client.Coding());
        return client.SendUpdate(shared, plainLength);
    }

private:
    static std::vector<uint8_t> Code(Bytes flat, RecordCoding coding) {
        std::vector<uint8_t> block = MakeRecord(flat, 0, uint32_t(Now()));
        return coding == kPlain ? block : CodeBlock(block, coding);
    }

    OutputForms& m_forms;
    std::vector<uint8_t> m_blocks[OutputForms::Typed + 1][kImploded + 1];
};

bool HasFormatForExchange(uint32_t clientOptions, char recordLetter) {
    switch (recordLetter) {
    case 'A':
    case 'I': return clientOptions & kAskTypedIndices;
    case 'K':
    case 'L': return clientOptions & kAskTypedFunds;
    default: return clientOptions != 0;
    }
}

OutputForms::Form ChooseForm(const CDkSockSv& client, OutputForms& forms) {
    if (client.TakesExtras() && !forms.Get(OutputForms::Extras).empty()) return OutputForms::Extras;
    if (HasFormatForExchange(client.ClientOptions(), forms.recordLetter) && !forms.Get(OutputForms::Typed).empty())
        return OutputForms::Typed;
    return OutputForms::Main;
}

// A stored record is asked for again, so that the client gets its newest state; anything else waits as it is.
void QueueAgain(CDkSockSv& client, std::string_view name, OutputForms& forms, OutputForms::Form form) {
    if (forms.deliveryFlags & OutputForms::QueueAsData) {
        const Bytes data = forms.Get(form);
        client.QueueRequest({std::string(name), {}, {data.begin(), data.end()}});
    } else {
        client.AddRetry(forms.label.empty() ? name : forms.label);
    }
}

} // namespace

void CDkSocks::Output(std::string_view name, OutputForms& forms) {
    const ClientSet* set = FindSet(name);
    if (!set) return;
    const uint32_t flags = forms.deliveryFlags;
    const std::string wildcard = forms.chain ? ChainWildcard(name) : std::string();
    CodedBlocks blocks(forms);

    // No client leaves a set during the walk: one whose socket breaks is only marked.
    for (CDkSockSv* client : *set) {
        if (client->GetState() != CDkSockSv::State::Accepted) continue;
        if ((flags & OutputForms::OncePerUpdate) && client->lastUpdate == m_updateNumber) continue;
        if ((flags & OutputForms::NewsServersOnly) && !client->IsNewsServer()) continue;
        if (forms.chain && !client->Filters().Takes(wildcard, *forms.chain)) continue;
        if (!client->Rights().CanSend(forms.rights)) continue;
        const OutputForms::Form form = ChooseForm(*client, forms);
        if (forms.Get(form).empty()) continue;

        client->lastUpdate = m_updateNumber;
        if (blocks.SendTo(*client, form) || (flags & OutputForms::NeverQueue)) continue;
        if ((flags & OutputForms::AlwaysQueue) || Options().NeedsRetry(0, 1, flags & OutputForms::Traded))
            QueueAgain(*client, name, forms, form);
    }
}

void CDkSocks::OutputBlock(std::string_view name, Bytes block, const RecordRights& rights) {
    OutputForms forms(block);
    forms.rights = rights;
    forms.deliveryFlags |= OutputForms::QueueAsData;
    Output(name, forms);
}

void CDkSocks::CountRecordSent() {
    ++m_updateNumber;
    ++totals.recordsSent;
}

int CDkSocks::SendDelivery(std::string_view clientName, Bytes data, const ItemList& items) {
    CDkSockSv* client = FindClient(clientName);
    if (!client || client->GetState() != CDkSockSv::State::Accepted || data.size() < kRecordHeadSize) return 0;
    if (client->SendAnswer(data, items)) return 1;
    client->QueueRequest({"DELIVERY", items, {data.begin(), data.end()}});
    return -1;
}

int CDkSocks::SendStatusToAll(Bytes data) {
    for (const auto& [name, client] : m_clients)
        if (client->GetState() == CDkSockSv::State::Accepted) client->SendStatus(data);
    return GetConnectionCount();
}
