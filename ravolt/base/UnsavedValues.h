// What a full disk has refused, values of the profile and files of settings: it is kept here until there is room.
#pragma once
#include <functional>
#include <string>

class StreamData;

bool WriteOrKeepValue(const std::string& key, const std::string& name, const std::string& bytes);
// Without `what` the user isn't told.
bool SaveOrKeepStream(const std::string& path, const std::string& what, const std::function<void(StreamData&)>& write);
void RetryUnsavedValues();
