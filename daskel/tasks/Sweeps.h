// What the disk tasks do to each stored record. Any of these may remove the record that it is given.
#pragma once

class CDBBase;
struct TaskGround;

namespace sweeps {

void Delete(const TaskGround& ground, CDBBase& record);
void NewDay(const TaskGround& ground, CDBBase& record); // clears what belongs to the old day, and drops what is stale or wanted by nobody
void DropUnwanted(const TaskGround& ground, CDBBase& record);
void CleanHeadline(const TaskGround& ground, CDBBase& record);
void CleanNewsAlert(const TaskGround& ground, CDBBase& record);
void Refresh(const TaskGround& ground, CDBBase& record);
void MarkOptions(const TaskGround& ground, CDBBase& record); // tells a stock's subscribers when it has gained or lost its options

} // namespace sweeps
