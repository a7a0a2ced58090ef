/*
 * Appends the four corner names, which QT_TRANSLATE_NOOP marks for lupdate and translate() looks
 * up when the combo box is filled.
 */
#include "app/panels/actions/image/corners.h"

#include <QComboBox>
#include <QCoreApplication>

void addCorners(QComboBox* combo)
{
    for (const char* const corner :
         {QT_TRANSLATE_NOOP("Convert", "Top-Left"), QT_TRANSLATE_NOOP("Convert", "Top-Right"),
          QT_TRANSLATE_NOOP("Convert", "Bottom-Left"), QT_TRANSLATE_NOOP("Convert", "Bottom-Right")})
        combo->addItem(QCoreApplication::translate("Convert", corner));
}
