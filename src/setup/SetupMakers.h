// Makers of the parts of a set-up that live in higher rooms. Each of these rooms has a plain function that enters its
// makers; the program and the tests call it before the first set-up. Each kind needs a law; without their makers there
// is no geometry and no coupling.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "setup/FocalLaw.h"
#include "setup/GeometryColl.h"

class CCoupling;

struct SetupMakers {
    using LawMaker = std::function<std::unique_ptr<CBaseFocalLaw2D>(ScanSetup*)>;
    using GeometryMaker = std::function<std::unique_ptr<CGeometryColl>(ScanSetup*)>;
    using CouplingMaker = std::function<std::shared_ptr<CCoupling>(ScanSetup*)>;

    std::map<int, LawMaker> laws;  // by scan kind
    std::map<int, GeometryMaker> geometries;
    CouplingMaker coupling;

    static SetupMakers& Get();
};
