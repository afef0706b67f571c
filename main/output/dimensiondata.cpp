#include "main/output/dimensiondata.h"

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"

namespace
{
QHash<int, QByteArray> blocks;

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] { blocks.clear(); });
});
} // namespace

void CommandForm::SetDimensionData(int view, const QByteArray &block)
{
    if (view >= PlanView && view <= NorthElevation)
        blocks[view] = block;
}

QByteArray CommandForm::GetDimensionData(int view) { return blocks.value(view); }
