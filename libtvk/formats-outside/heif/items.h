// The items of a HEIF file: pictures, their parts, and metadata.
#pragma once

#include <string>
#include <vector>

#include "libtvk/formats-outside/shared/boxes.h"

struct HeifItem {
    uint32_t id = 0, type = 0;
    int version = 0;  // of its entry
    bool isHidden = false;
};
// For each entry of an "iinf" box.
void heifEachItem(FileBytes& file, const Box& list, const std::function<void(const HeifItem&)>& visit);

// For each item in an "iloc" box that lies in the file, with the places of its first bytes and its end.
void heifEachPlace(FileBytes& file, const Box& box,
                   const std::function<void(uint32_t id, int64_t start, int64_t end)>& visit);

struct HeifReference {
    uint32_t type = 0, from = 0;
    std::vector<uint32_t> to;
};
// For each entry of an "iref" box.
void heifEachReference(FileBytes& file, const Box& references,
                       const std::function<void(const HeifReference&)>& visit);

// The number of the main picture, from a "pitm" box.
uint32_t heifPrimary(FileBytes& file, const Box& box);

// Debian 12's libheif refuses a file in which an auxiliary picture, a thumbnail or metadata belongs to
// several pictures, as in those of newer telephones. Returns the content of the "meta" box with one picture
// for each, and with the same size. Empty when nothing is to be changed.
std::string heifWithOneReferenceEach(FileBytes& file, const Box& meta);

// What libheif doesn't say about a picture with its tiles and its transparency.
struct HeifCoding {
    int64_t pixels = 0;                                // that are decoded for it; 0 when unknown
    bool hasRandomColours = false;                     // when it is decoded
    bool isPaddedLeft = false, isPaddedAbove = false;  // otherwise at the right and below
};
HeifCoding heifCodingOf(FileBytes& file, const Box& meta, uint32_t picture);

// Coded pictures consist of whole blocks. Those that are not cut have less than this behind the picture.
const int heifLargestBlock = 64;
