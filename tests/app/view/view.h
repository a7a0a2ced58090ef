// The fixture of the view tests: an image view shown in its host widget.
#pragma once

#include <gtest/gtest.h>

#include <QScrollBar>
#include <QSignalSpy>

#include "app/view/image/mybitmapview.h"
#include "app/view/image/mybitmapwidget.h"
#include "tests/app/support/mouse.h"
#include "tests/support/picture.h"

// GoogleTest finds this by argument-dependent lookup, so it must stay in the global namespace,
// where QRect is. Without it a failed comparison would print raw bytes.
inline void PrintTo(const QRect& rect, std::ostream* out)
{
    *out << rect.x() << ',' << rect.y() << ' ' << rect.width() << 'x' << rect.height();
}

inline Bitmap painted(int width, int height, int type = tvkTypeRgb)
{
    TVK_BITMAP record = {};
    paint(&record, type, width, height);
    // The pointer turns into a Bitmap while record still exists; the caller never sees the address
    // of the local variable.
    return &record;
}

class View : public testing::Test {
protected:
    void show(const Bitmap& picture, const QSize& size, MyBitmapView::FitFlag fit = MyBitmapView::NoFit)
    {
        // Scroll bars would take room from the view. Without them it is as large as the host, and
        // the tests rely on that for their coordinates.
        host.setHideScrollbar(true);
        host.resize(size);
        host.show();
        view.setFit(fit);
        view.set(QString("/none/photo.png"), picture, {});
    }
    void show(const QSize& picture, const QSize& size, MyBitmapView::FitFlag fit = MyBitmapView::NoFit)
    {
        show(Bitmap(picture.width(), picture.height(), tvkTypeGrey), size, fit);
    }
    QImage screen() { return view.grab().toImage(); }

    MyBitmapWidget host;
    // Refers to the view inside host, so host must be declared first.
    MyBitmapView& view = *host.view();
};
