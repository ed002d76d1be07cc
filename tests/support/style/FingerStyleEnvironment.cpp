// Part of the test programs of ui and the rooms above it: their windows look as the program's do.
#include <gtest/gtest.h>

#include "ui/FingerStyle.h"

namespace {

class FingerStyleEnvironment : public testing::Environment {
 public:
    void SetUp() override { InstallFingerStyle(); }
};

[[maybe_unused]] const auto* const Registered = testing::AddGlobalTestEnvironment(new FingerStyleEnvironment);

}  // namespace
