// Texts that cameras, telephones and programs write by themselves. All others are taken for words of people.
#pragma once

#include <QString>
#include <QStringList>

#include "libtvk/api/metadata.h"

const int longestCameraName = 64;  // some programs that make pictures put whole texts in its place

// Whether a PNG file's texts hold what an editor can open again, such as a diagram. To people that is the
// file's content, and they do not expect it to go with the metadata.
bool holdsDocument(const _tvk_metadatentry* list);

class MachineTexts {
public:
    // Many cameras give each picture the same caption, such as "SONY DSC" or "OLYMPUS DIGITAL CAMERA", or the
    // file's first path. Programs copy it into the other kinds of metadata.
    explicit MachineTexts(const _tvk_metadatentry* list);

    // True also for numbers, binary data and the like, which are no words.
    bool hold(const QString& text) const;
    // For the texts of a PNG file, which have a key.
    bool holdNamed(const QString& key, const QString& text) const;
    // For the name of an XMP property with its prefix, such as "exif:LensModel".
    bool holdProperty(const QString& name, const QString& text) const;

private:
    QStringList m_camera;
};
