// For formats that count their resolution in pixels per metre.
#pragma once

// A little short of 0.0254, as in all files that this library writes.
const double metresPerInch = 0.30479 / 12;
