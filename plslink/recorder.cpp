/*
 * Keeps a list of part layouts and hands it out as one buffer. The free functions pass their calls
 * on to a single recorder, and those that give a result answer `PlsNotInitialised` outside
 * `PLSRecorder_Init()` and `PLSRecorder_Term()`.
 */
#include "plslink/recorder.h"

#include "plslink/collector.h"

void CPLSRecorder::AddPartsInfo(int part)
{
    DeletePartsInfo(part);
    m_records.push_back(CPLSPartsInfoCollector::CollectPartsLayout(part, 0));
}

int CPLSRecorder::DeletePartsInfo(int part)
{
    const auto isOfPart = [part](const PartsRecord &record) {
        // `std::get` would throw for another kind of record, but `AddPartsInfo()` puts in layouts
        // only.
        return std::get<CPLSPartsLayout>(record).info.PartsIdx == part;
    };
    return std::erase_if(m_records, isOfPart) > 0 ? PlsDone : PlsPartNotFound;
}

static std::optional<CPLSRecorder> recorder;

// A second call starts again with an empty recorder.
void PLSRecorder_Init() { recorder.emplace(); }

void PLSRecorder_Term() { recorder.reset(); }

int PLSRecorder_BeginRecord()
{
    if (recorder)
        recorder->BeginRecord();
    return PLSRecorder_EndRecord();
}

int PLSRecorder_AddPartsInfo(int part)
{
    if (recorder)
        recorder->AddPartsInfo(part);
    return PLSRecorder_EndRecord();
}

int PLSRecorder_DeletePartsInfo(int part) { return recorder ? recorder->DeletePartsInfo(part) : PlsNotInitialised; }

int PLSRecorder_EndRecord() { return recorder ? PlsDone : PlsNotInitialised; }

int PLSRecorder_GetRecordData(QByteArray &buffer)
{
    return recorder ? int((buffer = recorder->GetRecordData()).size()) : PlsNotInitialised;
}

int PLSRecorder_ReleaseRecordData(QByteArray &buffer)
{
    // Releasing a buffer twice gives `PlsInvalid`, as the first call leaves it null.
    return std::exchange(buffer, {}).isNull() ? PlsInvalid : PlsDone;
}
