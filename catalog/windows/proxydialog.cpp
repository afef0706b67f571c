#include "catalog/windows/proxydialog.h"

#include "catalog/online/renderservice.h"
#include "platform/childprocess.h"
#include "platform/folders.h"
#include "platform/proxy.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
QDialogButtonBox *buttonsOf(QDialog &dialog, const QString &accept, const QString &reject)
{
    auto *buttons = new QDialogButtonBox(&dialog);
    buttons->addButton(accept, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(reject, QDialogButtonBox::RejectRole);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    return buttons;
}

void editProxyUser(QWidget *owner, Proxy &proxy)
{
    QDialog dialog(owner);
    dialog.setWindowTitle(u"ユーザー認証"_s);
    auto *user = new QLineEdit(proxy.user), *password = new QLineEdit(proxy.password);
    password->setEchoMode(QLineEdit::Password);
    auto *group = new QGroupBox(u"プロキシサーバーの認証"_s);
    auto *form = new QFormLayout(group);
    form->addRow(u"ユーザーID："_s, user);
    form->addRow(u"パスワード："_s, password);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(group);
    layout->addWidget(buttonsOf(dialog, u"OK"_s, u"キャンセル"_s));
    if (dialog.exec() == QDialog::Accepted) {
        proxy.user = user->text();
        proxy.password = password->text();
    }
}

/// A row of fields that keep the proxy up to date.
QList<QWidget *> addProxyRow(QGridLayout &grid, const QString &caption, const QString &buttonText, Proxy &proxy)
{
    auto *label = new QLabel(caption);
    auto *host = new QLineEdit(proxy.host), *port = new QLineEdit(proxy.port ? QString::number(proxy.port) : QString());
    auto *user = new QPushButton(buttonText);
    label->setBuddy(host);
    host->setMinimumWidth(220);
    port->setValidator(new QIntValidator(0, 65535, port));
    port->setFixedWidth(70);
    QObject::connect(host, &QLineEdit::textChanged, [&proxy](const QString &text) { proxy.host = text.trimmed(); });
    QObject::connect(port, &QLineEdit::textChanged, [&proxy](const QString &text) { proxy.port = text.toUShort(); });
    QObject::connect(user, &QPushButton::clicked, [&proxy, user] { editProxyUser(user->window(), proxy); });
    const QList<QWidget *> widgets{label, host, new QLabel(u"："_s), port, user};
    for (int row = grid.rowCount(), column = 0; column < widgets.size(); ++column)
        grid.addWidget(widgets[column], row, column);
    return widgets;
}

/// Grey where the program is missing.
QPushButton *programButton(const QString &text, const QString &program, const QStringList &arguments)
{
    auto *button = new QPushButton(text);
    button->setEnabled(!program.isEmpty());
    QObject::connect(button, &QPushButton::clicked, [=] { runAndWait(program, arguments); });
    return button;
}

QPushButton *desktopSettingsButton()
{
    const QString text = u"インターネット設定(&O)"_s;
    const QString gnome = QStandardPaths::findExecutable(u"gnome-control-center"_s);
    return gnome.isEmpty() ? programButton(text, QStandardPaths::findExecutable(u"kcmshell5"_s), {u"proxy"_s})
                           : programButton(text, gnome, {u"network"_s});
}

QGroupBox *partnerPrograms()
{
    const QString folder = renderServiceFolder();
    auto *group = new QGroupBox(u"連携アプリの設定"_s);
    auto *layout = new QHBoxLayout(group);
    layout->addWidget(
        programButton(u"オンラインアップデート(&U)"_s, findProgram(u"QxAutoUD"_s), {u"-M"_s, u"MANUALSETTING"_s}));
    layout->addWidget(programButton(u"インターネットレンダリング レンダリングサービス(&R)"_s,
                                    folder.isEmpty() ? folder : QStandardPaths::findExecutable(u"NetSetup"_s, {folder}),
                                    {}));
    return group;
}
} // namespace

bool editProxySettings(QWidget *owner)
{
    ProxySettings settings = ProxySettings::Load();
    QDialog dialog(owner);
    dialog.setWindowTitle(u"インターネットへの接続方法を選択してください"_s);
    auto *desktop = new QRadioButton(u"システムと同じ設定を使用する(&I) [推奨]"_s),
         *own = new QRadioButton(u"プロキシサーバを使用する(&X)"_s);
    QPushButton *desktopSettings = desktopSettingsButton();
    const bool hasDesktopSettings = desktopSettings->isEnabled();

    auto *proxies = new QWidget;
    auto *grid = new QGridLayout(proxies);
    grid->addWidget(new QLabel(u"プロキシのアドレス"_s), 0, 1);
    grid->addWidget(new QLabel(u"ポート"_s), 0, 3);
    grid->addWidget(new QLabel(u"認証"_s), 0, 4);
    addProxyRow(*grid, u"HTTP(&H)："_s, u"設定(&1)"_s, settings.http);
    const QList<QWidget *> secureRow = addProxyRow(*grid, u"Secure(&S)："_s, u"設定(&2)"_s, settings.secure);
    auto *same = new QCheckBox(u"どちらも同じプロキシサーバーを使用する（&U）"_s);
    grid->addWidget(same, grid->rowCount(), 0, 1, -1);

    auto *group = new QGroupBox(u"接続方法の選択"_s);
    auto *ways = new QGridLayout(group);
    ways->addWidget(desktop, 0, 0);
    ways->addWidget(desktopSettings, 0, 1, Qt::AlignRight);
    ways->addWidget(own, 1, 0);
    ways->addWidget(proxies, 2, 0, 1, 2);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(group);
    layout->addWidget(partnerPrograms());
    layout->addWidget(buttonsOf(dialog, u"閉じる（&E）"_s, u"キャンセル(&C)"_s));

    (settings.used ? own : desktop)->setChecked(true);
    same->setChecked(settings.secureIsHttp);
    const auto follow = [&] {
        settings.used = own->isChecked();
        settings.secureIsHttp = same->isChecked();
        desktopSettings->setEnabled(hasDesktopSettings && !settings.used);
        proxies->setEnabled(settings.used);
        for (QWidget *widget : secureRow)
            widget->setEnabled(!settings.secureIsHttp);
    };
    QObject::connect(own, &QRadioButton::toggled, follow);
    QObject::connect(same, &QCheckBox::toggled, follow);
    follow();
    if (dialog.exec() != QDialog::Accepted)
        return false;
    settings.save();
    return true;
}
