// The newest bars or ticks in a record set's window, as many as are wanted, as the lines of a text file. Bars without trades are left out.
#pragma once
#include "ravolt/base/TableWriter.h"
#include "ravolt/export/ExportFileDialog.h"

class TRecordSet;

TableWriter WriteRecordTable(const TRecordSet& set, bool ticks, const ExportOptions& options);
int CountExportedRecords(const TRecordSet& set, bool ticks, const ExportOptions& options);
