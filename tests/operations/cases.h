// The tables that all operations on pictures fill: one file here for each group of them, with its rows.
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

// An operation with the values that follow its rectangle.
template <class Operation, class... Values>
Run with(Operation operation, Values... values)
{
    return [=](auto... pictures) { return operation(pictures..., values...); };
}

// An operation that takes no rectangle, with its values.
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
    Pointwise = 2,       // what becomes of a pixel depends on nothing but the pixel
};

// Tried on pictures of every type and odd sizes.
struct OperationCase {
    std::string name;
    Run run;
    int traits = 0;  // Traits
    int refusedTypes = 0;
    short refusal = tvkNeverSuitable;  // the answer to them
};

// A picture written down, and what exactly becomes of it.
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
