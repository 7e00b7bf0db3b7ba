// Growable, keyed and text arrays with results in place of exceptions. New code uses the standard containers; these serve
// interfaces that speak of them.
#pragma once
#include "platform/core/include/Services.h"

#include <cstring>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#define EARRAY_CHECK(condition, result)                                                                                                    \
    if (!(condition)) {                                                                                                                    \
        ReportCheck(__FILE__, __LINE__, __func__, #condition);                                                                             \
        return result;                                                                                                                     \
    }

// New elements start as zeros. A refused call reports itself and changes nothing.
template <class T, class Arg = T, class Index = int> class EArray {
public:
    Index GetSize() const { return Index(m_items.size()); }
    bool IsEmpty() const { return m_items.empty(); }
    T GetAt(Index i) const { return m_items[size_t(i)]; }
    T& ElementAt(Index i) { return m_items[size_t(i)]; }
    T& operator[](Index i) { return m_items[size_t(i)]; }
    const T& operator[](Index i) const { return m_items[size_t(i)]; }
    auto begin() { return m_items.begin(); }
    auto end() { return m_items.end(); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

    bool SetSize(Index size) {
        EARRAY_CHECK(int64_t(size) >= 0, false)
        if (size == 0)
            m_items = {};
        else
            m_items.resize(size_t(size));
        return true;
    }
    bool SetAtGrow(Index i, Arg item) {
        EARRAY_CHECK(int64_t(i) >= 0, false)
        T copy = item; // the item may lie in this array
        if (i >= GetSize() && !SetSize(Index(i + 1))) return false;
        m_items[size_t(i)] = std::move(copy);
        return true;
    }
    Index Add(Arg item) {
        const Index i = GetSize();
        return SetAtGrow(i, item) ? i : Index(-1);
    }
    bool InsertAt(Index i, Arg item, Index count = 1) {
        EARRAY_CHECK(int64_t(i) >= 0, false)
        EARRAY_CHECK(count > 0, false)
        const T copy = item;
        if (i > GetSize()) m_items.resize(size_t(i));
        m_items.insert(m_items.begin() + ptrdiff_t(i), size_t(count), copy);
        return true;
    }
    void RemoveAt(Index i, Index count = 1) {
        EARRAY_CHECK(int64_t(i) >= 0 && int64_t(count) >= 0 && int64_t(i) + int64_t(count) <= int64_t(m_items.size()), )
        m_items.erase(m_items.begin() + ptrdiff_t(i), m_items.begin() + ptrdiff_t(i) + ptrdiff_t(count));
    }
    void RemoveAll() { m_items = {}; }
    bool Copy(const EArray& source) {
        EARRAY_CHECK(this != &source, false)
        m_items = source.m_items;
        return true;
    }

private:
    std::vector<T> m_items;
};

// Keeps the order of insertion; `compare` answers 0 for the element that has the key.
template <class T, class Key, class Index = int, class Extra = void*> class ESortedArray {
public:
    using Compare = int (*)(Key key, const T* element, Extra extra);
    explicit ESortedArray(Compare compare) : m_compare(compare) {}

    Index GetSize() const { return Index(m_items.size()); }
    T* GetAt(Index i) {
        EARRAY_CHECK(int64_t(i) >= 0 && i < GetSize(), nullptr)
        return &m_items[size_t(i)];
    }
    T* FindLinear(Key key, Index* index = nullptr, Extra extra = {}) {
        size_t i = 0;
        while (i < m_items.size() && m_compare(key, &m_items[i], extra) != 0) ++i;
        if (index) *index = Index(i);
        return i < m_items.size() ? &m_items[i] : nullptr;
    }
    // At `index`, else before a match when duplicates are allowed, else at the end. A match without that permission is the answer.
    Index Insert(Key key, const T& element, Index index = Index(-1), bool duplicates = false, Extra extra = {}) {
        if (index == Index(-1) && FindLinear(key, &index, extra) && !duplicates) return index;
        EARRAY_CHECK(int64_t(index) >= 0 && index <= GetSize(), Index(-1))
        m_items.insert(m_items.begin() + ptrdiff_t(index), element);
        return index;
    }
    void RemoveAt(Index i) {
        EARRAY_CHECK(int64_t(i) >= 0 && i < GetSize(), )
        m_items.erase(m_items.begin() + ptrdiff_t(i));
    }
    void RemoveAll() { m_items = {}; }

private:
    Compare m_compare;
    std::vector<T> m_items;
};

// Texts owned by the array; an empty slot reads as null.
template <class Index = int> class EStringArray {
public:
    Index GetSize() const { return Index(m_items.size()); }
    const char* GetAt(Index i) const { return m_items[size_t(i)] ? m_items[size_t(i)]->c_str() : nullptr; }
    const char* operator[](Index i) const { return GetAt(i); }
    bool SetSize(Index size) {
        EARRAY_CHECK(int64_t(size) >= 0, false)
        m_items.resize(size_t(size));
        return true;
    }
    bool SetAt(Index i, const char* text) {
        EARRAY_CHECK(int64_t(i) >= 0 && i < GetSize(), false)
        m_items[size_t(i)] = text ? std::make_unique<std::string>(text) : nullptr;
        return true;
    }
    bool SetAtGrow(Index i, const char* text) {
        EARRAY_CHECK(int64_t(i) >= 0, false)
        if (i >= GetSize()) SetSize(Index(i + 1));
        return SetAt(i, text);
    }
    Index Add(const char* text) {
        const Index i = GetSize();
        return SetAtGrow(i, text) ? i : Index(-1);
    }
    void RemoveAll() { m_items = {}; }

private:
    std::vector<std::unique_ptr<std::string>> m_items;
};

#undef EARRAY_CHECK
