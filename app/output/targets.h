// The five targets.
#pragma once

#include <memory>

#include "app/output/outputtarget.h"

std::unique_ptr<OutputTarget> createEmailTarget(const QString& recipient);
std::unique_ptr<OutputTarget> createZipTarget(const QString& path);  // ".zip" is appended when missing
std::unique_ptr<OutputTarget> createFtpTarget(const QString& siteName);
std::unique_ptr<OutputTarget> createPicasaTarget(const QString& album);
std::unique_ptr<OutputTarget> createFlickrTarget(const QString& accountName);
