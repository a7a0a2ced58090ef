#pragma once

class QLineEdit;

// A file that is dropped on the field replaces its text with the file's path. Qt would insert its URL.
void takeDroppedPath(QLineEdit* field);
