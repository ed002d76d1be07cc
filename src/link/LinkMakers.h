// Gives every set-up made from now on its coupling check; called at start-up and by tests.
#pragma once

void RegisterLinkMakers();
