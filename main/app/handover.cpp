/*
 * Keeps the program to one running copy and passes files to it. At the start, takeLockOrHandOver
 * tries by turns to take the lock and to reach the copy that holds it. In the running copy, the
 * receiver from listenForHandOver gives each message to answer, which replies at once and leaves
 * the opening of the file to openHandedOver in a later turn of the event loop.
 */
#include "main/app/handover.h"

#include "formats/filekinds.h"
#include "main/commands/document.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/messages.h"
#include "platform/system.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QMessageBox>
#include <QThread>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace
{

void comeToFront(MainWindow &window)
{
    if (g_WizardOrWorkMenuActive)
        return;
    // Clears only the minimized bit, so a maximized window comes back maximized.
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
}

void openHandedOver(MainWindow &window, const QString &path)
{
    if (QWidget *menu = QApplication::activePopupWidget()) { // its entries mean parts of the present design
        menu->close();
        // Tries again in the next turn of the event loop, and so on until no popup is open.
        return QTimer::singleShot(0, &window, [&window, path] { openHandedOver(window, path); });
    }
    emit window.actions().starting(u"OpenMenu"_s); // a drag must not be saved half done
    if (g_WizardOrWorkMenuActive)
        QMessageBox::information(&window, ProductTitle,
                                 u"ウィザードまたは作業メニューを実行中です。処理を完了してください。"_s);
    else if (g_MainMode == ModeWalkThrough)
        QMessageBox::information(&window, ProductTitle, u"ウォークスルー中はファイル操作はできません"_s);
    else if (!isFileFor(UseAsPart, path))
        refuseStartFile(&window, path);
    else
        OpenHandedOverFile(path);
    // Reached also when the file was turned down above, but not while a popup still delays the
    // call.
    setSetting("Environment", "InstanceCount", 0);
}

HandOverAnswer answer(MainWindow &window, quint32 kind, const QString &path)
{
    if (kind != ComeToFront && (kind != HandOverFile || path.isEmpty()))
        return HandOverRefused;
    comeToFront(window);
    if (kind == ComeToFront)
        return HandOverTaken;
    // A dialog that edits the scene would lose its changes to the other document.
    if (QApplication::activeModalWidget() || (!window.mayClose() && g_MainMode != ModeWalkThrough))
        return HandOverBusy;
    // Queued, so that the sender does not wait through message boxes for its answer. Walk-through
    // gets this far although the window may not close, and openHandedOver then tells the user why
    // nothing opens.
    QTimer::singleShot(0, &window, [&window, path] { openHandedOver(window, path); });
    return HandOverTaken;
}

} // namespace

bool isStartFile(const QString &path) { return isFileFor(OpensAsDesign, path); }

void refuseStartFile(QWidget *owner, const QString &path)
{
    QMessageBox::information(owner, u"起動ファイル"_s, u"不正なファイル名が渡されました "_s + path);
}

StartRole takeLockOrHandOver(const QString &file)
{
    // The other copy may be starting, and not listen yet, or ending, and not listen any more.
    for (const QDeadlineTimer patience(20000); !patience.hasExpired(); QThread::msleep(50)) {
        // Tried anew before each message: if the other copy ends meanwhile, this one becomes the
        // first.
        if (Qmi_TakeSynchroObject())
            return StartRole::First;
        // Without an answer the loop goes on after 50 ms. Any answer ends it, and busy or refused
        // counts as failed.
        if (const auto answer =
                sendMessage(handOverName, file.isEmpty() ? ComeToFront : HandOverFile, file.toUtf8(), 20000))
            return *answer == HandOverTaken ? StartRole::HandedOver : StartRole::Failed;
    }
    return StartRole::Failed;
}

void listenForHandOver(MainWindow &window)
{
    auto *receiver = new MessageReceiver(
        handOverName,
        [&window](quint32 kind, const QByteArray &content) { return answer(window, kind, QString::fromUtf8(content)); },
        &window);
    // Stops listening when the window has ended, which is before it is deleted, so no file reaches
    // a copy that is going down.
    QObject::connect(&window, &MainWindow::ended, receiver, &QObject::deleteLater);
    if (!receiver->isListening())
        qWarning("Other programs cannot hand files over to this one");
}
