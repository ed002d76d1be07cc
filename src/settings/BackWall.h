// A coupling check watches the echo of the back wall. Its values may have been tuned on another wall, whose echo lies
// elsewhere: the preview and the pulser-receiver dialog call this before the operator sees them.
#pragma once

class ScanSetup;

void WatchBackWall(ScanSetup& coupling);  // changes delay, range and gate A if they don't show that echo
