// The tokens of the template language, in the order of their menu.
#pragma once

#include <QString>
#include <vector>

class TemplateContext;

enum class TokenGroup { Top, File, Image, SavedImage, Exif, Iptc, Xmp, Extra };

enum class TokenKind {
    Plain,
    Date,      // takes a format
    Folder,    // may create folders in an output name
    Property,  // matched as a prefix; the rest is passed as the format
};

// IDs of the tokens that code refers to.
enum TokenId {
    tokenCounter = 1,
    tokenFileIndex = 14,
    tokenZoom = 15,
    tokenCurrentDate = 16,
    tokenTagStatus = 18,
    tokenRating = 19,
    tokenRatingNumber = 20,
    tokenColourLabel = 21,
    tokenColourLabelNumber = 22,
    tokenCategories = 23,
    tokenOutputName = 189,
    tokenOutputFile = 190,
};

struct TemplateToken {
    int id;                // 0 if it needs no ID
    const char* name;      // null for a separator
    const char* menuText;  // translated in the context "Info"; null if not in the menu
    QString (*value)(TemplateContext& context, int argument, const QString& format);  // null for the counter
    int argument = 0;  // for the value function: an EXIF tag or an IPTC dataset
    TokenKind kind = TokenKind::Plain;
    TokenGroup group = TokenGroup::Top;

    bool needsPicture() const;
};

const std::vector<TemplateToken>& templateTokens();
const TemplateToken* findTemplateToken(const QString& name);  // without regard to case
