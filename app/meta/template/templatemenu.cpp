// The menu of the template tokens.
#include <QCoreApplication>
#include <QLineEdit>
#include <QMenu>
#include <QTextEdit>

#include "app/meta/template/template.h"
#include "app/meta/template/templatetokens.h"

namespace {

struct Group {
    TokenGroup group;
    const char* title;  // empty for the top-level menu
    unsigned shownBy;   // the flag required to show the group
};

const Group groups[] = {
    {TokenGroup::Top, "", 0},
    {TokenGroup::File, QT_TRANSLATE_NOOP("Info", "File"), 0},
    {TokenGroup::Image, QT_TRANSLATE_NOOP("Info", "Image"), 0},
    {TokenGroup::SavedImage, QT_TRANSLATE_NOOP("Info", "Saved Image"), menuWithSavedImage},
    {TokenGroup::Exif, "EXIF", 0},
    {TokenGroup::Iptc, "IPTC", 0},
    {TokenGroup::Xmp, "XMP", menuWithXmp},
    {TokenGroup::Extra, QT_TRANSLATE_NOOP("Info", "Extra"), 0},
};

// The counter, file index, zoom and rating items are shown unless a flag hides them; the output
// names need a flag to appear. The null test drops the bare "XMP:" entry but keeps separators,
// whose text is empty.
bool isShown(const TemplateToken& token, unsigned flags)
{
    if (!token.menuText)
        return false;
    // Relies on the IDs from tag status to categories, 18 to 23, being consecutive.
    if (token.id >= tokenTagStatus && token.id <= tokenCategories)
        return !(flags & menuWithoutRating);
    switch (token.id) {
        case tokenCounter:
            return !(flags & menuWithoutCounter);
        case tokenFileIndex:
            return !(flags & menuWithoutFileIndex);
        case tokenZoom:
            return !(flags & menuWithoutZoom);
        case tokenOutputName:
        case tokenOutputFile:
            return flags & menuWithOutputName;
    }
    return true;
}

QString insertion(const TemplateToken& token)
{
    // The parser takes a bare run of # as the counter; "{#}" would stay literal text.
    if (token.id == tokenCounter)
        return "#";
    // The date alone, and no time, is what names and captions mostly want.
    const bool isToday = token.id == tokenCurrentDate;
    return QString("{%1%2}").arg(token.name, isToday ? " [m_d_Y]" : "");
}

// Scans the whole table for one group, so the order of the table decides the order in the menu.
void addTokens(QMenu* menu, TokenGroup group, unsigned flags)
{
    for (const TemplateToken& token : templateTokens()) {
        if (token.group != group || !isShown(token, flags))
            continue;
        if (!token.name) {
            menu->addSeparator();
            continue;
        }
        // IPTC labels have a translation context of their own.
        const char* const context = group == TokenGroup::Iptc ? "InfoIptc" : "Info";
        menu->addAction(QCoreApplication::translate(context, token.menuText))->setData(insertion(token));
    }
}

}  // namespace

void TemplateMenu(const QPoint& screenPosition, QWidget* edit, unsigned flags)
{
    QMenu menu;
    for (const Group& group : groups) {
        // A group with shownBy 0 passes whatever the flags are.
        if ((flags & group.shownBy) != group.shownBy)
            continue;
        QMenu* const place =
            *group.title ? menu.addMenu(QCoreApplication::translate("Info", group.title)) : &menu;
        addTokens(place, group.group, flags);
        // A submenu left without visible entries is hidden.
        if (place != &menu)
            place->menuAction()->setVisible(!place->isEmpty());
    }
    // Choices made in submenus reach this signal too. An edit that is neither a QLineEdit nor a
    // QTextEdit gets the focus but no text.
    QObject::connect(&menu, &QMenu::triggered, edit, [edit](const QAction* chosen) {
        edit->setFocus();  // the user types on behind the token
        const QString token = chosen->data().toString();
        if (auto* line = qobject_cast<QLineEdit*>(edit))
            line->insert(token);
        else if (auto* lines = qobject_cast<QTextEdit*>(edit))
            lines->insertPlainText(token);
    });
    // Blocks until the menu closes, so the local menu outlives the choice.
    menu.exec(screenPosition);
}
