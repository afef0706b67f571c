#pragma once
// Commands of this program to the menu program and the floor-plan program: built block by block, then posted.
//
//     sender.MakeCommand(1001, 0);
//     sender.MakeString(path);
//     sender.PostCommand(LinkFloorPlan, 1001);

#include "exchange/dataanalyzer.h"
#include "exchange/datasender.h"
#include "exchange/identity.h"

#include <functional>

class CommandSender
{
public:
    /// `report` gets the text of every failure. With the setting "Logging" the traffic goes into SendLog.txt.
    explicit CommandSender(std::function<void(const QString &)> report);

    void MakeCommand(int command, int result) { m_stream.SetCommand({command, LinkDesigner, result}); }
    void MakeWndPlace(const WinParam &place) { m_stream.SetWinParam(place); }
    void MakeDiruva(QByteArrayView floorPlan) { m_stream.SetDiruva(floorPlan); }
    void MakeString(const QString &text) { m_stream.SetStringVB(text); }
    void MakePLSLINK(QByteArrayView records) { m_stream.SetPlslink(records); }
    void MakeCommon(double value) { m_stream.SetCommoniData(value); }
    /// The files of the textures that the scene shows.
    void MakeTextureTable();

    /// For blocks of other kinds.
    DataAnalyzer &stream() { return m_stream; }

    /// Sends the blocks and forgets them. False when the partner does not have them.
    bool PostCommand(int target, int command);

private:
    bool SendCommand(int target, int command, const QByteArray &stream);
    bool findPartner(int target, int command);

    std::function<void(const QString &)> m_report;
    DataAnalyzer m_stream;
    DataSender m_sender;
    int m_LastTarget = 0;
};
