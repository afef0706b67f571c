#include "main/render/hqoutputform.h"

#include "controls/fielddialog.h"
#include "platform/library.h"
#include "platform/system.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace HQOutputForm
{

namespace
{
constexpr auto Key = "Environment", PlayValue = "SoundPlayRenderingComplete", FileValue = "SoundFileRenderingComplete";

bool keepsRatio = true; // from one use to the next

QString soundsFolder() { return libraryFolder() + u"/sounds"_s; }
int scaled(int value, int from, int to) { return int(std::nearbyint(double(value) * to / from)); }

class Dialog : public FieldDialog
{
public:
    Dialog(QWidget *owner, QSize reference) : FieldDialog(owner), m_reference(reference), m_size(reference)
    {
        setWindowTitle(u"高画質イメージ作成"_s);
        auto *content = new QVBoxLayout;
        content->addWidget(framed(u"出力サイズ"_s, sizeFields()));
        content->addWidget(framed(u"サウンド"_s, soundFields()));
        setContent(content, true);
    }

    Choice choice() const { return {m_size, m_play, m_soundFolder.filePath(m_soundName->text())}; }

    void done(int result) override
    {
        if (result != Accepted || !m_play || hasSound())
            FieldDialog::done(result);
    }

private:
    QLayout *sizeFields()
    {
        QGridLayout *grid = fieldGrid();
        for (const int side : {0, 1}) {
            NumberEdit *edit = m_sides[side] = new NumberEdit;
            edit->setObjectName(side ? "HeightText" : "WidthText");
            edit->setRange(1, 32767);
            edit->setUnitText(u"ピクセル"_s);
            edit->setValue(side ? m_size.height() : m_size.width());
            connect(edit, &QLineEdit::textChanged, this, &Dialog::takeSize);
            connect(edit, &QLineEdit::textEdited, this, [this, side] { follow(side); });
            connect(edit, &NumberEdit::valueEdited, this, [this, side] { follow(side); });
            addRow(grid, side ? u"縦(&Y)："_s : u"横(&X)："_s, edit);
        }
        grid->addWidget(m_fields.check(u"パース図と同じ縦横比(&K)"_s, keepsRatio), grid->rowCount(), 0, 1, -1);
        auto *limits = new QLabel;
        m_fields.onShow([=, this] { // the side that follows must not exceed its own
            const QSize most = keepsRatio ? m_reference.scaled(Largest, Qt::KeepAspectRatio) : Largest;
            limits->setText(
                u"※出力サイズの最大値は、横%1ピクセル、\n縦%2ピクセルです。"_s.arg(most.width()).arg(most.height()));
        });
        grid->addWidget(limits, grid->rowCount(), 0, 1, -1);
        QTimer::singleShot(0, this, &Dialog::takeSize);
        return grid;
    }

    int typed(int side) const { return int(checkedNumber(m_sides[side]->text(), 0, 0, 32767).value); }

    void follow(int side)
    {
        const int reference[] = {m_reference.width(), m_reference.height()};
        if (keepsRatio && typed(side) > 0)
            m_sides[1 - side]->setValue(
                std::clamp(scaled(typed(side), reference[side], reference[1 - side]), 1, 32767));
        takeSize();
    }

    void takeSize()
    {
        m_size = {typed(0), typed(1)};
        if (auto *buttons = findChild<QDialogButtonBox *>())
            for (QAbstractButton *button : buttons->buttons())
                if (buttons->buttonRole(button) == QDialogButtonBox::AcceptRole)
                    button->setEnabled(m_size == m_size.expandedTo(Smallest).boundedTo(Largest));
    }

    QLayout *soundFields()
    {
        m_play = storedNumber(Key, PlayValue).value_or(1) != 0;
        const QString stored = settingText(Key, FileValue);
        setSound(QFileInfo(stored).isFile() ? stored : soundsFolder() + u"/RenderingComplete.wav"_s);
        auto *browse = new QPushButton(u"参照(&B)..."_s), *test = new QPushButton(u"テスト(&T)"_s);
        connect(browse, &QPushButton::clicked, this, [this] {
            QDir().mkpath(soundsFolder());
            const QString path = QFileDialog::getOpenFileName(this, u"サウンドファイル選択"_s, soundsFolder(),
                                                              u"サウンドファイル(*.wav)"_s);
            if (!path.isEmpty())
                setSound(path);
        });
        connect(test, &QPushButton::clicked, this, [this] {
            if (hasSound())
                Qmi_PlaySound(choice().soundFile, 0);
        });
        auto *buttons = new QHBoxLayout;
        buttons->addStretch();
        for (QPushButton *button : {browse, test}) {
            button->setAutoDefault(false);
            buttons->addWidget(button);
        }
        QGridLayout *grid = fieldGrid();
        grid->addWidget(m_fields.check(u"レンダリング終了時に音を鳴らす"_s, m_play), 0, 0, 1, -1);
        m_soundName->setMinimumWidth(200);
        addRow(grid, u"ファイル名(&F)："_s, m_soundName);
        grid->addLayout(buttons, grid->rowCount(), 0, 1, -1);
        return grid;
    }

    void setSound(const QString &path)
    {
        m_soundFolder = QFileInfo(path).dir();
        m_soundName->setText(QFileInfo(path).fileName());
    }

    /// Warns when it has none.
    bool hasSound()
    {
        if (QFileInfo(choice().soundFile).isFile())
            return true;
        QMessageBox::warning(this, u"確認"_s,
                             u"サウンドファイルが見つかりません。\n[参照]を押してファイルを指定し直してください。"_s);
        return false;
    }

    const QSize m_reference;
    QSize m_size;
    NumberEdit *m_sides[2] = {};
    bool m_play = true;
    QDir m_soundFolder;
    QLineEdit *m_soundName = new QLineEdit;
};
} // namespace

QSize limited(QSize pane)
{
    QSize size = pane;
    if (size.width() > Largest.width())
        size = {Largest.width(), scaled(pane.height(), pane.width(), Largest.width())};
    if (size.height() > Largest.height())
        size = {scaled(pane.width(), pane.height(), Largest.height()), Largest.height()};
    return size;
}

std::optional<Choice> Execute(QWidget *owner, QSize pane)
{
    Dialog dialog(owner, limited(pane).expandedTo(Smallest));
    if (!dialog.Execute())
        return {};
    const Choice choice = dialog.choice();
    setSetting(Key, PlayValue, choice.playSound);
    setSetting(Key, FileValue, choice.soundFile);
    return choice;
}

} // namespace HQOutputForm
