/*
 * Polls a condition, first without a box and then from a timer inside a modal dialog, whose result
 * tells completion from cancelling.
 */
#include "app/main/diskwait.h"

#include <QCoreApplication>
#include <QLabel>
#include <QProgressDialog>
#include <QTimer>

using namespace std::chrono_literals;

bool waitWithBox(QWidget* parent, const QString& path,
                 const std::function<bool(std::chrono::milliseconds)>& isDone)
{
    // Work that ends within 250 ms shows no box.
    if (isDone(250ms))
        return true;

    QProgressDialog box(parent);
    box.setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    box.setRange(0, 0);
    auto* const label = new QLabel(QCoreApplication::translate("DlgConvert", "Waiting for %1").arg(path));
    // Otherwise a path that looks like markup would be rendered as such.
    label->setTextFormat(Qt::PlainText);
    box.setLabel(label);

    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &box, [&] {
        if (isDone(0ms))
            box.accept();
    });
    look.start(50ms);
    return box.exec() == QDialog::Accepted;
}
