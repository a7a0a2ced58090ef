// How passwords and tokens are stored in the settings: AES-128 with the user's key, then base32.
#pragma once

#include <QString>

#include "app/output/credentials/rijndael.h"

// A cipher with the user's random key, which is kept in a private file next to the settings and created on
// first use. If that file cannot be written, passwords last only until the program exits. GUI thread only.
CRijndael credentialCipher();

QString encodePassword(CRijndael& cipher, const QString& plain);
QString decodePassword(CRijndael& cipher, const QString& stored);  // empty if damaged or the key differs
