/*
 * Reads three options from the store into a local struct through a table of keys, defaults and
 * ranges, then copies them to metaOptions and Description, where the metadata code finds them.
 */
#include "app/core/settings/metasettings.h"

#include "app/core/settings/storedoption.h"
#include "app/meta/description.h"
#include "app/meta/options.h"

namespace {

struct Stored {
    int iptcCodePage, commentCodePage;
    bool useUtf8ForDescription;
};

}  // namespace

void loadMetaOptions(const QSettings& store)
{
    const OptionRange codePages = {0, 27};
    const StoredOption<Stored> options[] = {
        {"IPTC/defaultCodec", &Stored::iptcCodePage, 0, codePages},
        {"Metadata/commentCodec", &Stored::commentCodePage, 0, codePages},
        {"Metadata/useUtf8ForDescription", &Stored::useUtf8ForDescription, false},
    };
    // Its fields start uninitialised, so each one needs a row in the table above.
    Stored stored;
    readOptions(stored, options, store);
    metaOptions.iptcCodePage = stored.iptcCodePage;
    metaOptions.commentCodePage = stored.commentCodePage;
    Description::s_useUtf8 = stored.useUtf8ForDescription;
}
