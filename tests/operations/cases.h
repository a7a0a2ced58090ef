// The test tables for all picture operations. Each group of operations has a file here that adds its rows.
//
//     const OperationRows rows({
//         {"mosaic", [](auto... pictures) { return tvkMosaic(pictures..., 3); }, TakesRectangle, tvkTypeBit},
//     });
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <string>
#include <vector>

#include "tests/support/picture.h"

typedef std::function<short(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])> Run;

// Binds the arguments that follow an operation's rectangle.
template <class Operation, class... Values>
Run with(Operation operation, Values... values)
{
    return [=](auto... pictures) { return operation(pictures..., values...); };
}

// The same for an operation that takes no rectangle.
template <class Operation, class... Values>
Run whole(Operation operation, Values... values)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) { return operation(from, to, values...); };
}

inline Picture bottomUp(Picture picture)
{
    picture.Origin = OriginBottom;
    return picture;
}

enum Traits {
    TakesRectangle = 1,  // pixels outside stay as they are
    Pointwise = 2,       // each output pixel depends only on the same input pixel
};

// Tried on pictures of every type and odd sizes.
struct OperationCase {
    std::string name;
    Run run;
    int traits = 0;  // Traits
    int refusedTypes = 0;
    short refusal = tvkNeverSuitable;  // the result expected for refusedTypes
};

// A literal source picture and the exact expected result.
struct ExampleCase {
    std::string name;
    Run run;
    Picture source, expected;
};

std::vector<OperationCase>& operationCases();
std::vector<ExampleCase>& exampleCases();

// Adds a group's rows before the tests run.
struct OperationRows {
    explicit OperationRows(const std::vector<OperationCase>& operations,
                           const std::vector<ExampleCase>& examples = {})
    {
        std::copy(operations.begin(), operations.end(), std::back_inserter(operationCases()));
        std::copy(examples.begin(), examples.end(), std::back_inserter(exampleCases()));
    }
};
