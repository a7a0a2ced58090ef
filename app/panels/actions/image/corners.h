#pragma once

class QComboBox;

// Adds the names of a picture's four corners, in the order of their numbers in scripts.
void addCorners(QComboBox* combo);
