// What the operator chose for the external trigger box. The dialog of the box writes these settings; the live screens
// and the poller of the box read them.
#pragma once

// Reads the setting anew; IsExternalTriggerActive answers what was read last, false before.
void LoadExternalTriggerActive();
bool IsExternalTriggerActive();

int GetTriggerLogicSetting();        // 0 Low->High->Low, 1 High->Low->High
int GetTriggerMinDurationSetting();  // ms, 5 to 1000
