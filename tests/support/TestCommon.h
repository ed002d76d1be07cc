// Precompiled for every test, besides what all sources get.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTest>

#include "../../cmake/Common.h"
