#include "platform/WaitCursor.h"

#include "platform/WindowManager.h"

WaitCursor::WaitCursor() {
    WindowManager::Instance().BeginWait();
}

WaitCursor::~WaitCursor() {
    WindowManager::Instance().EndWait();
}
