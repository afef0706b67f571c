#pragma once
// Collects the layouts of chosen parts into one buffer for the floor-plan program. Results are `PlsResultCode`s.

#include "plslink/records.h"

class CPLSRecorder
{
public:
    void BeginRecord() { m_records.clear(); }
    /// A part that is added again keeps its latest layout only, at the end.
    void AddPartsInfo(int part);
    int DeletePartsInfo(int part);
    QByteArray GetRecordData() const { return recordData(m_records); }

private:
    CPLSPartsInfoList m_records;
};

// The same on the program's one recorder, which lives from Init to Term; for other programs of the suite.
void PLSRecorder_Init();
void PLSRecorder_Term();
int PLSRecorder_BeginRecord();
int PLSRecorder_AddPartsInfo(int part);
int PLSRecorder_DeletePartsInfo(int part);
int PLSRecorder_EndRecord();
/// Gives the buffer's length.
int PLSRecorder_GetRecordData(QByteArray &buffer);
int PLSRecorder_ReleaseRecordData(QByteArray &buffer);
