#include "controls/fielddialog.h"
#include "controls/savefiledialog.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/walk/paths.h"
#include "main/walk/video.h"
#include "platform/folders.h"
#include "platform/inifile.h"
#include "platform/newfile.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace Walk;

namespace
{

constexpr int SmallestSide = 16, LargestSide = 4096, MostFrames = 60, LeastKilobits = 50, MostKilobits = 100000;
enum Kind { Avi, Wmv };
const QString Endings[] = {u".avi"_s, u".wmv"_s};

struct Quality {
    int width, height, framesPerSecond, kilobits;
    bool operator==(const Quality &) const = default;
};
struct Preset {
    QString name;
    Quality quality;
};

/// Each section of "wmvOption.ini" is one, with the keys of a video profile.
QList<Preset> presets(QSize pane)
{
    QList<Preset> list;
    const IniFile file(dataFolder() + u"/wmvOption.ini"_s);
    for (const QString &name : file.sections())
        list.append({name,
                     {file.number(name, u"Width"_s, 640), file.number(name, u"Height"_s, 480),
                      file.number(name, u"FramesPerSecond"_s, 30), file.number(name, u"BitRate"_s, 3000000) / 1000}});
    if (list.isEmpty())
        list = {{u"ハイビジョン (1280×720)"_s, {1280, 720, 30, 8000}},
                {u"フルハイビジョン (1920×1080)"_s, {1920, 1080, 30, 16000}},
                {u"標準 (640×480)"_s, {640, 480, 30, 3000}},
                {u"メール用 (320×240)"_s, {320, 240, 15, 500}}};
    list.prepend({u"パース図と同じ大きさ"_s, {pane.width(), pane.height(), 30, 8000}});
    for (auto &[name, quality] : list)
        quality = {std::clamp(quality.width, SmallestSide, LargestSide),
                   std::clamp(quality.height, SmallestSide, LargestSide),
                   std::clamp(quality.framesPerSecond, 1, MostFrames),
                   std::clamp(quality.kilobits, LeastKilobits, MostKilobits)};
    return list;
}

QString firstFolder()
{
    return folderToSaveIn(
        {settingText("Directories", "MovieDir"), QStandardPaths::writableLocation(QStandardPaths::MoviesLocation)});
}

class VideoDialog : public FieldDialog
{
public:
    VideoDialog(QWidget *owner, const VideoOrder &offer)
        : FieldDialog(owner), m_order(offer), m_presets(presets(offer.size)),
          m_quality(m_presets.value(settingNumber("Environment", "VideoSaveOption", 1), m_presets.first()).quality),
          m_kind(settingNumber("Environment", "VideoSaveType", Avi) == Wmv ? Wmv : Avi)
    {
        setWindowTitle(u"動画ファイル出力"_s);
        const auto offered = std::ranges::find(m_paths, offer.lead, &ViewName::index);
        choosePath(offered == m_paths.end() ? 0 : int(offered - m_paths.begin()));
        auto *content = new QVBoxLayout;
        content->addWidget(framed(u"軌跡"_s, pathFields()));
        content->addWidget(framed(u"画質"_s, qualityFields()));
        content->addWidget(framed(u"保存先"_s, fileFields()));
        setContent(content, true);
    }

    const VideoOrder &order() const { return m_order; }

    void done(int result) override
    {
        if (result == Accepted && (!checkNumbers(this) || !takeOrder()))
            return;
        FieldDialog::done(result);
    }

private:
    void choosePath(int row)
    {
        m_row = row;
        m_order.lead = m_paths[size_t(row)].index;
        m_order.start = 0;
        m_order.end = length();
    }
    double length() const { return std::round(pathTime(m_order.lead) * 10) / 10; }
    /// Values that are no preset count as the entry behind them.
    int presetRow() const { return int(std::ranges::find(m_presets, m_quality, &Preset::quality) - m_presets.begin()); }

    NumberEdit *seconds(double &value, const char *name)
    {
        auto *edit = new NumberEdit;
        edit->setObjectName(name);
        edit->setDecimals(1);
        edit->setUnitText(u"秒"_s);
        m_fields.onShow([this, edit] { edit->setRange(0, length()); });
        return m_fields.number(edit, [&value] { return value; }, [&value](double typed) { value = typed; });
    }
    NumberEdit *count(int &value, const char *name, int least, int most, const QString &unit)
    {
        NumberEdit *edit = m_fields.count(value, least, most);
        edit->setObjectName(name);
        edit->setUnitText(unit);
        return edit;
    }

    QGridLayout *pathFields()
    {
        QStringList names;
        for (const ViewName &path : m_paths)
            names += u"%1（%2秒）"_s.arg(path.name, QString::number(pathTime(path.index), 'f', 1));
        QGridLayout *grid = fieldGrid();
        addRow(grid, u"出力する軌跡"_s,
               m_fields.list(names, [this] { return m_row; }, [this](int row) { choosePath(row); }));
        addRow(grid, u"開始"_s, seconds(m_order.start, "Start"));
        addRow(grid, u"終了"_s, seconds(m_order.end, "End"));
        return grid;
    }

    QGridLayout *qualityFields()
    {
        QStringList names;
        for (const Preset &preset : m_presets)
            names += preset.name;
        QGridLayout *grid = fieldGrid();
        addRow(grid, u"用途"_s,
               m_fields.list(
                   names << u"任意の設定"_s, [this] { return presetRow(); },
                   [this](int row) { m_quality = m_presets.value(row, {{}, m_quality}).quality; }));
        addRow(grid, u"幅"_s, count(m_quality.width, "Width", SmallestSide, LargestSide, u"ピクセル"_s));
        addRow(grid, u"高さ"_s, count(m_quality.height, "Height", SmallestSide, LargestSide, u"ピクセル"_s));
        addRow(grid, u"フレーム数"_s, count(m_quality.framesPerSecond, "Frames", 1, MostFrames, u"/秒"_s));
        NumberEdit *rate = count(m_quality.kilobits, "BitRate", LeastKilobits, MostKilobits, u"kbps"_s);
        addRow(grid, u"ビットレート"_s, rate);
        m_fields.onShow([this, rate] { rate->setEnabled(m_kind == Wmv); });
        return grid;
    }

    QGridLayout *fileFields()
    {
        const QString design = g_DocumentPath.isEmpty() ? u"無題"_s : QFileInfo(g_DocumentPath).completeBaseName();
        m_file->setObjectName("File");
        m_file->setText(QDir(firstFolder()).filePath(design + Endings[m_kind]));
        m_file->setMinimumWidth(280);
        connect(m_file, &QLineEdit::textChanged, this, [this](const QString &name) {
            m_kind = kindOf(name).value_or(m_kind);
            m_fields.show();
        });
        auto *browse = new QPushButton(u"参照..."_s);
        browse->setAutoDefault(false);
        connect(browse, &QPushButton::clicked, this, [this] {
            const QString name = QFileDialog::getSaveFileName(this, windowTitle(), asProposed(m_file->text()),
                                                              u"動画ファイル (*.avi *.wmv)"_s, nullptr,
                                                              QFileDialog::DontConfirmOverwrite);
            if (!name.isEmpty())
                m_file->setText(name);
        });
        auto *line = new QWidget;
        auto *row = new QHBoxLayout(line);
        row->setContentsMargins({});
        row->addWidget(m_file);
        row->addWidget(browse);

        QGridLayout *grid = fieldGrid();
        addRow(grid, u"形式"_s,
               m_fields.list(
                   {u"AVI (*.avi)"_s, u"WMV (*.wmv)"_s}, [this] { return m_kind; },
                   [this](int kind) {
                       const QString name = m_file->text();
                       m_file->setText((kindOf(name) ? name.chopped(4) : name) + Endings[kind]);
                   }));
        addRow(grid, u"ファイル名"_s, line);
        return grid;
    }

    static std::optional<Kind> kindOf(const QString &name)
    {
        for (const Kind kind : {Avi, Wmv})
            if (name.endsWith(Endings[kind], Qt::CaseInsensitive))
                return kind;
        return {};
    }

    bool refuse(const QString &why)
    {
        QMessageBox::warning(this, ProductTitle, why);
        return false;
    }

    bool takeOrder()
    {
        QString name = m_file->text().trimmed();
        if (QFileInfo(name).fileName().isEmpty())
            return refuse(u"ファイル名を入力してください。"_s);
        if (QFileInfo(name).suffix().isEmpty())
            name += Endings[m_kind];
        const QFileInfo file(QDir(firstFolder()), name);
        if (m_order.end < m_order.start || (m_order.end == m_order.start && length() > 0))
            return refuse(u"終了は開始より後にしてください。"_s);
        if (!kindOf(name))
            return refuse(u"サポートしていない動画形式です"_s);
        if (!file.dir().exists() || file.isDir())
            return refuse(u"保存先のフォルダーが見つかりません。"_s);
        if (file.exists() && !file.isWritable())
            return refuse(u"「%1」は、\n読み取り専用ファイルのため保存ができません。"_s.arg(file.filePath()));
        if (file.exists() &&
            QMessageBox::warning(this, u"確認"_s, u"同名ファイルが存在します。上書きしますか？"_s,
                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
            return false;

        m_order.file = file.absoluteFilePath();
        // The engine would fill up to a multiple of 4 with a black edge.
        m_order.size = {(m_quality.width + 3) / 4 * 4, (m_quality.height + 3) / 4 * 4};
        m_order.framesPerSecond = m_quality.framesPerSecond;
        m_order.bitRate = m_quality.kilobits * 1000;
        setSetting("Directories", "MovieDir", file.absolutePath());
        setSetting("Environment", "VideoSaveType", m_kind);
        if (presetRow() < m_presets.size())
            setSetting("Environment", "VideoSaveOption", presetRow());
        return true;
    }

    VideoOrder m_order;
    const std::vector<ViewName> m_paths = paths();
    const QList<Preset> m_presets;
    Quality m_quality;
    Kind m_kind;
    int m_row = 0;
    QLineEdit *m_file = new QLineEdit;
};

} // namespace

std::optional<VideoOrder> Etc_File::ShowVideoOutputDialog(QWidget *owner, VideoOrder order)
{
    if (paths().empty()) {
        QMessageBox::information(owner, u"確認"_s, u"軌跡が定義されていないので、ビデオ出力できません。"_s);
        return {};
    }
    VideoDialog dialog(owner, order);
    return dialog.Execute() ? std::optional(dialog.order()) : std::nullopt;
}
