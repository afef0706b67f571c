// How long a DXF file of 100 MB takes to read and to write.

#include "HostUtil/cad/dxffile.h"
#include "bench/cad/bigdrawing.h"

#include <QFileInfo>
#include <QTemporaryFile>
#include <benchmark/benchmark.h>
#include <random>

namespace
{

// Makes 34,000 rooms of 17 entities each: 12 lines and one each of polyline, circle, arc, text and
// insert, 578,000 in all. They go into the drawing directly, without a file being read.
CDxfFile bigDrawing()
{
    constexpr int rooms = 34'000;
    // Without a seed the generator starts the same way each time, so runs measure the same
    // drawing.
    std::mt19937 random;
    // Shifts x and y by up to the distance either way: rooms lie within 500,000 of the origin,
    // their parts within 2000 of the room.
    const auto near = [&random](const CVector &place, double distance) {
        std::uniform_real_distribution<double> within(-distance, distance);
        return place + CVector{within(random), within(random), 0};
    };
    CDxfPrimitive wall, note;
    wall.m_layer = QStringLiteral("躯体");
    wall.m_lineType = QStringLiteral("CONTINUOUS");
    wall.m_color = 7;
    note.m_layer = QStringLiteral("その他");

    CDxfFile drawing;
    const QString door = QStringLiteral("DOOR");
    drawing.GetBlocks().push_back(
        {wall, door, {}, 0, {CDxfLine{wall, {}, {0, 800, 0}}, CDxfArc{wall, {}, 800, 0, 90}}});
    CDxfPrimitiveArray &entities = drawing.GetEntities();
    for (int i = 0; i < rooms; ++i) {
        const CVector room = near({}, 500'000);
        for (int line = 0; line < 12; ++line)
            entities.append(CDxfLine{wall, near(room, 2000), near(room, 2000)});
        auto outline = cad::like<CDxfPolyline>(wall);
        for (int corner = 0; corner < 6; ++corner)
            outline.m_vertices.push_back({near(room, 2000)});
        entities.append(outline);
        entities.append(CDxfCircle{wall, near(room, 2000), 150});
        entities.append(CDxfArc{wall, near(room, 2000), 600, 30, 200});
        entities.append(CDxfText{note, room, room, 200, 0, 0, 0, QStringLiteral("洋室 %1").arg(i)});
        entities.append(CDxfInsert{{wall, door}, near(room, 2000)});
    }
    // The inserts name their block only by text, so they are resolved once all are in place.
    drawing.ResolveBlockRefs();
    return drawing;
}

void readDxf(benchmark::State &state)
{
    // Called before the loop, so that making the file does not count as reading time.
    const QString path = bigDxfFile();
    for (auto _ : state) {
        if (CDxfFile().LoadDxf(path) != CadLoadResult::Read)
            state.SkipWithError("not read");
    }
    state.counters["MB"] = double(QFileInfo(path).size()) / 1e6;
}
BENCHMARK(readDxf)->Unit(benchmark::kMillisecond)->Iterations(3);

void writeDxf(benchmark::State &state)
{
    const CDxfFile drawing = bigDrawing();
    for (auto _ : state) {
        // A new file each round, so no round writes over the data of the one before.
        QTemporaryFile file;
        if (!file.open() || drawing.SaveDxf(file) != CadSaveResult::Written)
            state.SkipWithError("not written");
        state.counters["MB"] = double(file.size()) / 1e6;
    }
}
BENCHMARK(writeDxf)->Unit(benchmark::kMillisecond)->Iterations(3);

} // namespace

QString bigDxfFile()
{
    // Stays open until the program ends, which also marks it as made; its destructor then removes
    // it.
    static QTemporaryFile file;
    if (!file.isOpen() && file.open()) {
        bigDrawing().SaveDxf(file);
        // Readers open the file by its name while this object still holds it open, so the buffered
        // rest must go out first.
        file.flush();
    }
    return file.fileName();
}

BENCHMARK_MAIN();
