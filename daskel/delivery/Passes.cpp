// The work that clients have waiting (requests, retries, lists), done a little in every tick.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkList.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/delivery/LocalCommands.h"

namespace {

constexpr int kRelaysRequests = 1, kSecondServer = 2; // the option MIDLDM
constexpr int kLeastListBudget = 5, kSecondServerListFactor = 5, kSecondServerRequestFactor = 3;
constexpr int kFreeEmptySteps = 99;
constexpr size_t kRequestsBeforeRetries = 2, kMulticastRequestsBeforeRetries = 1000;

// The members of a chain come from the data server, and so does its end.
bool EndComesFromServer(std::string_view list) {
    return Contains(list, '*') && (Options().midLdm == kRelaysRequests || (Options().CanAskServer() && Options().midLdm == 0));
}

} // namespace

int CDkSocks::Pace() const { return m_home.db.TimerStep(); }

bool CDkSocks::ServeRequest(std::string_view text, CDkSockSv& client, const ItemList& items) {
    const CND& db = m_home.db;
    const auto mayGet = [&](const CDBBase& record) { return client.Rights().CanSendRecord(db.tables, record); };
    if (const int length = db.AnswerSymbolRequest(text, m_answer, client.AnswerFlags(), mayGet); length > 0)
        return client.SendAnswer(std::span(m_answer).first(size_t(length)), items);
    if (!Contains(text, "VESKCOMMAND_")) return true;
    const std::vector<uint8_t> answer = RunCommand(text, client);
    return answer.empty() || client.SendAnswer(answer, items);
}

void CDkSocks::SendCommandToSubscribers(std::string_view symbol, std::string_view command) {
    for (CDkSockSv* client : CopyOfSet(symbol)) client->RequestImage(std::string(command));
}

void CDkSocks::OutputRequests(int leastBudget) {
    const ClientSet clients = CopyOfSet(kRequestClients);
    if (clients.empty()) return;
    const int share = Options().midLdm == kSecondServer ? Pace() * kSecondServerRequestFactor : Pace() / int(clients.size());
    for (CDkSockSv* client : clients) {
        for (int budget = std::max(share, leastBudget); budget > 0 && client->FirstRequest(); --budget) {
            const CReqRec& request = *client->FirstRequest();
            if (!(request.data.empty() ? ServeRequest(request.text, *client, request.items)
                                       : client->SendAnswer(request.data, request.items)))
                break;
            client->PopRequest();
        }
        client->ResumeInput();
    }
}

void CDkSocks::OutputRetrys(int leastBudget) {
    const ClientSet clients = CopyOfSet(kRetryClients);
    for (CDkSockSv* client : clients) {
        if (client->RequestCount() >= (Options().multicast ? kMulticastRequestsBeforeRetries : kRequestsBeforeRetries)) continue;
        for (int budget = std::max(Pace() / int(clients.size()), leastBudget); budget > 0 && client->FirstRetry(); --budget) {
            if (Options().linked && Options().midLdm == kRelaysRequests)
                m_home.host.QueueRelayed(*client->FirstRetry());
            else if (!ServeRequest(*client->FirstRetry(), *client))
                break;
            client->PopRetry();
        }
    }
}

void CDkSocks::OutputLists() {
    const ClientSet clients = CopyOfSet(kListClients);
    if (clients.empty()) return;
    int budget = Options().noFastList ? kLeastListBudget / int(clients.size()) : Pace();
    if (Options().midLdm == kSecondServer) budget *= kSecondServerListFactor;
    for (CDkSockSv* client : clients) ServeList(*client, std::max(budget, kLeastListBudget));
}

// A record is taken only while nothing waits to be sent, so there is always room for it.
void CDkSocks::ServeList(CDkSockSv& client, int budget) {
    CDkList& lists = client.Lists();
    int freeSteps = kFreeEmptySteps;
    while (budget > 0 && !lists.IsEmpty() && !client.IsWaitingForSend() && client.GetState() == CDkSockSv::State::Accepted) {
        const CDkList::Request& request = lists.First();
        const CDkList::Step step = lists.GetNext(client, m_answer);
        if (step.ended) {
            if (!EndComesFromServer(request.text)) client.RequestImage("MESSAGE_ENDOFDATA," + request.text, request.items);
            return client.FinishList();
        }
        if (step.length > 0) {
            client.SendAnswer(std::span(m_answer).first(size_t(step.length)), request.items);
            client.SendOptionRecord(step.symbol, request.items);
        }
        if (step.length > 0 || freeSteps-- <= 0) --budget;
    }
}
