// Tells the operator that the instrument is gone. Called by the application and by screens that need it.
#pragma once

class CWnd;

// The message that the connection failed, and below it the session's reason when it has one.
void TellLinkLoss(CWnd* owner);
