#include "main/link/commandsender.h"

#include "engine/session.h"
#include "exchange/datareceiver.h"

#include <QSignalSpy>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

TEST(CommandSender, ReportsAMissingPartnerAndFindsARestartedOne)
{
    Engine engine;
    const EngineScope scope(engine);
    QStringList reports;
    CommandSender sender([&](const QString &text) { reports.append(text); });
    const auto post = [&] {
        sender.MakeCommand(1001, 0);
        sender.MakeTextureTable();
        return sender.PostCommand(LinkFloorPlan, 1001);
    };
    EXPECT_FALSE(post());

    for (int run = 0; run < 2; ++run) {
        DataReceiver partner;
        partner.Initialize(u"plan"_s, SuiteTitle.toString());
        partner.SetProperty(u"3DDomivaDesignerVE4Diruva"_s, 1);
        QSignalSpy arrived(&partner, &DataReceiver::OnDataArrived);
        EXPECT_TRUE(post());
        ASSERT_TRUE(arrived.wait());
        EXPECT_EQ(arrived[0], (QVariantList{1001, streamBytes(20, 0, 1001, 4, 0, 32, 10, 1, 4) + "\x91\x53\x91\xCC" +
                                                      QByteArray(12, '\0')}));
    }
    EXPECT_EQ(reports,
              QStringList{u"SendCommand 送信先のウィンドウが見つかりませんでした。送信先：2　コマンドタイプ：1001"_s});
}
