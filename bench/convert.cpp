// Converts a folder of pictures as the program does, to be timed beside other programs.
//
//     bench-convert [OPTION...] IN OUT
//     -t THREADS                  number of threads; without it files are converted one by one
//     -f FORMAT[:NAME=VALUE,...]  the output format with its options, named as in scripts
//     -a ACTION[:NAME=VALUE,...]  an action with its parameters, named as in scripts; repeatable
//
// Parameters that are not given take the defaults of the action's panel. To halve the size of pictures:
//     bench-convert -t 8 -f jpeg:quality=90 -a Resize:unit=1,width=50,height=50 IN OUT
#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <cstdio>

#include "app/convert/actions/registry.h"
#include "app/convert/convertthread.h"
#include "app/core/icons.h"
#include "app/core/settings/fileformat.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"

namespace {

struct Named {
    QString name;
    ParamList params;
};

Named parse(const QString& text)
{
    Named result = {text.section(':', 0, 0), {}};
    for (const QString& param : text.section(':', 1).split(',', Qt::SkipEmptyParts))
        result.params[param.section('=', 0, 0)] = param.section('=', 1);
    return result;
}

[[noreturn]] void fail(const QString& text)
{
    fprintf(stderr, "bench-convert: %s\n", qUtf8Printable(text));
    exit(2);
}

ConvertJob makeJob(const QCommandLineParser& line, const ActionRegistry& actions)
{
    ConvertJob job;
    const QDir in(line.positionalArguments()[0]);
    for (const QString& name : in.entryList(QDir::Files))
        job.inputs += in.absoluteFilePath(name);
    job.folder = QDir(line.positionalArguments()[1]).absolutePath();
    job.nameTemplate = "{Filename}";
    if (line.isSet("f")) {
        const Named format = parse(line.value("f"));
        job.format = tvkFormatGetIndex(format.name.toLatin1());
        const bool hasOptions = line.value("f").contains(':');
        if (!tvkFormatIsWritable(job.format) ||
            (hasOptions && !job.save.importFormat(format.name, format.params)))
            fail("cannot write " + format.name);
    }
    for (const QString& text : line.values("a")) {
        const Named action = parse(text);
        const ProcessBase* const found = findAction(actions, action.name);
        if (!found)
            fail("no action " + action.name);
        job.actions.append({found, found->withDefaults(action.params)});
    }
    return job;
}

int run(const ConvertJob& job, int threads)
{
    ConvertThread thread(job);
    QEventLoop loop;
    int failures = 0;
    const auto count = [&](int, const QString& path, const ConvertThread::MapInfo&, int result) {
        if (result)
            fprintf(stderr, "%s: %d\n", qUtf8Printable(path), result);
        failures += result != 0;
    };
    QObject::connect(&thread, &ConvertThread::loaded, &loop, count);
    QObject::connect(&thread, &ConvertThread::saved, &loop, count);
    QObject::connect(&thread, &ConvertThread::info, &loop, [](int, const QString& path, const QString& text) {
        fprintf(stderr, "%s: %s\n", qUtf8Printable(path), qUtf8Printable(text));
    });
    QObject::connect(&thread, &ConvertThread::finished, &loop, &QEventLoop::quit);
    QObject::connect(&thread, &ConvertThread::concurrentFinished, &loop, &QEventLoop::quit);
    if (threads > 0 && thread.concurrentInitialize().result())
        thread.concurrentExecute(threads);
    else
        thread.start();
    loop.exec();
    return failures ? 1 : 0;
}

}  // namespace

int main(int count, char** arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");  // panels and fonts need a platform, but no screen
    QApplication application(count, arguments);
    QCommandLineParser line;
    line.addOptions({{"t", "Threads", "threads"}, {"f", "Format", "format"}, {"a", "Action", "action"}});
    line.process(application);
    if (line.positionalArguments().size() != 2)
        fail("two folders are needed");

    initIcons();
    tvkInitLibraryEx(true);
    MySingleton<TVKSettings>::instance();
    MySingleton<FileFormat>::instance();
    XmpMeta::initStatic();
    const ActionRegistry actions = createActions();
    const int result = run(makeJob(line, actions), line.value("t").toInt());
    XmpMeta::exitStatic();
    tvkExitLibrary();
    return result;
}
