// Fax pages that the format table does not offer.
#pragma once

#include "libtvk/core/module.h"

// A small page of fixed size. It has no extension of its own, and two letters are too little to know it by.
short LoadJet(_tvk_iostream_* stream, _ld_fileio* context);
