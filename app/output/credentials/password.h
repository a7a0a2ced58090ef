// The form in which passwords and tokens lie in the settings store: AES-128 under the user's key, in base32.
#pragma once

#include <QString>

#include "app/output/credentials/rijndael.h"

// Keyed with the user's own random key, which lies in a private file beside the settings and is made at first
// use. Where no such file can be written, passwords last until the program ends. For the interface thread.
CRijndael credentialCipher();

QString encodePassword(CRijndael& cipher, const QString& plain);
QString decodePassword(CRijndael& cipher, const QString& stored);  // empty when damaged or of another key
