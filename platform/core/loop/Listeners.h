// Functions that want to hear of something. They may come and leave while they are being called.
#pragma once
#include <functional>
#include <memory>
#include <vector>

template <class F> class Listeners {
public:
    int Add(std::function<F> function) {
        m_list.push_back(std::make_shared<Listener>(Listener{++m_last, std::move(function)}));
        return m_last;
    }
    void Remove(int id) {
        std::erase_if(m_list, [id](const auto& l) { return l->id == id && (l->gone = true); });
    }
    void Clear() { m_list.clear(); }
    bool IsEmpty() const { return m_list.empty(); }

    // `call` gets each function in turn and answers whether to go on.
    template <class Call> void Walk(Call call) const {
        if (m_list.empty()) return;
        const auto list = m_list;
        for (const auto& listener : list)
            if (!listener->gone && !call(listener->function)) return;
    }

private:
    struct Listener {
        int id;
        std::function<F> function;
        bool gone = false;
    };
    std::vector<std::shared_ptr<Listener>> m_list;
    int m_last = 0;
};
