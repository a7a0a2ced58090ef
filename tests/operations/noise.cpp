// Added noise.
#include <gtest/gtest.h>

#include <cmath>

#include "libtvk/api/effect.h"
#include "tests/operations/cases.h"

namespace {

// Checks added noise by its statistics where the pixels cannot be foretold, and by exact pictures
// where nothing may change. The rows hold one operation that takes a rectangle and two examples:
// uniform noise of amount 0, and Poisson noise on black with an alpha of 100 that stays. The test
// then measures mean and variance for four kinds of noise on an even grey.
const OperationRows rows({{"noise", [](auto... pictures) { return tvkAddGaussianNoise(pictures..., 1); },
                           TakesRectangle, tvkTypeBit}},
                         {{"no uniform noise",
                           [](auto... pictures) { return tvkAddUniformNoise(pictures..., 0); },
                           Picture(tvkTypeGrey, {{0, 7, 255}}), Picture(tvkTypeGrey, {{0, 7, 255}})},
                          {"no photons in black, and alpha stays",
                           [](auto... pictures) { return tvkAddPoissonNoise(pictures..., 0.1); },
                           Picture(tvkTypeArgb, {{100, 0, 0, 0}}), Picture(tvkTypeArgb, {{100, 0, 0, 0}})}});

TEST(Noise, HasTheSpreadOfItsKind)
{
    const int level = 120, side = 100;
    // The variances follow from each distribution: a uniform width of 50 gives 50 * 50 / 12, about
    // 208, and Poisson noise at 0.25 gives 120 / 0.25 = 480. Level 120 leaves about four standard
    // deviations down to 0 for the widest, 880, so clipping hardly matters.
    const struct {
        int kind;
        double amount, variance;
    } cases[] = {{tvkNoiseUniform, 50, 50 * 50 / 12.0},
                 {tvkNoiseGaussian, 2, level * 4 + 400},
                 {tvkNoiseLaplacian, 10, 2 * 10 * 10},
                 {tvkNoisePoisson, 0.25, level / 0.25},
                 {tvkNoisePoisson, 5, level / 5.0}};
    for (const auto& row : cases) {
        Picture picture(tvkTypeRgb, Numbers(side, std::vector<int>(3 * side, level)));
        ASSERT_EQ(tvkNoise(&picture, nullptr, nullptr, row.kind, row.amount), tvkOk);
        double sum = 0, squares = 0;
        // The flat loop over 30000 values relies on rows of 300 bytes without padding.
        for (int i = 0; i < 3 * side * side; ++i) {
            sum += picture.Data[i] - level;
            squares += std::pow(picture.Data[i] - level, 2);
        }
        EXPECT_NEAR(sum / (3 * side * side), -0.25, 0.7) << row.kind;  // fractions are cut off
        EXPECT_NEAR(squares / (3 * side * side) / row.variance, 1, 0.05) << row.kind;
    }
    Picture picture(tvkTypeGrey, {{level}});
    EXPECT_EQ(tvkAddPoissonNoise(&picture, nullptr, nullptr, 0), tvkUnsuitable);
}

}  // namespace
