// Times the steps of zooming and scrolling, with a picture of 50 megapixels in a view of 1920 x 1080.
//
//     QT_QPA_PLATFORM=offscreen bench-view
//
// The times are processor time, from the step to the end of its painting.
#include <QApplication>
#include <cstdio>
#include <random>

#include "app/view/image/mybitmapview.h"
#include "app/view/image/mybitmapwidget.h"
#include "bench/measures.h"

namespace {

// Measures how long a bitmap view takes to zoom and scroll for four pixel types. measure() builds
// its own window and a noise picture, which is the same in each run because the generator keeps
// its default seed, and reduces the picture to levels for the view. It then zooms in step by step
// and scrolls nine times at each step. timeOf() handles the pending events before it stops the
// clock, so that painting is counted with its cause.
Bitmap noise(int type)
{
    const Bitmap picture(8660, 5774, type);
    std::generate_n(picture.bits(), picture.bytesUsed(), std::minstd_rand());
    return picture;
}

double timeOf(const std::function<void()>& step)
{
    const double start = milliseconds(CLOCK_PROCESS_CPUTIME_ID);
    step();
    QApplication::processEvents();
    return milliseconds(CLOCK_PROCESS_CPUTIME_ID) - start;
}

void measure(const char* name, int type)
{
    MyBitmapWidget host;
    MyBitmapView* const view = host.view();
    host.resize(QSize(1920, 1080) / view->devicePixelRatio());
    host.show();
    view->setHighZoomQuality(true, false);
    const Bitmap picture = noise(type);
    BitmapLevels levels;
    printf("%s, reduced in %.0f ms\n", name, timeOf([&] { levels = BitmapLevels::reduce(picture); }));
    // The time is dropped; the call only gets the first painting done before the first zoom is
    // timed.
    timeOf([&] { view->set(QString(), levels, {}); });

    while (view->zoom() < 1600) {
        const double zooming = timeOf([&] { view->zoomIn(); });
        double scrolling[9];
        for (double& time : scrolling)
            time = timeOf([&] { view->setYPosition(view->position().y() + 7); });
        // Once sorted, entry 4 of the nine is the median and entry 8 the slowest.
        std::sort(std::begin(scrolling), std::end(scrolling));
        printf("%6.0f %%  zoom %5.1f ms  scroll %5.1f ms, at most %5.1f  %6.1f MB\n", view->zoom(), zooming,
               scrolling[4], scrolling[8], usedBytes() / 1e6);
    }
}

}  // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    measure("RGB", tvkTypeRgb);
    measure("RGBA", tvkTypeRgba);
    measure("Palette", tvkTypePalette);
    measure("One bit", tvkTypeBit);
}
