#pragma once
// One builder for each family of parts. Each walks over the flights and turns of stairs of any kind, and
// builds what the options switch on.
//
// The kinds differ in many small measures, mostly where pieces meet or hide each other. Stored plans are
// drawn with exactly these, so they are kept, as conditions beside the rule from which they differ.

#include "stairs/core/emitter.h"

namespace stairs
{
void BuildTreads(const qdStairs &s, Emitter &out);
void BuildRisers(const qdStairs &s, Emitter &out);
void BuildStringers(const qdStairs &s, Emitter &out);
/// With the cornice of sides that stand against a wall.
void BuildSideWalls(const qdStairs &s, Emitter &out);
/// With the skirting at their foot.
void BuildUnderWalls(const qdStairs &s, Emitter &out);
void BuildHandrails(const qdStairs &s, Emitter &out);
void BuildFrame(const qdStairs &s, Emitter &out);
void BuildPanel(const qdStairs &s, Emitter &out);
void BuildSkirting(const qdStairs &s, Emitter &out);
void BuildCoping(const qdStairs &s, Emitter &out);
void BuildUnderside(const qdStairs &s, Emitter &out);
} // namespace stairs
