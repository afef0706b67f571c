#include "engine/engineaside.h"

#include "engine/core/state.h"
#include "engine/render/panepicture.h"

using namespace engine;

static thread_local int open = 0;

EngineAside::EngineAside()
{
    const Engine::State &from = m_original.state();
    Engine::State &to = m_copy.state();
    to.history.replace(from.scene);
    to.session = from.session;
    to.selection = from.selection;
    to.view = from.view;
    to.materials = from.materials;
    to.motion = from.motion;
    to.draw = from.draw;
    for (DrawArea &area : to.draw.areas)
        if (area.scene) { // the panes keep their windows and pictures
            area.shownBy.reset();
            area.scene = std::make_shared<PanePicture>([] {});
        }
    ++open;
}

EngineAside::~EngineAside()
{
    m_original.state().session.ownFiles = m_copy.state().session.ownFiles;
    --open;
}

bool EngineAside::isOpen() { return open > 0; }
