// Packets in several parts: JPEG files split long ones, and a sidecar adds to the picture's own.
#pragma once

struct _tvk_metadatentry;

// Moves the longest properties of a packet that does not fit into one marker of a JPEG file to a second
// packet, which is stored in parts. The list is unchanged if that is impossible.
void splitXmp(_tvk_metadatentry*& list, int largestMarker);

// Adds what only the other list's packet has. False if something of it could not be added.
bool addMissingXmp(_tvk_metadatentry* packet, _tvk_metadatentry*& other);
