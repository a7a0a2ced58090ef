// The merged picture: which of its channels are shown, what else it has, and whether it is there at all.
#pragma once

#include "libtvk/formats/psd/pages.h"

// Some programs mark a document as transparent but do not blend its colours onto white, so the pixels decide.
// Others blend without the mark: with PsdFixAlpha, those documents and grey ones are examined too.
short tvkOpenShownPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                              PsdPage* page);

// Whether there are selections or spot colours behind the channels that are shown. One without any difference
// says nothing.
bool tvkHasOtherPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                            size_t shown);

// Whether something else lies in the place of a merged picture.
bool tvkLacksPsdMerged(const PsdDocument& document, const PsdPage& page);
