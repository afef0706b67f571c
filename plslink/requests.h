#pragma once
// Questions of the floor-plan program about parts of the scene, and their answers. Results are `PlsResultCode`s.

#include "plslink/records.h"

#include <optional>

/// The side that asks; it needs no engine.
class CPLS3DInfoRequester
{
public:
    void BeginRecord() { m_requests.clear(); }
    void AddRequestPartsDefine(int part) { m_requests.push_back({{part, 0, RequestDefine}}); }
    void AddRequestPartsSymbol(int part, int nwid, int parameter1, int mode, int parameter3, int parameter4)
    {
        m_requests.push_back({{part, nwid, RequestSymbol}, parameter1, mode, parameter3, parameter4});
    }
    void AddRequestParts3DData(int part) { m_requests.push_back({{part, 0, Request3DData}}); }
    void AddRequestPartsLayout(int part, int nwid) { m_requests.push_back({{part, nwid, RequestLayout}}); }
    QByteArray GetRecordData() const { return recordData(m_requests); }

    int ParseResponseData(QByteArrayView buffer)
    {
        return parseRecordData(buffer, m_responses) ? PlsDone : PlsNoBuffer;
    }
    /// Takes out the first answer of that `PlsInfoType` and key; -1 stands for any. The key of a layout or symbol is
    /// the network id of its request, that of a definition the part's index, that of 3D data 0.
    std::optional<PartsRecord> GetPartsInfo(int infoType = -1, int key = -1);

private:
    CPLS3DInfoReqList m_requests;
    CPLS3DInfoResList m_responses;
};

/// The side that answers, from the current engine's scene.
class CPLS3DInfoResponder
{
public:
    void BeginRecord() { m_responses.clear(); }
    int ParseRequestData(QByteArrayView buffer) { return parseRecordData(buffer, m_requests) ? PlsDone : PlsNoBuffer; }
    /// `PlsNothingLeft` when all is answered. A request that has no answer stops it; those behind it go on waiting.
    int ResponseProcessing();
    QByteArray GetRecordData() const { return recordData(m_responses); }

private:
    int ProcessRequest(const CPLS3DInfoReq &request);

    CPLS3DInfoReqList m_requests;
    CPLS3DInfoResList m_responses;
};

// The same on the program's one responder, which lives from Init to Term; for other programs of the suite.
void PLS3DInfoResponder_Init();
void PLS3DInfoResponder_Term();
int PLS3DInfoResponder_BeginRecord();
int PLS3DInfoResponder_ParseRequestData(QByteArrayView buffer);
int PLS3DInfoResponder_ResponseProcessing();
int PLS3DInfoResponder_EndRecord();
/// Gives the buffer's length.
int PLS3DInfoResponder_GetRecordData(QByteArray &buffer);
int PLS3DInfoResponder_ReleaseRecordData(QByteArray &buffer);
