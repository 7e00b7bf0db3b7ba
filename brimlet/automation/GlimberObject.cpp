#include "brimlet/automation/GlimberObject.h"

#include "brimlet/automation/InPlaceFrame.h"
#include "brimlet/automation/Members.h"
#include "brimlet/documents/StoredFiles.h"
#include <functional>

namespace {

using Type = CVariant::Type;
using Arguments = DispatchMember::Arguments;

constexpr int kLargestSide = 16384, kPixelsPerInch = 96, kExtentPerInch = 2540;

} // namespace

GlimberObject::GlimberObject(const ObjectClass& objectClass, CGlimberDocTemplate& docTemplate, std::function<void()> released)
    : m_class(objectClass), m_document(static_cast<CGlimberDoc*>(docTemplate.CreateNewDocument())),
      m_members(MembersOf(objectClass.kind, m_document)), m_verbs(Verbs()), m_onReleased(std::move(released)) {
    m_document->m_bAutoDelete = FALSE;
    std::string title;
    docTemplate.GetDocString(title, CDocTemplate::WindowTitle);
    m_document->SetTitle(title);
}

DispatchTable GlimberObject::Verbs() {
    const auto verb = [](ObjectVerb id, const char* name, std::vector<DispatchMember::Parameter> parameters, auto call) {
        return Method(int32_t(id), name, std::move(parameters), call);
    };
    const auto onFile = [this](FileAccess access, void (CGlimberDoc::*work)(const std::string&)) {
        return [=, this](Arguments given) {
            const std::string path = *given[0].ToText();
            std::string failure = FailureOf(access, path, std::bind_front(work, m_document, path));
            std::ranges::replace(failure, '\n', ' ');
            return DispatchResult{.error = failure};
        };
    };
    return DispatchTable({
        verb(ObjectVerb::Describe, "describe", {}, [](Arguments) { return DispatchResult{DescribeTypeLibrary()}; }),
        verb(ObjectVerb::Load, "load", {{"the path", Type::Text}}, onFile(FileAccess::Load, &CGlimberDoc::LoadFile)),
        verb(ObjectVerb::Save, "save", {{"the path", Type::Text}}, onFile(FileAccess::Save, &CGlimberDoc::SaveFile)),
        verb(ObjectVerb::Embed, "embed", {}, [this](Arguments) { return Embed(); }),
        verb(ObjectVerb::Show, "show", {}, [this](Arguments) { return Show(); }),
        verb(ObjectVerb::SetSize, "size", {{"the width", Type::Int}, {"the height", Type::Int}},
             [this](Arguments given) {
                 return SetSize({*given[0].ToInt(), *given[1].ToInt()});
             }),
        verb(ObjectVerb::GetExtent, "extent", {}, [this](Arguments) { return DispatchResult{Extent()}; }),
        verb(ObjectVerb::Command, "command", {{"the number", Type::Int}},
             [this](Arguments given) { return Command(ObjectCommand(*given[0].ToInt())); }),
    });
}

DispatchResult GlimberObject::Invoke(int32_t id, Access access, std::span<const CVariant> arguments) {
    if (!m_document) return DispatchResult::Failure("the program is ending");
    ++m_calls;
    const DispatchResult result = (id < 0 ? m_verbs : m_members).Invoke(id, access, arguments);
    --m_calls;
    return result;
}

DispatchResult GlimberObject::Embed() {
    if (m_document->Frame() && !m_document->IsEmbedded()) return DispatchResult::Failure("the object is shown among the user's windows");
    m_document->Embed();
    return {};
}

// A script does this at any moment. From who works in another program it takes no keys, and in a frame of its own from nobody.
DispatchResult GlimberObject::Show() {
    const bool isMinimized = m_document->Frame() && m_document->Frame()->IsIconic();
    const int show = CWnd::GetActiveWindow() && (!m_document->IsEmbedded() || isMinimized) ? -1 : SW_SHOWNA;
    if (!m_document->Frame()) {
        if (m_document->IsEmbedded())
            CInPlaceFrame::Open(*m_document, m_size, show);
        else if (CFrameWnd* frame = m_document->GetDocTemplate()->CreateNewFrame(m_document))
            frame->InitialUpdateFrame(m_document, TRUE);
    }
    m_document->BringForward(show);
    return m_document->Frame() ? DispatchResult() : DispatchResult::Failure("the window cannot be made");
}

DispatchResult GlimberObject::SetSize(CSize size) {
    if (std::min(size.cx, size.cy) < 1 || std::max(size.cx, size.cy) > kLargestSide)
        return DispatchResult::Failure(Format("width and height must lie between 1 and %d", kLargestSide));
    m_size = size;
    if (auto* frame = dynamic_cast<CInPlaceFrame*>(m_document->Frame())) frame->SetViewSize(size);
    return {};
}

CVariant GlimberObject::Extent() const {
    return CVariant::Numbers{MulDiv(m_size.cx, kExtentPerInch, kPixelsPerInch), MulDiv(m_size.cy, kExtentPerInch, kPixelsPerInch)};
}

DispatchResult GlimberObject::Command(ObjectCommand command) {
    std::optional<int32_t> member;
    if (command == ObjectCommand::AppSettings) member = IdOfName("AppSettings");
    if (command == ObjectCommand::EditQuery) member = IdOfName("EditQuery");
    return member ? m_members.Invoke(*member, Access::Call, {}) : DispatchResult::Failure("the command is not supported");
}

// ---- Its end

void GlimberObject::OnReleased() {
    m_released = true;
    if (!m_document) return;
    m_document->Advise(nullptr);
    m_onReleased();
}

bool GlimberObject::IsBusy() const {
    const CFrameWnd* frame = m_document && m_document->IsEmbedded() ? m_document->Frame() : nullptr;
    return m_calls > 0 || (frame && (!frame->IsWindowEnabled() || frame->IsTracking()));
}

void GlimberObject::End() {
    CGlimberDoc* document = std::exchange(m_document, nullptr);
    document->m_bAutoDelete = TRUE;
    if (document->IsEmbedded() || !document->Frame()) document->OnCloseDocument();
}
