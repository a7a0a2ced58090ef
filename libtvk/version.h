// The version of the picture library, as programs show it.
#pragma once

const char* const tvkVersion = "1.0";
