#include "tests/app/support/program.h"
