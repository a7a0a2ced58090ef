// TIFF tag numbers and values. Field types and byte order are in core/exif/walk.h.
#pragma once

// Names the numbers that TIFF directories contain: the tags, and the values of some of them. A tag
// is what the directory's find and number are asked for; the other enumerations are for comparison
// with the values that come back. The numbers are part of the file format and must not change.
// Where an enumerator has no number, it is one more than its predecessor, so inserting a name in
// such a run shifts those after it.
enum TiffTag {
    TiffNewSubfileType = 254,
    TiffImageWidth = 256,
    TiffImageLength = 257,
    TiffBitsPerSample = 258,
    TiffCompressionTag = 259,
    TiffPhotometricTag = 262,
    TiffFillOrder = 266,
    TiffDocumentName = 269,
    TiffImageDescription = 270,
    TiffMake = 271,
    TiffModel = 272,
    TiffStripOffsets = 273,
    TiffOrientation = 274,
    TiffSamplesPerPixel = 277,
    TiffRowsPerStrip = 278,
    TiffStripByteCounts = 279,
    TiffMaxSampleValue = 281,
    TiffXResolution = 282,
    TiffYResolution = 283,
    TiffPlanarConfiguration = 284,
    TiffPageName = 285,
    TiffXPosition = 286,
    TiffYPosition = 287,
    TiffT4Options = 292,
    TiffResolutionUnit = 296,
    TiffSoftware = 305,
    TiffDateTime = 306,
    TiffArtist = 315,
    TiffHostComputer = 316,
    TiffPredictor = 317,
    TiffColorMap = 320,
    TiffTileWidth = 322,
    TiffTileLength = 323,
    TiffTileOffsets = 324,
    TiffTileByteCounts = 325,
    TiffSubDirectories = 330,
    TiffExtraSamples = 338,
    TiffSampleFormat = 339,
    TiffJpegTables = 347,
    TiffJpegProcess = 512,
    TiffJpegInterchangeFormat = 513,
    TiffJpegInterchangeLength = 514,
    TiffJpegRestartInterval = 515,
    TiffJpegQTables = 519,
    TiffJpegDcTables = 520,
    TiffJpegAcTables = 521,
    TiffYCbCrCoefficients = 529,
    TiffYCbCrSubSampling = 530,
    TiffReferenceBlackWhite = 532,
    TiffXmp = 700,
    TiffRating = 18246,
    TiffRatingPercent = 18249,
    TiffPrivateAnnotations = 32932,
    TiffCopyright = 33432,
    TiffIptc = 33723,
    TiffPhotoshop = 34377,
    TiffLsmInformation = 34412,
    TiffExifDirectory = 34665,
    TiffIccProfile = 34675,
    TiffGpsDirectory = 34853,
    TiffPhotoshopLayers = 37724,
    // The next four follow as 40092 to 40095. tvkIsWindowsTag tests this range by its ends, so the
    // title must stay first and the subject last.
    TiffWindowsTitle = 40091,
    TiffWindowsComment,
    TiffWindowsAuthor,
    TiffWindowsKeywords,
    TiffWindowsSubject,
    TiffNoData = 42113,
    TiffPrintMatching = 50341,
    TiffDngVersion = 50706,
    TiffBlackLevelPattern = 50713,
    // This is 50714, and the run goes on to 50717 for TiffWhiteLevel.
    TiffBlackLevel,
    TiffBlackLevelOfColumn,
    TiffBlackLevelOfRow,
    TiffWhiteLevel,
    TiffRowsInterleaved = 50975,
    TiffOpcodesOfStoredCells = 51008,
    TiffOpcodesOfLevels,
    TiffOpcodesOfPicture = 51022,
    TiffColumnsInterleaved = 52547,
};

// The fax codings are the neighbours 2, 3 and 4, which _tiff_state::isFax relies on when it tests
// a range. The run without numbers ends with TiffDeflate at 8.
enum TiffCompression {
    TiffUncompressed = 1,
    TiffCcittRle,
    TiffGroup3,
    TiffGroup4,
    TiffLzw,
    TiffOldJpeg,
    TiffJpeg,
    TiffDeflate,
    TiffPackBits = 32773,
    TiffThunderscan = 32809,
    TiffOldDeflate = 32946,  // the same coding as TiffDeflate
    TiffSgiLog = 34676,
    TiffSgiLog24,
};

// Counting starts at 0 and is taken up again after the gaps: TiffPalette is 3, TiffYCbCr 6 and
// TiffLogLuv 32845.
enum TiffPhotometric {
    TiffWhiteIsZero,
    TiffBlackIsZero,
    TiffRgb,
    TiffPalette,
    TiffCmyk = 5,
    TiffYCbCr,
    TiffLab = 8,
    TiffLogL = 32844,
    TiffLogLuv,
};

// The same number means different things under different tags, so a value may be compared only
// with the field named beside it. The two flags are tested with &, since they can be combined: 5
// is a reduced picture that is also a mask.
enum TiffOtherValues {
    TiffReducedPicture = 1,      // NewSubfileType, a flag
    TiffMask = 4,                // NewSubfileType, a flag
    TiffSeparatePlanes = 2,      // PlanarConfiguration
    TiffLowBitsFirst = 2,        // FillOrder
    TiffPredictDifferences = 2,  // Predictor
    TiffPredictFloats = 3,       // Predictor
    TiffSignedSamples = 2,       // SampleFormat
    TiffFloatSamples = 3,        // SampleFormat
    TiffComplexIntegers = 5,     // SampleFormat
    TiffComplexFloats = 6,       // SampleFormat
    TiffBaselineJpeg = 1,        // JpegProcess
    TiffNoAlpha = 0,             // ExtraSamples: unspecified
    TiffMultipliedAlpha = 1,     // ExtraSamples: associated (premultiplied)
    TiffPlainAlpha = 2,          // ExtraSamples
    TiffPerInch = 2,             // ResolutionUnit
    TiffPerCentimetre = 3,       // ResolutionUnit
};

// The rating and texts that Windows adds to a picture.
inline bool tvkIsWindowsTag(int tag)
{
    // The two ratings are compared one by one because 18247 and 18248, which lie between them, do
    // not belong here.
    return tag == TiffRating || tag == TiffRatingPercent ||
           (tag >= TiffWindowsTitle && tag <= TiffWindowsSubject);
}
