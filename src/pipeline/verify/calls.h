// Phone calls: only those are made that were asked for, and now.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// A call that is a part of a to-do or reminder, or a noun ("Verschieb den Call mit Anna"), is none.
void CallInCapture(Scene& scene);

// A call for later is a to-do. Beside other commands a call counts that its own clause opens with, and only there a
// time is looked for: "Mach das Licht aus und ruf Anna an".
bool LicensedCall(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
