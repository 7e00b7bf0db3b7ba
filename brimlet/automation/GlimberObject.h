// A document as another program holds it. Owned by the automation server, which ends it once it is released and not busy.
#pragma once
#include "brimlet/automation/Classes.h"

class GlimberObject final : public CDispatch {
public:
    GlimberObject(const ObjectClass& objectClass, CGlimberDocTemplate& docTemplate, std::function<void()> released);

    std::optional<int32_t> IdOfName(const std::string& name) override { return m_members.IdOfName(name); }
    DispatchResult Invoke(int32_t id, Access access, std::span<const CVariant> arguments) override;
    bool Supports(const std::string& interfaceId) override { return interfaceId == m_class.interfaceId; }
    void OnReleased() override;

    bool IsReleased() const { return m_released; }
    bool IsBusy() const; // in a call, or under a dialog that works on its document
    void End();          // a window among the user's stays, and is his from now on

private:
    DispatchTable Verbs();
    DispatchResult Embed();
    DispatchResult Show();
    DispatchResult SetSize(CSize size);
    CVariant Extent() const;
    DispatchResult Command(ObjectCommand command);

    const ObjectClass& m_class;
    CGlimberDoc* m_document; // null after the end
    const DispatchTable m_members, m_verbs;
    std::function<void()> m_onReleased;
    CSize m_size; // of the embedded view, in pixels
    int m_calls = 0;
    bool m_released = false;
};
