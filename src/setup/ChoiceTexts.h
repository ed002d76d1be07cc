// Texts of the choices that set-ups and conventional channels have in common.
#pragma once

#include <QString>
#include <initializer_list>
#include <vector>

#include "base/Texts.h"

std::vector<QString> LangTexts(std::initializer_list<Text> texts);
std::vector<QString> OffOn();
std::vector<QString> GetAlarmLogicNames();
std::vector<QString> GetMeasureModeNames();  // by MeasureMode

// Only older files hold more than OFF and ON: the curve with two copies so many dB above and below.
std::vector<QString> GetDacCurveNames();
