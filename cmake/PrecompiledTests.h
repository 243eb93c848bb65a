#pragma once
#include "PrecompiledStandard.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>
