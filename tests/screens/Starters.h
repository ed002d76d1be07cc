// The starter files as test data.
#pragma once

#include <gtest/gtest.h>

#include "beam/BeamMakers.h"
#include "bscan/BScanFile.h"
#include "bscan/ScanFileKind.h"
#include "link/LinkMakers.h"
#include "platform/Paths.h"
#include "screens/StarterFiles.h"
#include "setup/ScanSetup.h"

inline void PrepareStarters() {
    RegisterBeamMakers();
    RegisterLinkMakers();
    ASSERT_TRUE(WriteStarterFiles());
}

inline QString StarterPath(const QString& name, int kind = KindSector) {
    return Paths::Join(GetScanFileKind(kind).GetFolder(), name);
}

// As `StarterPath` takes them: those in subfolders have these in front.
inline QStringList FindStarters(int kind) {
    const QString folder = StarterPath({}, kind), extension = GetScanFileKind(kind).extension;
    QStringList names = Paths::FindFiles(folder, extension);
    for (const QString& subfolder : Paths::FindFolders(folder))
        for (const QString& name : Paths::FindFiles(Paths::Join(folder, subfolder), extension))
            names << Paths::Join(subfolder, name);
    return names;
}

// A copy of a plate's starter with other values.
template <class Change>
QString WriteChangedStarter(const QString& name, const Change& change) {
    ScanSetup setup({.kind = KindSector, .side = SideWest});
    BScanContent content;
    EXPECT_EQ(ReadBScanFile(StarterPath("Plate 20 mm.msb"), setup, content), FileResult::Done);
    change(setup);
    EXPECT_TRUE(WriteBScanFile(StarterPath(name), setup, content));
    return StarterPath(name);
}
