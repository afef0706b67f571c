#include "main/palette/modebuttons.h"

#include "main/foundation/events.h"
#include "main/uistate/uictl.h"

#include <QAbstractButton>

void followMode(QAbstractButton &button, MainMode mode)
{
    const auto show = [&button, mode] {
        button.setChecked(g_MainMode == mode);
        button.setEnabled(g_MainMode == mode || !RX_UICTL::isFrozenByMode());
    };
    QObject::connect(&events(), &ProgramEvents::modeChanged, &button, show);
    show();
}
