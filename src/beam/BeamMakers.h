// Tells the set-up model which focal law and which weld geometry each scan kind gets. The program and the tests call it
// once, before the first scan set-up.
#pragma once

void RegisterBeamMakers();
