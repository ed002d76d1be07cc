// The program's pictures by number, drawn sharply at the size that is asked for and kept for the next time. A number
// without a picture gives an empty pixmap, which draws nothing.
#pragma once

#include <QCursor>
#include <QPixmap>

// The numbers are the names of the files in resources/icons.
enum Icon : int {
    IconProgram = 128,
    IconFrozen = 162,
    IconPeaks = 163,
    IconDelete = 177,
    IconReady = 181,
    IconBack = 182,
    IconOff = 185,
    IconOn = 187,
    IconGo = 188,
    IconProperties = 189,
    IconCancel = 191,
    IconClose = 192,
    IconOpen = 194,
    IconSave = 195,
    IconApply = 196,
    IconDeleteAll = 202,
    IconFlip = 209,
    IconFreeze = 213,
    IconNextPage = 214,
    IconPrint = 215,
    IconSurfaceAlign = 216,
    IconEastProbe = 217,
    IconTwoColumns = 219,
    IconOneColumn = 220,
    IconRecord = 226,
    IconStop = 227,
    IconProbeArrow = 230,
    IconMarker = 232,
    IconWestProbe = 234,
    IconZoomBox = 240,
    IconTable = 244,
    IconReset = 246,
    IconCloseRed = 255,
    IconZoomIn = 282,
    IconZoomOut = 284,
    IconPanLeft = 285,
    IconPanRight = 286,
    IconPanUp = 287,
    IconPanDown = 288,
    IconRotateUp = 289,
    IconRotateRight = 290,
    IconRotateLeft = 291,
    IconRotateDown = 292,
    IconRecalculate = 293,
    IconAddMark = 294,
    IconSetStatus = 295,
    IconMove = 296,
    IconView3D = 297,
    IconExport = 305,
    IconMapFromAbove = 310,
    IconMapFromSide = 311,
    IconNotReady = 322,
    IconStep = 329,
    IconFirstKey = 400,
    IconUp = 410,
    IconDown = 411,
    IconInformation = 420,
    IconWarning = 421,
    IconError = 422,
    IconQuestion = 423,
    IconEncoder = 430,
    IconTrigger = 431,
    IconSavedSet = 435,
};

// An empty size means the picture's own. Another size keeps the proportions; the picture then lies in the middle.
QPixmap LoadIcon(int number, QSize size = {});
QPixmap LoadPicture(int number, QSize size = {});  // drawings and lamps, numbers of their own
QCursor LoadPointer(int number);                   // pointer shapes; the ordinary arrow when missing
