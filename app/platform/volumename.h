#pragma once

#include <QString>

// Tells the disk, share or mounted folder that an open folder lies on from all others, also when it comes
// back later. Empty where nothing does that, as for a card in a system that keeps no list of their numbers.
QString volumeName(int openFolder);
