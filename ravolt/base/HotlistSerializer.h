// Lets one quote sheet at a time fill itself from a hot list.
#pragma once

class MyHotlistSerializer {
public:
    explicit MyHotlistSerializer(const void* owner) : m_owner(owner) {}
    ~MyHotlistSerializer() { Release(); }
    MyHotlistSerializer(const MyHotlistSerializer&) = delete;
    MyHotlistSerializer& operator=(const MyHotlistSerializer&) = delete;
    bool TryAcquire();
    void Release();

private:
    const void* m_owner;
};
