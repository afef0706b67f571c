// A library of 100,000 parts. A search should answer within 50 ms, finding that nothing has changed should take less
// than 1 s, and indexing 10,000 new files less than 5 s.

#include "catalog/db/queries.h"
#include "catalog/indexer.h"
#include "tests/harness/libraryitems.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
/// Folders of a hundred parts: links to 500 files that differ in their texts.
struct Library {
    explicit Library(int parts)
    {
        const QStringList things =
            u"ソファ テーブル チェア ベッド 本棚 食器棚 座卓 照明 カーテン ラグ 花瓶 冷蔵庫 洗面台 "
            "浴槽 門扉 フェンス 鏡 時計 机 スツール"_s.split(u' ');
        const QStringList colours = u"ホワイト ブラウン ブラック グレー ベージュ 藍 朱"_s.split(u' ');
        // With 20 things and 7 colours the pairs repeat only after 140 models. The type number
        // makes each text unique: model 234 is a grey gate with DM-1234. The last arg fills both
        // places of %4.
        for (int model = 0; model < 500; ++model)
            writePart(
                folder.filePath(QString::number(model)),
                u"品名=%1;色=%2;メーカー名=ドミバ家具%3;シリーズ=コレクション%4;型番=DM-%4;価格=39800;材質=天然木、布;"
                "スタイル=ナチュラル;特徴=毎日の暮らしになじむ、手入れのしやすい仕上げです;備考=価格は一例です"_s
                    .arg(things[model % things.size()], colours[model % colours.size()])
                    .arg(model % 11)
                    .arg(model + 1000));
        for (int part = 0; part < parts; ++part) {
            // A tab holds 100 parts and a room 20 tabs: part 4321 is item4321.q3d in room 2, tab
            // 43, and links to model 321.
            const QString tab = folder.filePath(u"PARTS/Kagu/%1部屋/%2品"_s.arg(part / 2000).arg(part / 100));
            QDir().mkpath(tab);
            // Hard links must stay within one file system, so models and parts share the temporary
            // folder.
            if (link(qPrintable(folder.filePath(QString::number(part % 500))),
                     qUtf8Printable(tab + u"/item%1.q3d"_s.arg(part))))
                qFatal("The library cannot be made");
        }
    }

    // Must stand before database, whose initial value asks it for a path.
    QTemporaryDir folder;
    const QString database = folder.filePath(u"index.mdb"_s);
};

const Library &large()
{
    // Built and indexed once, at the first call. The benchmarks call this before their loops, so
    // none of it is timed.
    static const Library library(100000);
    [[maybe_unused]] static const bool indexed = indexLibrary(library.folder.path(), library.database);
    return library;
}

// Of 100,000 parts, 200 carry the first keyword, from one model. The second fits 4 models and so
// 800 parts, the third 25 models and 5000 parts. Half-width letters make the search normalise
// them.
const QString keywords[] = {u"dm-1234"_s, u"ｿﾌｧ 藍"_s, u"ｿﾌｧ"_s};

/// From opening the database to the hits that exist on the disk.
void search(benchmark::State &state)
{
    const Library &library = large();
    for (auto _ : state) {
        CQX_DBConnection database(library.database);
        const QStringList files = findFiles(database, searchTermsOf(keywords[state.range(0)]), u"/PARTS/"_s);
        state.counters["hits"] = double(existingFiles(library.folder.path(), files).size());
    }
}

void plainScan(benchmark::State &state)
{
    const Library &library = large();
    // For comparison, looks through each searched column of every row. The join makes "instr(a,
    // ?1) OR instr(b, ?1)", so a single bound value serves all columns.
    const QString sql = u"SELECT ファイル名 FROM PartsInfo WHERE instr(%1, ?1) ORDER BY 1"_s.arg(
        searchedColumns().join(", ?1) OR instr("_L1));
    for (auto _ : state)
        state.counters["hits"] = double(CQX_DBConnection(library.database)
                                            .OpenRecordset(sql, {NormaliseForSearch(keywords[state.range(0)])})
                                            .size());
}

void unchanged(benchmark::State &state)
{
    // The library is already indexed here, so each round measures only the search for changes.
    const Library &library = large();
    for (auto _ : state)
        indexLibrary(library.folder.path(), library.database);
}

void indexNew(benchmark::State &state)
{
    const Library library(10000);
    for (auto _ : state)
        indexLibrary(library.folder.path(), library.database);
}
} // namespace

// The work may run in several threads, so CPU time is counted for the whole process, while elapsed
// time decides how many rounds are run.
BENCHMARK(search)->DenseRange(0, 2)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
// Leaves out keyword 1, since its two words would be looked for as one string.
BENCHMARK(plainScan)->Arg(0)->Arg(2)->Unit(benchmark::kMillisecond);
BENCHMARK(unchanged)->Unit(benchmark::kMillisecond);
// Just one round, because after it the files are no longer new and a second would measure the
// unchanged case.
BENCHMARK(indexNew)->Iterations(1)->Unit(benchmark::kMillisecond);
