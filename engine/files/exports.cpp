// Small exports: pictures as JPEG, the tree of parts as a level file.

#include "engine/core/state.h"
#include "engine/files/modelfile.h"
#include "engine/pictures.h"
#include "engine/scene/tree.h"
#include "platform/codepage.h"

#include <QBuffer>

using namespace engine;
using namespace Qt::StringLiterals;
