#pragma once
// What the floor-plan program learns about parts of the scene, and its questions about them. A list of these travels
// as one buffer: its length, the count, and each element behind its code, little-endian and without padding.

#include "engine/scene.h"

#include <QMap>
#include <variant>

enum PlsResultCode {
    PlsDone = 0,
    PlsNoBuffer = -1, // or one that is damaged
    PlsNothingLeft = -2,
    PlsPartNotFound = -3,
    PlsNotInitialised = -990,
    PlsInvalid = -999,
};

enum PlsInfoType { InfoLayout = 1, InfoDefine = 2, InfoSymbol = 3, Info3DData = 4 };
enum PlsRequestKind { RequestDefine = 1, RequestSymbol = 2, Request3DData = 3, RequestLayout = 4 };

/// What every record, request and response begins with.
struct CPLSPartsInfo {
    int PartsIdx = -1;
    int PartsNWID = 0; // 0: none
    int InfoType = 0;  // of a request or response: its kind
    bool operator==(const CPLSPartsInfo &) const = default;
};

using CPLSPartsAttribute = QMap<QString, QString>;

/// Where a part stands and what it is called. Lengths are millimetres; the buffer holds them as 32-bit numbers.
struct CPLSPartsLayout {
    CPLSPartsInfo info{.InfoType = InfoLayout};
    int Layer = 0, Floor = 0;
    Vec3 Position{0, 0, 0};
    double PositionZfromGL = 0; // of the frame in which the position counts
    Vec3 Rotate{0, 0, 0}, Scale{0, 0, 0}, BoundaryLow{0, 0, 0}, BoundaryHigh{0, 0, 0};
    QString PartsName;
    CPLSPartsAttribute Attribute;
    int CountFlag = 0;
    bool IsRoof = false;
    bool operator==(const CPLSPartsLayout &) const = default;
};

using KUKAKU_DATA = QByteArray;
/// The part's fixed record under kind 0, and extension blocks under their numbers.
struct CPLSPartsDefine {
    CPLSPartsInfo info{.InfoType = InfoDefine};
    QMap<quint16, KUKAKU_DATA> Data;
    bool operator==(const CPLSPartsDefine &) const = default;
};

using CPLSSymbolObj = PlanSymbolElement;
/// The part as a floor plan draws it.
struct CPLSPartsSymbol {
    CPLSPartsInfo info{.InfoType = InfoSymbol};
    int WireFrame = 0;
    QList<CPLSSymbolObj> Symbols;
    QRectF SymbolBound; // does not travel
    bool operator==(const CPLSPartsSymbol &) const = default;
};

/// The part as a model file.
struct CPLSParts3DData {
    CPLSPartsInfo info{.InfoType = Info3DData};
    QByteArray Data;
    bool operator==(const CPLSParts3DData &) const = default;
};

using PartsRecord = std::variant<CPLSPartsLayout, CPLSPartsDefine, CPLSPartsSymbol, CPLSParts3DData>;
int GetInfoType(const PartsRecord &record);

enum PlsSymbolMode { SymbolOwn = 0, SymbolBoundary = 1, SymbolOutline = 2 };
struct CPLS3DInfoReq {
    CPLSPartsInfo info;
    int parameter1 = 0, mode = SymbolOwn, parameter3 = 0, parameter4 = 0; // of a request for the symbol
};
struct CPLS3DInfoRes {
    CPLSPartsInfo info;
    PartsRecord record;
};

using CPLSPartsInfoList = std::vector<PartsRecord>; // layouts and definitions
using CPLS3DInfoReqList = std::vector<CPLS3DInfoReq>;
using CPLS3DInfoResList = std::vector<CPLS3DInfoRes>;

/// For the three kinds of lists.
template <class List> QByteArray recordData(const List &list);
/// False, a line in the log and an empty list when the buffer is damaged.
template <class List> bool parseRecordData(QByteArrayView buffer, List &list);
