#include "main/foundation/appstate.h"

#include "engine/files.h"

AppState g_AppState;

static void undoWithScene(int state, QString &text)
{
    text.clear();
    Qmi_RegisterAppState(
        state, [&text] { return text.toUtf8(); }, [&text](const QByteArray &kept) { text = QString::fromUtf8(kept); });
}

void AppState::Initialize()
{
    undoWithScene(3, m_exteriorStyle);
    undoWithScene(4, m_interiorStyle);
}
