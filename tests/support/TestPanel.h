/*
 * Joins PanelOnScreen to a GoogleTest fixture, so that test bodies reach its members directly.
 */
#pragma once
#include <gtest/gtest.h>

#include "support/PanelOnScreen.h"

struct PanelTest : testing::Test, PanelOnScreen {};
