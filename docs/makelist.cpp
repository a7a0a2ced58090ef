// Writes the list of formats and actions from the program's own tables, as Markdown: makelist FILE
#include <QCoreApplication>
#include <QSaveFile>
#include <QTextStream>
#include <algorithm>

#include "app/convert/actions/registry.h"
#include "libtvk/api/library.h"
#include "libtvk/core/formattable.h"

namespace {

// Builds a Markdown page from the action registry and the library's format table, so the page
// follows the code. main() opens the output and initialises the library, then has both functions
// write to one text stream, actions first. The output replaces an existing file only at the final
// commit.
void listActions(QTextStream& out)
{
    const ActionRegistry actions = createActions();
    out << "## " << actions.size() << " actions\n";
    const std::pair<ProcessBase::Category, const char*> menus[] = {{ProcessBase::Image, "Image"},
                                                                   {ProcessBase::Map, "Map"},
                                                                   {ProcessBase::Filter, "Filter"},
                                                                   {ProcessBase::Misc, "Misc"}};
    for (const auto& [category, title] : menus) {
        QStringList names;
        for (const auto& action : actions)
            if (action->category() == category)
                names += action->name();
        out << "\n**" << title << ":** " << names.join(", ") << '\n';
    }
}

void listFormats(QTextStream& out)
{
    FormatRows rows = tvkFormats();
    // Ignores case; rows with equal descriptions keep the order of the table.
    std::stable_sort(rows.begin(), rows.end(), [](const _tvk_format& a, const _tvk_format& b) {
        return qstricmp(a.Description, b.Description) < 0;
    });
    const auto read = std::count_if(rows.begin(), rows.end(), [](auto& row) { return bool(row.Load); });
    const auto written = std::count_if(rows.begin(), rows.end(), [](auto& row) { return bool(row.Save); });
    out << "## " << read << " formats are read, " << written << " written\n\n"
        << "\"Preview\" is the picture that a document carries of itself.\n\n"
        << "| Format | Extensions | Read | Written |\n|---|---|---|---|\n";
    for (const _tvk_format& row : rows) {
        // The preview flag counts only for a format that has a loader; without one the cell stays
        // empty.
        const char* const reading = !row.Load ? "" : row.PictureFlags & tvkPicturePreview ? "preview" : "yes";
        // Extensions are separated by commas in the table; "jpg,jpeg" becomes "jpg jpeg".
        out << "| " << QString(row.Description) << " | " << QString(row.Extensions).replace(',', ' ') << " | "
            << reading << " | " << (row.Save ? "yes" : "") << " |\n";
    }
}

}  // namespace

int main(int count, char** arguments)
{
    const QCoreApplication application(count, arguments);
    QSaveFile file(application.arguments().value(1));
    // Without an argument the file name is empty, opening fails, and the message shows the usage
    // with the reason.
    if (!file.open(QIODevice::WriteOnly)) {
        qWarning("makelist FILE: %s", qUtf8Printable(file.errorString()));
        return 1;
    }
    tvkSetExeArg(arguments[0]);
    tvkInitLibraryEx(true);
    QTextStream out(&file);
    // Must come before the first output; otherwise the text would be encoded by the locale.
    out.setCodec("UTF-8");
    out << "# Formats and actions\n\nWritten from the program's own tables on Debian 12, by "
           "`cmake --build --preset release --target list`.\n\n";
    listActions(out);
    out << '\n';
    listFormats(out);
    // The stream has a buffer of its own, and what is still in it at the commit would be missing
    // from the file.
    out.flush();
    tvkExitLibrary();
    // Fails if an earlier write failed, and then the old file stays as it was.
    return file.commit() ? 0 : 1;
}
