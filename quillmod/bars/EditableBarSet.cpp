#include "quillmod/bars/EditableBarSet.h"

#include "quillmod/history/Bar.h"

EditableBarSet::EditableBarSet(ManagerServices& manager, IBarListener* firstListener, IBarEditContainer* container)
    : ForwardingBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_container(container) {
    manager.AddLiveSet(this);
    BarsetNotifier::AddListener(firstListener);
}

EditableBarSet::~EditableBarSet() {
    Close();
    delete Detach();
}

void EditableBarSet::Close() {
    m_manager.RemoveLiveSet(this);
    CloseNotifier();
}

void EditableBarSet::SetInnerSet(IBarSet* inner) {
    SetThreadModel(inner->IsSingleThreaded());
    SetInner(inner);
}

IBarSet* EditableBarSet::Detach() {
    IBarSet* const inner = GetInner();
    if (inner) inner->RemoveListener(this);
    SetInner(nullptr);
    return inner;
}

IBar* EditableBarSet::GetBar(int index) const {
    IBar* const bar = ForwardingBarSet::GetBar(index);
    IBarEditMap* const edits = bar && m_container ? m_container->GetEditMap(GetSymbol(), GetInterval(), GetMultiplier()) : nullptr;
    if (!edits || edits->IsEmpty()) return bar;
    const int32_t start = bar->GetStartTime();
    IBar* const edited = edits->FindBar(IBarSet::IsDWM(bar->GetInterval()) ? NormalizeBarTime(start, IBar::kDaily) : start);
    return edited ? edited : bar;
}
