// Factories for the output targets.
#pragma once

#include <memory>

#include "app/output/outputtarget.h"

std::unique_ptr<OutputTarget> createEmailTarget(const QString& recipient);
// ".zip" is appended if missing. With mayReplace the user is asked before an existing archive is replaced;
// without it the new archive gets a numbered name.
std::unique_ptr<OutputTarget> createZipTarget(const QString& path, bool mayReplace);
// Files are replaced only if the site allows it too.
std::unique_ptr<OutputTarget> createFtpTarget(const QString& siteName, bool mayReplace);
std::unique_ptr<OutputTarget> createPicasaTarget(const QString& album);
std::unique_ptr<OutputTarget> createFlickrTarget(const QString& accountName);
