/*
 * Feeds a play with steps, either random ones, noted as they are handed out, or those read from
 * such a file. The files are opened before inIsolation forks, as the child can't reach them by
 * path once it is locked in.
 */
#include "fuzz/window/plays.h"

#include <QFile>

#include "fuzz/window/chooser.h"
#include "fuzz/window/isolation.h"

int playAtRandom(const Use& use, unsigned seed, int count, const QString& path, int output)
{
    QFile log(path);
    // Unbuffered, so that the step that crashes the child is already in the file.
    log.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    const auto play = [&] {
        Chooser chooser(seed);
        use([&, left = count]() mutable -> std::optional<Step> {
            if (!left--)
                return {};
            const Step step = chooser.next();
            log.write(step.join('\t').toUtf8() + '\n');
            return step;
        });
    };
    return inIsolation(play, output);
}

int repeatSteps(const Use& use, const QString& path, int output)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    QList<Step> steps;
    // Each line loses its last character, the line end.
    while (!file.atEnd())
        steps += QString::fromUtf8(file.readLine().chopped(1)).split('\t');
    const auto play = [&] {
        use([&]() -> std::optional<Step> {
            return steps.isEmpty() ? std::nullopt : std::optional(steps.takeFirst());
        });
    };
    return inIsolation(play, output);
}
