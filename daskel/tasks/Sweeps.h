// What the disk tasks do to each stored record. Any of these may remove the record that it is given.
#pragma once

class CDBBase;

namespace sweeps {

void Delete(CDBBase& record);
void NewDay(CDBBase& record); // clears what belongs to the old day, and drops what is stale or wanted by nobody
void DropUnwanted(CDBBase& record);
void CleanHeadline(CDBBase& record);
void CleanNewsAlert(CDBBase& record);
void Refresh(CDBBase& record);
void MarkOptions(CDBBase& record); // tells a stock's subscribers when it has gained or lost its options

} // namespace sweeps
