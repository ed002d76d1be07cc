#include "ui/CommandAction.h"

bool RunAction(std::span<const CommandAction> actions, int command) {
    for (const CommandAction& action : actions) {
        if (command < action.first || command >= action.first + action.count) continue;
        action.run(command - action.first);
        return true;
    }
    return false;
}
