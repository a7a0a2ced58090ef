// The fixture of the output tests: fresh settings, a picture folder, and a timer that records and closes
// every message box.
#pragma once

#include <QMessageBox>
#include <QSettings>
#include <QTest>
#include <QTimer>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "tests/app/support/application.h"
#include "tests/app/support/picturefolder.h"

class Output : public testing::Test {
protected:
    Output()
    {
        MySingleton<GeneralSettings>::instance().store().clear();
        QObject::connect(&m_watch, &QTimer::timeout, [this] {
            if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                EXPECT_EQ(box->textFormat(), Qt::PlainText);
                messages += box->text();
                box->close();
            }
        });
        m_watch.start(5);
    }

    QStringList add(const QStringList& pictures) const
    {
        QStringList paths;
        for (const QString& picture : pictures) {
            folder.add(picture);
            paths += folder.path(picture.section('=', 0, 0));
        }
        return paths;
    }

    PictureFolder folder;
    QStringList messages;
    mutable QWidget window;  // somebody is there to be told

private:
    QTimer m_watch;
};
