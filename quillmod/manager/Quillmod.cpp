#include "quillmod/include/Quillmod.h"

#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"
#include "quillmod/base/Logging.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/InternalManager.h"

uint16_t Quillmod::Init(const char* application, uint16_t applicationId, const char* text, uint32_t versionDate, uint32_t flags) {
    if (!Environment::Get()) {
        RegisterLogFilters(); // first: the log tells which of the market tables are damaged
        GetLoggingManager().SetSink(std::make_unique<QuillmodEventLogger>(), 1);
        Environment::Set(std::make_unique<Environment>(application, applicationId, text, versionDate, flags));
        if (!Environment::Get()->Initialize()) {
            Environment::Set(nullptr);
            return 0;
        }
    }
    return Get16le(Environment::Get()->GetStartReply() + tolbrin::kStartReplyVersionAt);
}

Quillmod* Quillmod::CreateInstance(const char* name) {
    Environment* const environment = Environment::Get();
    return environment ? environment->CreateInstance(name ? name : "") : nullptr;
}

Quillmod* Quillmod::GetInstance(const char* name) {
    Environment* const environment = Environment::Get();
    return environment ? environment->GetInstance(name ? name : "") : nullptr;
}

void Quillmod::DestroyInstance(Quillmod* manager) {
    Environment* const environment = Environment::Get();
    if (auto* own = dynamic_cast<CInternalManager*>(manager); own && environment) environment->DestroyInstance(own);
}

void Quillmod::Shutdown() {
    if (!Environment::Get()) return;
    Environment::Get()->Shutdown();
    Environment::Set(nullptr);
}

const char* Quillmod::DT2S(DEPTHTYPE type) {
    switch (type) {
    case kLevel2: return "Level II";
    case kTotalView: return "TotalView";
    case kSingleBook: return "SingleBook";
    case kArca: return "Arca";
    case kRegionals: return "Regionals";
    }
    return "";
}
