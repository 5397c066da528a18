// Compares two blocks of samples, and names the first that differs.
#pragma once

#include <gtest/gtest.h>

#include <vector>

inline void expectNear(const std::vector<double>& actual, const std::vector<double>& expected, double tolerance)
{
    ASSERT_EQ(actual.size(), expected.size());
    for (size_t i = 0; i < actual.size(); ++i) ASSERT_NEAR(actual[i], expected[i], tolerance) << "sample " << i;
}
