#include "HostUtil/renderdetails.h"

#include "catalog/online/renderservice.h"
#include "controls/fielddialog.h"
#include "platform/inifile.h"
#include "platform/productkey.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Section = u"RenderView"_s, Question = u"確認"_s;

QString fullWidth(int number)
{
    QString text = QString::number(number);
    for (QChar &digit : text)
        digit = QChar(u'０' + digit.digitValue());
    return text;
}

QList<int> samplingsOf(int antiAlias)
{
    if (antiAlias == NoAntiAlias)
        return {};
    return antiAlias == RandomPoints ? QList{2, 3, 4, 5, 6, 8, 9, 12, 16} : QList{2, 3, 4, 5, 6, 7, 8};
}

QString samplingText(int antiAlias, int value)
{
    return antiAlias == RandomPoints
               ? fullWidth(value) + u"点"_s
               : u"%1%2点 (%3×%3分割)"_s.arg(value < 4 ? u"  "_s : QString(), fullWidth(value * value)).arg(value);
}

struct RenderViewEntry {
    QString name, fileName;
    bool render = false, roof = false;
};

class CRenderMultiViewDialog : public FieldDialog
{
public:
    CRenderMultiViewDialog(QWidget *parent, const RenderDialogCall &call, int projection, QSize picture,
                           const RenderService &service)
        : FieldDialog(parent), m_call(call), m_ini(call.iniPath)
    {
        setWindowTitle(u"レンダリング設定　複数視点"_s);
        for (int i = 0; i < std::min(m_ini.number(Section, u"number"_s), 1000); ++i) {
            const QString view = u"View%1"_s.arg(i), name = m_ini.text(view, u"viewname"_s);
            m_views.push_back(name.isEmpty() ? RenderViewEntry{}
                                             : RenderViewEntry{name, m_ini.text(view, u"filename"_s),
                                                               m_ini.number(view, u"renderOn"_s) == 1,
                                                               m_ini.number(view, u"roofOn"_s) == 1});
        }
        auto *content = new QVBoxLayout;
        content->addWidget(new QLabel(u"選択した視点を、上から順にレンダリングして、ファイルに保存します。"_s));
        if (projection >= 0 && projection <= 2)
            content->addWidget(new QLabel(u"選択した視点は、全て同じ投影モードでレンダリングされます。(%1)"_s.arg(
                projection == 2 ? u"あおり投影"_s : u"透視投影"_s)));
        content->addWidget(table());
        content->addLayout(selectionButtons());
        content->addLayout(fileFields());
        content->addWidget(new QLabel(u"複数の視点のレンダリング結果は、ファイル名に、連番と視点名がつきます。\n"
                                      "例)1現在の視点.bmp, 2玄関.bmp"_s));
        if (call.online)
            content->addWidget(pointsFrame(*this, service, [this, picture] {
                return std::ranges::count_if(m_views, &RenderViewEntry::render) * picture.width() * picture.height();
            }));
        setContent(content, true);
    }

    void done(int result) override
    {
        if (result != Accepted || (mayStart() && store()))
            FieldDialog::done(result);
    }

private:
    QWidget *table()
    {
        auto *rows = new QWidget;
        auto *grid = new QGridLayout(rows);
        for (int column = 0; const QString &heading : {u"ﾚﾝﾀﾞﾘﾝｸﾞする"_s, u"屋根表示"_s, u"視点"_s})
            grid->addWidget(new QLabel(heading), 0, column++);
        for (int row = 1; RenderViewEntry & view : m_views) {
            QWidget *roof = m_fields.check({}, view.roof), *name = new QLabel(view.name);
            grid->addWidget(m_fields.check({}, view.render), row, 0, Qt::AlignCenter);
            grid->addWidget(roof, row, 1, Qt::AlignCenter);
            grid->addWidget(name, row++, 2);
            m_fields.onShow([&view, roof, name] {
                roof->setEnabled(view.render);
                name->setEnabled(view.render);
            });
        }
        grid->setColumnStretch(2, 1);
        grid->setRowStretch(grid->rowCount(), 1);
        auto *area = new QScrollArea;
        area->setWidget(rows);
        area->setWidgetResizable(true);
        area->setFixedHeight(200);
        return area;
    }

    QLayout *selectionButtons()
    {
        auto *row = new QHBoxLayout;
        for (const bool on : {true, false}) {
            auto *button = new QPushButton(on ? u"すべて選択(&A)"_s : u"すべて解除(&F)"_s);
            connect(button, &QPushButton::clicked, this, [this, on] {
                for (RenderViewEntry &view : m_views)
                    view.render = view.roof = on;
                m_fields.show();
            });
            row->addWidget(button);
        }
        row->addStretch();
        return row;
    }

    QLayout *fileFields()
    {
        QString folder = m_ini.text(Section, u"savePath"_s);
        if (const QString stored = storedText(storedKey(m_call.keyPath + u"\\Directories"_s), "ImageDir");
            !stored.isNull())
            folder = stored;
        m_folder->setText(QDir::cleanPath(folder));
        m_type->addItem(u"ビットマップ(*.bmp)"_s);
        if (!m_call.online)
            m_type->addItem(u"JPEG(*.jpg)"_s);
        auto *browse = new QPushButton(u"参照..."_s);
        connect(browse, &QPushButton::clicked, this, [this] {
            const QString chosen =
                QFileDialog::getExistingDirectory(this, u"保存先フォルダを選択してください"_s, m_folder->text());
            if (!chosen.isEmpty())
                m_folder->setText(chosen);
        });
        QGridLayout *grid = fieldGrid();
        m_folder->setMinimumWidth(240);
        addRow(grid, u"保存先フォルダ(&D):"_s, m_folder);
        grid->addWidget(browse, grid->rowCount() - 1, 2);
        addRow(grid, u"ファイルの種類(&K):"_s, m_type);
        return grid;
    }

    bool refuse(const QString &why)
    {
        QMessageBox::warning(this, Question, why);
        return false;
    }
    bool agrees(const QString &question)
    {
        return QMessageBox::warning(this, Question, question, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
    }

    bool mayStart()
    {
        const QString folder = m_folder->text();
        if (std::ranges::none_of(m_views, &RenderViewEntry::render))
            return refuse(u"視点を選択してください"_s);
        if (folder.isEmpty())
            return refuse(u"保存先を指定してください"_s);
        if (!QFileInfo(folder).isDir() && !agrees(u"指定されたディレクトリが存在しません。\n作成しますか？"_s))
            return false;
        if (!QDir().mkpath(folder))
            return refuse(u"フォルダの作成に失敗しました"_s);
        QString existing;
        for (const RenderViewEntry &view : m_views) {
            const QString path = folder + u'/' + view.fileName + (m_type->currentIndex() ? u".jpg"_s : u".bmp"_s);
            if (view.render && QFile::exists(path))
                existing += path + u'\n';
        }
        return existing.isEmpty() || agrees(u"これらのファイルが上書きされますがよろしいですか\n"_s + existing);
    }

    bool store()
    {
        setSetting(storedKey(m_call.keyPath + u"\\Directories"_s), "ImageDir", m_folder->text());
        m_ini.set(Section, u"savePath"_s, m_folder->text());
        for (size_t i = 0; i < m_views.size(); ++i) {
            m_ini.set(u"View%1"_s.arg(i), u"renderOn"_s, QString::number(m_views[i].render));
            m_ini.set(u"View%1"_s.arg(i), u"roofOn"_s, QString::number(m_views[i].roof));
        }
        m_ini.set(Section, u"mode"_s, u"2"_s);
        m_ini.set(Section, u"type"_s, QString::number(m_type->currentIndex()));
        return m_ini.save(m_call.iniPath) == WriteResult::Done || refuse(u"設定を保存できませんでした。"_s);
    }

    const RenderDialogCall m_call;
    IniFile m_ini;
    std::vector<RenderViewEntry> m_views;
    QLineEdit *m_folder = new QLineEdit;
    QComboBox *m_type = new QComboBox;
};

/// A list of usual values that also takes a typed one.
QComboBox *numberList(const QStringList &usual, const QString &present)
{
    auto *list = new QComboBox;
    list->setEditable(true);
    list->setCompleter(nullptr);
    list->addItems(usual.contains(present) ? usual : usual + QStringList{present});
    list->setCurrentIndex(list->findText(present));
    return list;
}

/// The number that the text begins with, 0 when there is none.
float numberIn(const QComboBox &list)
{
    static const QRegularExpression number(uR"(^\s*(\d+\.?\d*|\.\d+))"_s);
    return number.match(list.currentText().normalized(QString::NormalizationForm_KC)).captured().toFloat();
}

bool CRenderDetailDialog(QWidget *parent, RenderSettings &settings)
{
    bool reflected = settings.UseBGLookup;
    const auto [radius, sampling] = settings.spotlight;
    FieldDialog dialog(parent);
    dialog.setWindowTitle(u"レンダリング方法詳細設定"_s);
    auto *background = new QVBoxLayout;
    background->addWidget(dialog.fields().either(u"映りこまない(&N)"_s, u"パースに映りこむ(&R)"_s, reflected));
    QComboBox *blurs =
        numberList({u"なし"_s, u"0.05"_s, u"0.2"_s, u"0.5"_s}, radius == 0 ? u"なし"_s : QString::number(radius));
    QComboBox *samplings = numberList({u"5"_s, u"15"_s, u"30"_s}, QString::number(sampling));
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"ぼかし(&B):"_s, blurs);
    addRow(grid, u"サンプリング(&S):"_s, samplings);
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"背景画像"_s, background));
    content->addWidget(framed(u"スポットライト"_s, grid));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return false;
    settings.UseBGLookup = reflected;
    settings.spotlight = {numberIn(*blurs), numberIn(*samplings)};
    return true;
}

bool CRenderDetailDialog1(QWidget *parent, RenderSettings &settings)
{
    RenderSettings s = settings;
    bool textureBase = s.TextureBase != 0;
    FieldDialog dialog(parent);
    dialog.setWindowTitle(u"レンダリング方法詳細設定"_s);
    FieldSet &fields = dialog.fields();
    const auto list = [&](const QStringList &entries, int &value) {
        return fields.list(entries, [&value] { return value; }, [&value](int chosen) { value = chosen; });
    };
    auto *sampling = new QComboBox;
    sampling->setMinimumContentsLength(16);
    fields.onShow([&] {
        const QList<int> values = samplingsOf(s.AntiAliasType);
        sampling->clear();
        for (const int value : values)
            sampling->addItem(samplingText(s.AntiAliasType, value), value);
        sampling->setCurrentIndex(std::max(int(values.indexOf(s.Sampling)), 0));
        sampling->setEnabled(!values.isEmpty());
    });
    QObject::connect(sampling, &QComboBox::activated, [&] { s.Sampling = sampling->currentData().toInt(); });
    NumberEdit *count = fields.count(s.Raycast, 1, 20), *gain = fields.count(s.Mingain, 1, 80);
    count->setUnitText(u"回"_s);
    gain->setUnitText(u"％"_s);
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"描画順序(&O):"_s, list({u"プログレッシブ"_s, u"シーケンシャル"_s}, s.Order));
    addRow(grid, u"アンチエイリアス(&A):"_s,
           list({u"なし"_s, u"格子状平均"_s, u"格子状加重平均"_s, u"ランダム"_s}, s.AntiAliasType));
    addRow(grid, u"サンプリング(&S):"_s, sampling);
    addRow(grid, u"反射・屈折打ち切り回数(&I):"_s, count);
    addRow(grid, u"反射・屈折打ち切り減衰率(&E):"_s, gain);
    grid->addWidget(fields.check(u"テクスチャの下地色を反映する(&B)"_s, textureBase), grid->rowCount(), 0, 1, -1);
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"レイトレーシング(&R)"_s, grid));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return false;
    s.RenderType = 1;
    s.TextureBase = textureBase;
    s.Sampling = sampling->count() > 0 ? sampling->currentData().toInt() : 1;
    settings = s;
    return true;
}

} // namespace

bool editRenderDetails(QWidget *parent, RenderSettings &settings)
{
    return (settings.forService ? CRenderDetailDialog : CRenderDetailDialog1)(parent, settings);
}

QWidget *pointsFrame(FieldDialog &dialog, const RenderService &service, std::function<qint64()> pixels)
{
    auto *text = new QLabel(u"残り:\n今回"_s);
    text->setTextFormat(Qt::PlainText);
    dialog.fields().onShow([=, &service, asked = qint64(-1)]() mutable {
        if (const qint64 now = pixels(); std::exchange(asked, now) != now)
            text->setText(service.points(now).value_or(text->text()));
    });
    auto *column = new QVBoxLayout;
    column->addWidget(text);
    return framed(u"ポイント"_s, column);
}

RenderAnswer chooseRenderViews(QWidget *parent, const RenderDialogCall &call, int projection, QSize picture,
                               const RenderService &service)
{
    CRenderMultiViewDialog dialog(parent, call, projection, picture, service);
    return runRenderDialog(dialog, u"<<戻る(&B)"_s);
}

RenderAnswer runRenderDialog(FieldDialog &dialog, const QString &toOtherDialog)
{
    auto *buttons = dialog.findChild<QDialogButtonBox *>();
    for (QAbstractButton *button : buttons->buttons())
        if (buttons->buttonRole(button) == QDialogButtonBox::AcceptRole)
            button->setText(u"開始(&S)"_s);
    dialog.addButton(toOtherDialog, [&dialog] { dialog.done(int(RenderAnswer::OtherDialog)); });
    return RenderAnswer(dialog.exec());
}
