// The analysis of one TOFD strip, for the result review.
#pragma once

#include "cscan/TofdViewState.h"
#include "panels/InstrumentReport.h"
#include "tofd/TofdPart.h"

class CWnd;

struct TofdTask {
    QByteArray file;  // of MakeTofdFile
    TofdViewState state;
    QString caption, resultPath;
    InstrumentReport instrument;
    TofdPart part = {};
};

// Above the grey layer; afterwards `task.state` is the new one. A damaged file is told, and the state stays.
void RunTofdAnalysis(CWnd* parent, TofdTask& task);
