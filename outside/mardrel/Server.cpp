// The library's front: what it tells about its services, and where queries come from.
#include "outside/mardrel/Newsroom.h"
#include "outside/mardrel/Query.h"
#include "platform/core/include/IniFile.h"

namespace mardrel {
namespace {

constexpr int kUsualRetryMs = 5000, kShortestRetryMs = 10;
constexpr std::u16string_view kKeysOfAllServices[] = {u"sym", u"kwd", u"kwd_cs", u"kwd_ww", u"days_back", u"max", u"all"};

class Server final : public NewsServer {
public:
    ~Server() override { Shutdown(); }

    // [Mardrel] Server=host:port names another market than the suite's own.
    int Initialize(std::u16string_view iniName) override {
        const std::string ini = From16(iniName);
        const int retryMs = std::max(GetPrivateProfileInt("Mardrel", "RetryMs", kUsualRetryMs, ini), kShortestRetryMs);
        return m_room->Open(GetPrivateProfileString("Mardrel", "Server", "", 0, ini), DWORD(retryMs)) ? 0 : -1;
    }
    void Shutdown() override { m_room->Close(); }
    void AddServiceSink(NewsServiceSink& sink) override { m_room->AddServiceSink(sink); }
    void RemoveServiceSink(NewsServiceSink& sink) override { m_room->RemoveServiceSink(sink); }
    std::shared_ptr<NewsQuery> CreateQuery() override { return m_room->NewQuery(); }

    std::shared_ptr<NewsQuery> OpenQuery(int32_t number) override {
        const std::lock_guard guard(m_room->lock);
        for (const auto& query : m_room->Queries())
            if (query->Number() == number) return query;
        return nullptr;
    }

    bool ServiceInfo(std::u16string_view name, std::u16string_view key, CVariant& out, ServiceQuestion question) const override {
        const auto answer = key == u"service" ? AboutServices(question) : AboutKey(ServiceNamed(name), key, question);
        if (answer) out = *answer;
        return answer.has_value();
    }

    std::u16string ServiceName(int32_t number) const override {
        const NewsServiceRecord* record = FindService(number);
        return std::u16string(record ? record->name : u"");
    }

    const NewsServiceRecord* FindService(int32_t number) const override {
        for (const Service& service : kServices)
            if (service.record.number == number) return &service.record;
        return nullptr;
    }

    const NewsServiceRecord* FindService(std::u16string_view name) const override {
        const Service* service = ServiceNamed(name);
        return service ? &service->record : nullptr;
    }

private:
    static CVariant AboutServices(ServiceQuestion question) {
        if (question == ServiceQuestion::Supported) return true;
        if (question == ServiceQuestion::Default) return From16(kServices[0].record.name);
        CVariant::Numbers numbers;
        for (const Service& service : kServices) numbers.push_back(service.record.number);
        return numbers;
    }

    std::optional<CVariant> AboutKey(const Service* service, std::u16string_view key, ServiceQuestion question) const {
        if (!service) return {};
        const bool hasChoices = (key == u"src" || key == u"cat") && service->onlySource.empty();
        if (question == ServiceQuestion::Supported && (hasChoices || std::ranges::count(kKeysOfAllServices, key))) return true;
        if (question != ServiceQuestion::Values || !hasChoices) return {};

        // Without the first row a choice could never be taken back.
        const std::lock_guard guard(m_room->lock);
        CVariant::TextTable choices = key == u"src" ? m_room->Facts().sources : m_room->Facts().categories;
        choices.insert(choices.begin(), {"", key == u"src" ? "All Sources" : "All Categories"});
        return choices;
    }

    const std::shared_ptr<Newsroom> m_room = std::make_shared<Newsroom>();
};

} // namespace
} // namespace mardrel

extern "C" int CreateServer(std::shared_ptr<NewsServer>* server) {
    if (!server) return -1;
    *server = std::make_shared<mardrel::Server>();
    return 0;
}
