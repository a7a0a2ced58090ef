// Generates the pictures shipped with the program, as a build step: makeaddons FOLDER
#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QPainter>
#include <QVector3D>
#include <cmath>

namespace {

// Smoothstep: 0 at start, 1 at end.
double ramp(double value, double start, double end)
{
    const double t = qBound(0.0, (value - start) / (end - start), 1.0);
    return t * t * (3 - 2 * t);
}

// Masks have the aspect ratio of most photographs. Coordinates are in pixels from the centre.
const int maskWidth = 1800, maskHeight = 1200;

// The signed distance (positive inside) to a rounded rectangle that is inset by margin from the mask's edges.
double depthInBox(double x, double y, double margin, double radius)
{
    const double across = std::abs(x) - maskWidth / 2 + margin + radius;
    const double down = std::abs(y) - maskHeight / 2 + margin + radius;
    return radius - std::hypot(qMax(across, 0.0), qMax(down, 0.0)) - qMin(qMax(across, down), 0.0);
}

const struct {
    const char* name;
    double (*shown)(double x, double y);  // how visible the picture is there, from 0 to 1
} masks[] = {
    {"Oval", [](double x, double y) { return ramp(std::hypot(x * maskHeight / maskWidth, y), 580, 576); }},
    {"Circle", [](double x, double y) { return ramp(std::hypot(x, y), 580, 577); }},
    {"Rounded corners", [](double x, double y) { return ramp(depthInBox(x, y, 0, 150), -2.5, 0.5); }},
    {"Soft edge", [](double x, double y) { return ramp(depthInBox(x, y, 0, 220), 0, 200); }},
    {"Fade", [](double, double y) { return ramp(y, maskHeight / 2, -maskHeight / 6); }},
    {"Stripes", [](double, double y) { return ramp(std::abs(std::remainder(y, 40)), 3, 6); }},
};

QImage drawMask(double (*shown)(double x, double y))
{
    QImage mask(maskWidth, maskHeight, QImage::Format_Grayscale8);
    for (int y = 0; y < maskHeight; ++y) {
        uchar* const row = mask.scanLine(y);
        for (int x = 0; x < maskWidth; ++x)
            row[x] = uchar(qRound(255 * shown(x + 0.5 - maskWidth / 2, y + 0.5 - maskHeight / 2)));
    }
    return mask;
}

typedef QVector3D Colour;  // red, green and blue from 0 to 1
typedef Colour (*Film)(Colour);

Colour saturated(Colour colour, float factor)
{
    const Colour grey = Colour(1, 1, 1) * Colour::dotProduct(colour, {0.299f, 0.587f, 0.114f});
    return grey + (colour - grey) * factor;
}

// Blends each channel towards an S-curve by its amount; a negative amount reduces contrast.
Colour contrasted(Colour colour, Colour amounts)
{
    for (int i = 0; i < 3; ++i)
        colour[i] += (float(ramp(colour[i], 0, 1)) - colour[i]) * amounts[i];
    return colour;
}

// The middle tones of each channel rise by up to a quarter of its amount; black and white stay.
Colour lifted(Colour colour, Colour amounts)
{
    return colour + colour * (Colour(1, 1, 1) - colour) * amounts;
}

const struct {
    const char* name;
    Film film;
} films[] = {
    {"Warm",
     [](Colour c) {
         return lifted(c, {0.35f, 0.08f, -0.35f});
     }},
    {"Cool",
     [](Colour c) {
         return lifted(c, {-0.3f, 0, 0.35f});
     }},
    {"Faded",
     [](Colour c) { return Colour(0.15f, 0.14f, 0.15f) + saturated(c, 0.65f) * Colour(0.8f, 0.79f, 0.74f); }},
    {"Vivid",
     [](Colour c) {
         return saturated(contrasted(c, {0.3f, 0.3f, 0.3f}), 1.3f);
     }},
    {"Mono",
     [](Colour c) {
         return contrasted(saturated(c, 0), {0.4f, 0.4f, 0.4f});
     }},
    {"Cross",
     [](Colour c) {
         return contrasted(c, {1, 0.6f, -0.3f}) * Colour(1, 1, 0.7f) + Colour(0, 0, 0.12f);
     }},
};

QRgb developed(Film film, Colour colour)
{
    const Colour result = film(colour) * 255;
    const auto level = [&](int channel) { return qBound(0, qRound(result[channel]), 255); };
    return qRgb(level(0), level(1), level(2));
}

// A colour lookup table with 64 levels per channel, row by row: red varies fastest, then green.
QImage drawTable(Film film)
{
    const int side = 512, levels = 64;
    QImage table(side, side, QImage::Format_RGB32);
    for (int cell = 0; cell < side * side; ++cell) {
        const Colour colour(cell % levels, cell / levels % levels, cell / levels / levels);
        table.setPixel(cell % side, cell / side, developed(film, colour / (levels - 1)));
    }
    return table;
}

QImage drawThumb(Film film, QImage sample)
{
    for (int y = 0; y < sample.height(); ++y)
        for (int x = 0; x < sample.width(); ++x) {
            const QRgb old = sample.pixel(x, y);
            sample.setPixel(x, y, developed(film, Colour(qRed(old), qGreen(old), qBlue(old)) / 255));
        }
    return sample;
}

const int sampleSide = 192;

QBrush downwards(double top, QColor upper, double bottom, QColor lower)
{
    QLinearGradient gradient(0, top, 0, bottom);
    gradient.setColorAt(0, upper);
    gradient.setColorAt(1, lower);
    return gradient;
}

// Fills the area below a skyline of summed sine waves; more roughness gives the short waves more weight.
void drawRidge(QPainter& painter, double level, double height, double roughness, double phase,
               const QBrush& brush)
{
    QPolygonF outline = QVector{QPointF(sampleSide, sampleSide), QPointF(0, sampleSide)};
    for (int x = 0; x <= sampleSide; ++x) {
        double rise = 0;
        for (int wave = 0; wave < 5; ++wave)
            rise += std::pow(roughness, wave) * std::sin(x * std::pow(2.1, wave) / 28 + phase * (wave + 1));
        outline << QPointF(x, level - height * rise);
    }
    painter.setBrush(brush);
    painter.drawPolygon(outline);
}

void drawFir(QPainter& painter, QPointF foot, double height)
{
    painter.setBrush(downwards(foot.y() - height, "#2c6435", foot.y(), "#0c2414"));
    for (const double share : {1.0, 0.72, 0.45}) {
        const QPointF top = foot - QPointF(0, height);
        painter.drawPolygon(QPolygonF(
            {top, top + QPointF(0.26, 1) * height * share, top + QPointF(-0.26, 1) * height * share}));
    }
}

// A landscape with all tones from black to white and the main hues, so that every preset shows on it.
QImage drawSample()
{
    QImage sample(sampleSide, sampleSide, QImage::Format_RGB32);
    QPainter painter(&sample);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.fillRect(sample.rect(), downwards(0, "#2f6fc4", 105, "#f6dcb4"));
    QRadialGradient sun(142, 40, 46);
    sun.setStops({{0, Qt::white},
                  {0.25, QColor("#fffbe0")},
                  {0.32, QColor(255, 235, 160, 150)},
                  {1, QColor(255, 235, 160, 0)}});
    painter.fillRect(sample.rect(), sun);
    drawRidge(painter, 80, 17, 0.5, 5.9, downwards(52, Qt::white, 96, "#5d6f9a"));
    drawRidge(painter, 106, 8, 0.4, 2.6, downwards(92, "#48697a", 124, "#223f42"));
    painter.fillRect(0, 122, sampleSide, sampleSide, downwards(122, "#a8d2e2", 160, "#1f6d9c"));
    drawRidge(painter, 153, 7, 0.15, 1.0, downwards(140, "#9cbf45", sampleSide, "#2c5a1c"));
    painter.fillRect(88, 148, 34, 22, QColor("#c5362b"));
    painter.fillRect(94, 154, 8, 8, QColor("#ffe9a8"));
    painter.fillRect(108, 154, 8, 16, QColor("#f4f1ea"));
    painter.setBrush(QColor("#3a2f2e"));
    painter.drawPolygon(QVector{QPointF(83, 149), QPointF(105, 132), QPointF(127, 149)});
    drawFir(painter, {24, 184}, 84);
    drawFir(painter, {52, 174}, 52);
    drawFir(painter, {168, 180}, 60);
    painter.end();
    return sample;
}

}  // namespace

int main(int count, char** arguments)
{
    const QCoreApplication application(count, arguments);  // needed to find Qt's JPEG plug-in
    if (count != 2)
        qFatal("usage: makeaddons FOLDER");
    const QDir folder(application.arguments()[1]);
    const auto save = [&](const QImage& image, const QString& name, int quality = -1) {
        const QFileInfo file(folder, name);
        if (!QDir().mkpath(file.path()) || !image.save(file.filePath(), nullptr, quality))
            qFatal("makeaddons: cannot write %s", qUtf8Printable(file.filePath()));
    };
    const QImage sample = drawSample();
    for (const auto& mask : masks)
        save(drawMask(mask.shown), QString("Masks/%1.png").arg(mask.name));
    for (const auto& [name, film] : films) {
        save(drawTable(film), QString("clut/%1.png").arg(name));
        save(drawThumb(film, sample), QString("clut/%1.thumb.jpg").arg(name), 92);
    }
    save(sample, "Thumbs/org.png");  // written last: the build uses it as the stamp file
}
