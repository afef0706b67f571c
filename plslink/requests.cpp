#include "plslink/requests.h"

#include "plslink/collector.h"
#include "plslink/recorder.h"

std::optional<PartsRecord> CPLS3DInfoRequester::GetPartsInfo(int infoType, int key)
{
    // Network ids of the floor plan's own objects are negative, so only -1 stands for any.
    const auto found = std::ranges::find_if(m_responses, [&](const CPLS3DInfoRes &response) {
        return (key == -1 || key == response.info.PartsNWID) &&
               (infoType < 0 || infoType == GetInfoType(response.record));
    });
    if (found == m_responses.end())
        return {};
    PartsRecord record = std::move(found->record);
    m_responses.erase(found);
    return record;
}

int CPLS3DInfoResponder::ProcessRequest(const CPLS3DInfoReq &request)
{
    using namespace CPLSPartsInfoCollector;
    const auto [part, nwid, kind] = request.info;
    if (kind == RequestDefine) {
        m_responses.push_back({{-1, part, kind}, CollectPartsDefine(part)}); // found again by the part's index
    } else if (kind == Request3DData) {
        m_responses.push_back({{part, 0, kind}, CollectParts3DData(part)});
    } else if (kind == RequestLayout) {
        m_responses.push_back({request.info, CollectPartsLayout(part, nwid)});
    } else if (kind == RequestSymbol) {
        const auto symbol = CollectPartsSymbol(part, nwid, request.mode);
        if (!symbol)
            return PlsPartNotFound;
        m_responses.push_back({request.info, *symbol});
    } else {
        return PlsInvalid;
    }
    return PlsDone;
}

int CPLS3DInfoResponder::ResponseProcessing()
{
    int result = PlsDone;
    auto next = m_requests.begin();
    while (result == PlsDone && next != m_requests.end())
        result = ProcessRequest(*next++);
    m_requests.erase(m_requests.begin(), next);
    return result == PlsDone ? PlsNothingLeft : result;
}

static std::optional<CPLS3DInfoResponder> responder;

void PLS3DInfoResponder_Init() { responder.emplace(); }

void PLS3DInfoResponder_Term() { responder.reset(); }

int PLS3DInfoResponder_BeginRecord()
{
    if (responder)
        responder->BeginRecord();
    return PLS3DInfoResponder_EndRecord();
}

int PLS3DInfoResponder_ParseRequestData(QByteArrayView buffer)
{
    return responder ? responder->ParseRequestData(buffer) : PlsNotInitialised;
}

int PLS3DInfoResponder_ResponseProcessing() { return responder ? responder->ResponseProcessing() : PlsNotInitialised; }

int PLS3DInfoResponder_EndRecord() { return responder ? PlsDone : PlsNotInitialised; }

int PLS3DInfoResponder_GetRecordData(QByteArray &buffer)
{
    return responder ? int((buffer = responder->GetRecordData()).size()) : PlsNotInitialised;
}

int PLS3DInfoResponder_ReleaseRecordData(QByteArray &buffer) { return PLSRecorder_ReleaseRecordData(buffer); }
