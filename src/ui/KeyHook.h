// Turns the instrument's keys into WMU_KEY messages for the window that hears them (AppState::keyTarget), before any
// window sees the key. Real keyboards and the keyboard on the screen pass it alike. Installed by the program's start.
#pragma once

void InstallKeyHook();
void RemoveKeyHook();

// While one lives, keys go only where they are typed: for message boxes.
class KeyHookPause {
 public:
    KeyHookPause();
    ~KeyHookPause();
    KeyHookPause(const KeyHookPause&) = delete;
    KeyHookPause& operator=(const KeyHookPause&) = delete;
};
