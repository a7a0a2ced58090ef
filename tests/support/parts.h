// A long loop over a table, split into tests that ctest runs in parallel:
//
//     TEST_IN_PARTS(Formats, SurviveDamage)
//     {
//         for (const WriterCase& row : shareOf(writerCases()))
//             ...
#pragma once

#include <gtest/gtest.h>

#include <vector>

class TestPart : public testing::TestWithParam<int> {
public:
    static constexpr int count = 8;

protected:
    // The rows of this part. Neighbours, which tend to be equally slow, go to different parts.
    template <class Row>
    static std::vector<Row> shareOf(const std::vector<Row>& rows)
    {
        std::vector<Row> share;
        for (size_t i = size_t(GetParam()); i < rows.size(); i += count)
            share.push_back(rows[i]);
        return share;
    }
};

#define TEST_IN_PARTS(suite, name)                                               \
    class suite##name : public TestPart {};                                      \
    INSTANTIATE_TEST_SUITE_P(, suite##name, testing::Range(0, TestPart::count)); \
    TEST_P(suite##name, Part)
