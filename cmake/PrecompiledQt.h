#pragma once
#include "PrecompiledStandard.h"
#include <QtWidgets>
