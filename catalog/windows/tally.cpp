#include "catalog/windows/tally.h"

#include "catalog/qx_lib.h"
#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "controls/maylose.h"
#include "exchange/identity.h"
#include "platform/codepage.h"
#include "platform/messages.h"
#include "platform/threads.h"
#include "platform/usersettings.h"

#include <QtWidgets>
#include <future>

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
const QString Key = u"Sekisan"_s;
const QStringList fileNames = {u"naisou.csv"_s, u"gaisou.csv"_s, u"parts.csv"_s};
constexpr int LongestWait = 30 * 60 * 1000; // milliseconds

/// Where several suites run side by side, each floor-plan program has its number behind the property's name.
bool isPartner(const ReceiverIdentity &identity)
{
    const CProductSetting &product = productSetting();
    const auto marks = [&](const QString &name) {
        return product.RunMulti ? name.startsWith(product.ZVRX_DIRUVA) : name == product.ZVRX_DIRUVA;
    };
    return !product.ZVRX_DIRUVA.isEmpty() && std::ranges::any_of(identity.properties.keys(), marks) &&
           identity.title.contains(product.Name);
}

QString partnerSocket()
{
    for (const ReceiverIdentity &identity : ReceiverIdentity::published())
        if (isPartner(identity) && MessageLine(identity.socketName()).isOpen())
            return identity.socketName();
    return {};
}

bool mayOverwrite(QWidget *owner, const QString &folder)
{
    QString existing;
    for (const QString &name : fileNames)
        if (QDir(folder).exists(name))
            existing += u"\n・　"_s + name;
    return existing.isEmpty() ||
           mayLose(owner, productSetting().Name, u"すでに以下のファイルが存在します。\n上書きしますか\n"_s + existing);
}

int chooseCode(QWidget *owner, int code)
{
    QDialog dialog(owner);
    dialog.setWindowTitle(u"面積・パーツ集計出力"_s);
    auto *layout = new QVBoxLayout(&dialog);
    auto *text = new QLabel(
        u"文字コードを選択してください。通常は、シフトJISのままでよいですが、出力結果が文字化けしていたら、変更してください。"_s);
    text->setWordWrap(true);
    layout->addWidget(text);
    QButtonGroup codes;
    for (const QString &name : {u"シフトJIS"_s, u"UTF-8"_s, u"UTF-16"_s}) {
        auto *choice = new QRadioButton(name);
        codes.addButton(choice, int(codes.buttons().size()));
        layout->addWidget(choice);
    }
    codes.button(std::clamp(code, 0, 2))->setChecked(true);
    auto *goOn = new QPushButton(u"続ける"_s);
    QObject::connect(goOn, &QPushButton::clicked, &dialog, &QDialog::accept);
    layout->addWidget(goOn, 0, Qt::AlignRight);
    return dialog.exec() == QDialog::Accepted ? codes.checkedId() : code;
}

bool request(QWidget *owner, const QString &partner, const QString &folder)
{
    // A thread of its own, which is left waiting when the user no longer will.
    const auto asking = std::make_shared<std::packaged_task<int()>>(
        [=] { return MessageLine(partner).send(TallyRequest, toStoredText(folder), LongestWait).value_or(0); });
    std::future<int> answer = asking->get_future();
    std::jthread thread = tryThread([asking](std::stop_token) { (*asking)(); });
    if (!thread.joinable())
        return false;
    thread.detach();
    qdProgressDialog window(owner, u"集計用のデータを構築しています..."_s);
    window.setWindowTitle(folder);
    while (answer.wait_for(std::chrono::milliseconds(15)) != std::future_status::ready)
        if (!window.goOn())
            return false;
    return answer.get() > 0;
}
} // namespace

bool EstOut(QWidget *owner)
{
    const QString partner = partnerSocket();
    if (partner.isEmpty())
        return false;
    QString folder = text(Key, u"Path"_s);
    if (!QX_SelectFolder(
            owner, folder,
            u"以下の3つのファイルを出力します。出力先フォルダを選択してください。\n "_s + fileNames.join(",  "_L1),
            u"面積・パーツ集計出力フォルダ選択"_s,
            folder.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) : folder) ||
        !mayOverwrite(owner, folder))
        return false;
    setSetting(Key, u"Code"_s, chooseCode(owner, number(Key, u"Code"_s)));
    setSetting(Key, u"Path"_s, folder);
    return request(owner, partner, folder);
}
