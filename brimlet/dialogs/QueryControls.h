// What the filter bar, the query page and the word lists do alike with their controls.
#pragma once
#include "brimlet/base/Settings.h"
#include "brimlet/dialogs/ComboTree.h"
#include "brimlet/query/ServiceLists.h"
#include "platform/ui/include/DlgRows.h"

constexpr int kSmallButtonWidth = 30, kChoiceListWidth = 280;
constexpr int32_t kLeastDaysBack = 1; // 0 would list only what is still to come

DlgRow CategoryRow(UINT id, const std::string& label); // makes a CComboTree
DlgRow DaysBackRow(UINT id, const std::string& label);

CComboBox& ComboOf(const CWnd& dialog, UINT id);
CComboTree& TreeOf(const CWnd& dialog, UINT id);
void SelectField(const CWnd& dialog, UINT id); // so that what is typed replaces its text
void TypeBehindList(const CWnd& dialog, UINT closed, UINT symbols, UINT keywords);
void SetButtonPicture(const CWnd& dialog, UINT id, const char* picture);

// Blanks part typed keywords, except in quotation marks. A query parts them by commas.
std::string KeywordsOfTyped(const std::string& typed);
std::string TypedKeywords(const std::string& keywords);

void FillHistory(CComboBox& box, const std::string& service, HistoryField field); // what is typed stays, and the mark in it
void FillCategories(CComboTree& tree, const ServiceLists& service);

// An entry reads "Market Wire (MW)".
void FillSources(CComboBox& box, const ServiceLists& service);
std::optional<std::string> SelectedSource(const CComboBox& box);
bool SelectSource(CComboBox& box, const std::string& code); // false, and no change, when it isn't listed
