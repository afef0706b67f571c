// Taking part in the popularity ranking: the question, the counting, the download and the upload.

#include "catalog/library.h"
#include "catalog/online/popularity.h"
#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "formats/filekinds.h"
#include "platform/usersettings.h"

#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
const QString Environment = u"Environment"_s;
constexpr int SevenDays = 3;
constexpr int UploadTime = 5000; // milliseconds; it holds up the program's end

bool takesPart() { return hasService(Service::Popularity) && number(Environment, u"UploadPopularity"_s) == 1; }

bool askToTakePart(QWidget *owner)
{
    QMessageBox question(QMessageBox::Question, u"パーツの人気ランキング"_s, u"☆パーツの人気ランキング☆"_s, {}, owner);
    question.setInformativeText(
        u"パーツの人気ランキングへ参加いただくと、パーツやテクスチャの使用回数がクイルマーで集計され、"
        "お客様のパソコンで、パーツやテクスチャが人気ランキング順に表示されるようになります。\n\n"
        "また、お客様が使用されたパーツやテクスチャの情報がクイルマーのサーバに自動的に送られ、\nランキングにカウントされます。\n\n"
        "パーツの人気ランキングに参加しますか？"_s);
    QPushButton *yes = question.addButton(u"はい(&Y)"_s, QMessageBox::YesRole);
    question.addButton(u"いいえ(&N)"_s, QMessageBox::NoRole);
    question.setDefaultButton(yes);
    question.exec();
    // Closing the box without choosing yes counts as no.
    return question.clickedButton() == yes;
}

QByteArray agentOf(const QString &productCode) { return "PopularityAccessAgent_20_" + productCode.toLatin1(); }
} // namespace

// Asks once, at the first use, and notes that it asked whatever the answer. The answer must be
// stored before UpdatePopularity, which reads it through takesPart: after a yes the ranking can be
// fetched right away, after a no nothing happens. Only then is the file itself counted.
void CQX_Lib::CountUp(const QString &file)
{
    if (hasService(Service::Popularity) && number(Environment, u"UploadConfirmation"_s) != 1) {
        setSetting(Environment, u"UploadPopularity"_s, askToTakePart(ownerWindow));
        setSetting(Environment, u"UploadConfirmation"_s, 1);
        UpdatePopularity(Showing::OverOwner);
    }
    // Only the part behind the last backslash counts, so a key "A\B\ROSE.Q3D" adds to "ROSE.Q3D".
    const QString name = storedKey(file).section(u'\\', -1);
    if (takesPart() && isFileFor(InPartsSearch | InTextureSearch, name))
        ++m_uses[name];
}

// Fetches the ranking when the user takes part and the interval has passed, and puts it into the
// database. False only when the database step failed; a failed download still gives true.
bool CQX_Lib::UpdatePopularity(Showing showing)
{
    if (!takesPart() || IsWithinInterval(u"DownloadDateTime"_s, number(Environment, u"DownloadInterval"_s, SevenDays)))
        return true;
    const QDateTime begun = QDateTime::currentDateTime();
    qdProgressDialog2 window(showing == Showing::Alone ? nullptr : ownerWindow.get(),
                             u"人気情報をダウンロードしています…"_s);
    window.setSilent(showing == Showing::Nothing);
    const HttpReply reply =
        fetch({.url = serviceUrl(Service::Popularity, u"/p_info/data/pop.csv.gz"_s), .agent = agentOf(m_productCode)},
              window.watchingTransfer());
    std::optional<UseCounts> counts;
    window.progress.step(40, u"人気情報読み込み中…"_s);
    if (reply.ok())
        window.run([&] { counts = ReadPopularityList(reply.body); });
    // Without counts the database step is skipped, the old ranking stays and stored is true.
    const bool stored = !counts || withDatabase(u"UpdatePopularity"_s, window,
                                                [&](auto &database, auto &) { replacePopularity(database, *counts); });
    DisconnectDB();
    window.hide();
    // After a database error the time stays as it was, so the next call does not have to wait.
    if (stored)
        storeTime(u"DownloadDateTime"_s, begun); // also after a bad list: the next try waits for its time
    if (!counts && !window.progress.cancelled && showing == Showing::OverOwner)
        tellError(u"人気情報を取得できませんでした。"_s);
    return stored;
}

// True also when there is nothing to report. Without a signing text nothing is sent and the result
// is false. Otherwise the reply must show success, so a transfer that brings no answer counts as
// failed.
bool CQX_Lib::UploadPopularity()
{
    if (!takesPart() || m_uses.isEmpty())
        return true;
    const QString signingText = text(u"Services"_s, u"PopularitySign"_s);
    if (signingText.isEmpty())
        return false;
    saveSettings(); // an ending program holds them back, and the server may take its time
    return isUploadSuccess(fetch({.url = serviceUrl(Service::Popularity, u"/p_info/"_s),
                                  .agent = agentOf(m_productCode),
                                  .form = uploadForm(m_productCode, m_uses, signingText),
                                  .wholeTime = UploadTime})
                               .body);
}
