// Serves the two classes to other programs, and ends a program that runs only for them with its last object. Owned by the application.
#pragma once
#include "platform/core/include/Types.h"

#include <memory>
#include <vector>

class NewsProgram;
class GlimberObject;

class AutomationServer {
public:
    explicit AutomationServer(NewsProgram& program);
    ~AutomationServer();
    AutomationServer(const AutomationServer&) = delete;
    AutomationServer& operator=(const AutomationServer&) = delete;

    bool HasObjects() const { return !m_objects.empty(); }
    void EndIfUnused();

private:
    void SweepIn(UINT ms);
    void Sweep();
    void StopServing();

    NewsProgram& m_program;
    std::vector<std::shared_ptr<GlimberObject>> m_objects;
    UINT m_timer = 0;
};
