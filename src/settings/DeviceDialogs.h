// The dialogs of what is plugged into the instrument, for the large menu. Each runs over the grey layer and is the data
// target meanwhile.
#pragma once

class CWnd;

// Needs the link. The instrument fires a small beam of its own meanwhile: encoder values come only with frames.
void RunEncoderSettings(CWnd* parent);
void RunTriggerSettings(CWnd* parent);
