// Plays until the time is over, and shortens the steps that led to a fault.
#pragma once

class QString;

int search(int seconds, unsigned seed, const QString& folder);  // returns the exit code
