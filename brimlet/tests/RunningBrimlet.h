// The news program inside a test, with its main frame shown, on news that the test sends. It starts with a fresh profile and no marks.
#pragma once
#include "brimlet/app/GlimberApplication.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/documents/HeaderDoc.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/ScriptedNews.h"

inline bool Soon(const std::function<bool()>& state) { return PumpFor(30000, state); }

class RunningBrimlet {
public:
    static constexpr char kAllHeadlines[] = "!all='-1' max='-1' hours_back='24'";

    RunningBrimlet() {
        CRegKey::DeleteTree(kRegUser, Profile().Path());
        DeleteFile(AppDataFolder(AppData::Local) + "mardrel/marks.dat");
        Start();
    }
    ~RunningBrimlet() { End(); }

    bool Start(const std::vector<std::string>& arguments = {}) {
        SetIdleHandler([this] { app->OnIdle(0); }); // bars and the indicator follow there
        return app.emplace().Start(arguments);
    }
    void End() {
        SetIdleHandler({});
        if (app) app->ExitInstance();
        app.reset();
    }

    // Opens a list and waits until its history stands in it.
    CHeaderDoc* OpenList(const std::string& itemName = kAllHeadlines) {
        auto* document = dynamic_cast<CHeaderDoc*>(app->Documents().OpenDocumentFile(itemName));
        return document && Settle(*document) ? document : nullptr;
    }

    // Waits until the query has its history and the document has heard all that the library has told so far.
    bool Settle(CGlimberDoc& document) {
        struct Echo final : NewsServiceSink {
            void OnServiceAdded(int32_t) override {}
            void OnServiceRemoved(int32_t) override {}
            void OnServiceChanged(std::u16string_view, QueryState) override {
                PostFunction([heard = heard] { *heard = true; });
            }
            std::shared_ptr<bool> heard = std::make_shared<bool>();
        } echo;
        if (!Soon([&] { return document.Link().State() == QueryState::Connected && !document.Link().IsDownloading(); })) return false;
        app->Server()->AddServiceSink(echo); // its first notice comes behind all earlier ones
        const bool heard = Soon([&] { return *echo.heard; });
        app->Server()->RemoveServiceSink(echo);
        return heard;
    }

    ScriptedNews news;
    std::optional<CGlimberApplication> app;
};
