#include "controls/savefiledialog.h"

#include "platform/newfile.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

static QString endingOf(const QString &type) { return type.section(u'*', -1).chopped(1); }

static bool hasEndingOf(const QString &type, const QString &path)
{
    const QString ending = endingOf(type);
    return path.endsWith(ending, Qt::CaseInsensitive) ||
           (ending == ".jpg"_L1 && path.endsWith(".jpeg"_L1, Qt::CaseInsensitive));
}

SaveFileDialog::SaveFileDialog(QWidget *owner, const QString &title, const QString &proposed, const QStringList &types,
                               int type)
    : QFileDialog(owner, title, QFileInfo(proposed).path(), types.join(u";;"_s)), m_types(types)
{
    setAcceptMode(AcceptSave);
    setOption(DontConfirmOverwrite); // the name is not whole yet when it would ask
    selectNameFilter(types[type]);
    selectFile(QFileInfo(asProposed(proposed)).fileName());
}

QString SaveFileDialog::ask()
{
    if (const QString folder = folderToSaveIn({directory().path()}); folder != directory().absolutePath())
        setDirectory(folder);
    while (exec() == Accepted) {
        const QString path = withEnding(selectedFiles().value(0), m_types, selectedNameFilter());
        const QFileInfo file(path);
        if (!file.exists() ||
            QMessageBox::warning(this, windowTitle(),
                                 u"「%1」はすでにあります。\n上書きしますか？"_s.arg(file.fileName()),
                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes)
            return path;
        selectFile(path);
    }
    return {};
}

QString asProposed(const QString &path)
{
    const QFileInfo file(path);
    return file.fileName().contains(u'"') ? file.path() + u'/' + file.fileName().replace(u'"', u'”') : path;
}

QString withEnding(const QString &path, const QStringList &types, const QString &chosen)
{
    const bool has = std::ranges::any_of(types, [&](const QString &type) { return hasEndingOf(type, path); });
    return has ? path : path + endingOf(chosen);
}
