// What a window does for a command, or for several in a row. Windows with many commands list them on the stack and let
// RunAction choose.
#pragma once

#include <functional>
#include <span>

struct CommandAction {
    CommandAction(int command, std::function<void()> action)
        : first(command), count(1), run([action = std::move(action)](int) { action(); }) {}
    CommandAction(int firstCommand, int commandCount, std::function<void(int index)> action)
        : first(firstCommand), count(commandCount), run(std::move(action)) {}

    int first, count;
    std::function<void(int index)> run;
};

bool RunAction(std::span<const CommandAction> actions, int command);  // false: it is in none of them
