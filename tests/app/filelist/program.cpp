#include "../support/program.h"
