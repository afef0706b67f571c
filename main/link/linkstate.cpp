#include "main/link/linkstate.h"

bool LinkState::IsAcceptableCommand(int wait, int command)
{
    if (command == ZVCC_QUIT || command == ZVCC_ENDSAVE)
        return true;
    switch (wait) {
    case WaitIdle:
        return true;
    case WaitChangeParts:
        return command == ZVCC_ASKPARTS || command == ZVCC_FINISHED;
    case WaitFloorPlan:
        return command == ZVCC_FILESENDDIRUVA || command == ZVCC_FINISHED;
    case WaitEndSave:
        return command == ZVCC_FILESAVE || command == ZVCC_FINISHED;
    case WaitActive:
        return command == ZVCC_BACKTODIRUVA;
    default:
        return command == wait;
    }
}

LinkState::Verdict LinkState::judge(int command) const
{
    const bool waiting = m_WaitCmd != WaitIdle;
    if (IsAcceptableCommand(awaited(), command))
        return !waiting ? Obey : command == ZVCC_QUIT || command == ZVCC_ENDSAVE ? Interrupt : Answer;
    const bool toQuestion = command == ZVCC_TELLINTERIOR || command == ZVCC_TELLROOM || command == ZVCC_TELLFITTINGS ||
                            command == ZVCC_TELLLIGHTS;
    return toQuestion || (command == ZVCC_FINISHED && !waiting) ? Late : Refuse;
}
