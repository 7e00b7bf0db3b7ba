// The plug-in around a kind of quote, bar set or tick set. The kind says which symbols it serves (`Serves`) and starts when it has its
// first listener (`Start`; false refuses the subscription). A kind with a `Key` is shared by subscriptions with equal keys and ends with
// its last listener; of any other, each subscription gets its own.
#pragma once
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/plugins/OwnedSets.h"

#include <tuple>

inline uintptr_t TracedAddress(const void* object) { return reinterpret_cast<uintptr_t>(object); }

// `Shared` is what every object gets from its plug-in, behind its own arguments.
template <class T, class... Shared> class PluginStore {
public:
    explicit PluginStore(ManagerServices& manager, Shared&... shared) : m_manager(manager), m_shared(shared...), m_sets(manager) {}

protected:
    static constexpr bool kIsShared = requires { &T::Key; };

    // `join` adds the subscriber to the object.
    template <class Join, class... Arguments> T* Subscribe(const std::string& key, Join join, Arguments&&... arguments) {
        if (!m_manager.GetQuoteMgr() || m_manager.IsStopping()) return nullptr;
        if (T* const shared = kIsShared ? m_sets.FindOpen(key) : nullptr) {
            join(*shared);
            return shared;
        }
        const auto make = [&](Shared&... shared) { return std::make_unique<T>(m_manager, arguments..., shared...); };
        T* const object = m_sets.Add(std::apply(make, m_shared), key);
        join(*object);
        if (object->Start()) return object;
        m_sets.Release(object);
        return nullptr;
    }

    template <class Listener> int Unsubscribe(T* object, Listener* listener) {
        if (!object) return 0;
        object->RemoveListener(listener);
        if (!kIsShared || object->GetListenerCount() == 0) m_sets.Release(object);
        return 1;
    }

    ManagerServices& m_manager;
    std::tuple<Shared&...> m_shared;
    OwnedSets<T> m_sets;
};

template <class Quote, class... Shared> class QuotePluginOf : public IQuotePlugin, protected PluginStore<Quote, Shared...> {
public:
    explicit QuotePluginOf(ManagerServices& manager, Shared&... shared) : PluginStore<Quote, Shared...>(manager, shared...) {}

    int CanHandleSymbol(const char* symbol) override { return symbol && Quote::Serves(symbol); }
    IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) override { return Add(symbol, listener, flags, false); }
    IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) override { return Add(symbol, listener, flags, true); }
    int UnsubscribeQuote(const char* symbol, IQuoteListener* listener) override {
        const auto isItsOwn = [&](const Quote& quote) { return quote.HasListener(listener); };
        return symbol && this->Unsubscribe(this->m_sets.FindByKey(symbol, isItsOwn), listener);
    }
    int UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) override { return this->Unsubscribe(this->m_sets.Find(quote), listener); }

private:
    IQuote* Add(const char* symbol, IQuoteListener* listener, int flags, bool snapshot) {
        if (!CanHandleSymbol(symbol) || (this->kIsShared && !listener)) return nullptr;
        return this->Subscribe(
            symbol, [&](Quote& quote) { quote.AddListener(listener, flags, snapshot); }, symbol);
    }
};

template <class Set, class... Shared> class BarSetPluginOf : public IBarSetPlugin, protected PluginStore<Set, Shared...> {
public:
    explicit BarSetPluginOf(ManagerServices& manager, Shared&... shared) : PluginStore<Set, Shared...>(manager, shared...) {}

    int CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) override { return symbol && Set::Serves(symbol, interval); }
    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener, IBarSubscriptionOptions* given) override {
        if (!CanHandleSymbol(symbol, interval)) return nullptr;
        BarSubscriptionOptions defaults;
        IBarSubscriptionOptions& options = given ? *given : defaults;
        std::string key;
        if constexpr (PluginStore<Set, Shared...>::kIsShared) {
            if (!listener) return nullptr;
            key = Set::Key(symbol, interval, options);
        }
        return this->Subscribe(
            key, [&](Set& set) { set.AddListener(listener); }, symbol, interval, options);
    }
    int UnsubscribeBars(IBarSet* set, IBarListener* listener) override { return this->Unsubscribe(this->m_sets.Find(set), listener); }
};

template <class Set, class... Shared> class TicSetPluginOf : public ITicSetPlugin, protected PluginStore<Set, Shared...> {
public:
    explicit TicSetPluginOf(ManagerServices& manager, Shared&... shared) : PluginStore<Set, Shared...>(manager, shared...) {}
    virtual ~TicSetPluginOf() = default;

    int CanHandleSymbol(const char* symbol) override { return symbol && Set::Serves(symbol); }
    ITicSet* SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* given) override {
        if (!CanHandleSymbol(symbol)) return nullptr;
        const TicSubscriptionOptions options(given);
        std::string key;
        if constexpr (PluginStore<Set, Shared...>::kIsShared) {
            if (!listener) return nullptr;
            key = Set::Key(symbol, options);
        }
        return this->Subscribe(
            key, [&](Set& set) { set.AddListener(listener); }, symbol, options);
    }
    int UnsubscribeTics(ITicSet* set, ITicListener* listener) override { return this->Unsubscribe(this->m_sets.Find(set), listener); }
};
