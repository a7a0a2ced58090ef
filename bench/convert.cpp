// Converts a folder of pictures as the program does, to be timed beside other programs.
//
//     bench-convert [OPTION...] IN OUT
//     -t THREADS                  number of threads; without it files are converted one by one
//     -f FORMAT[:NAME=VALUE,...]  the output format with its options, named as in scripts
//     -a ACTION[:NAME=VALUE,...]  an action with its parameters, named as in scripts; repeatable
//     -o MODE                     what becomes of existing files, numbered as in scripts
//     -d                          the originals go to the trash
//
// Parameters that are not given take the defaults of the action's panel. To halve the size of pictures:
//     bench-convert -t 8 -f jpeg:quality=90 -a Resize:unit=1,width=50,height=50 IN OUT
#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <cstdio>

#include "app/convert/actions/registry.h"
#include "app/core/icons.h"
#include "app/core/settings/fileformat.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/run/batchrun.h"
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

RunSettings makeSettings(const QCommandLineParser& line, const ActionRegistry& actions)
{
    RunSettings settings;
    settings.usesFolder = true;
    settings.folder = QDir(line.positionalArguments()[1]).absolutePath();
    settings.nameTemplate = "{Filename}";
    settings.overwriteMode = line.value("o").toInt();
    settings.deleteSource = line.isSet("d");
    settings.keepColorProfile = true;
    settings.usesCores = line.isSet("t");
    settings.coreCount = line.value("t").toInt();
    if (line.isSet("f")) {
        const Named format = parse(line.value("f"));
        settings.format = format.name;
        const bool hasOptions = line.value("f").contains(':');
        if (settings.obstacle(RunSettings::Unattended) ||
            (hasOptions && !settings.save.importFormat(format.name, format.params)))
            fail("cannot write " + format.name);
    }
    for (const QString& text : line.values("a")) {
        const Named action = parse(text);
        const ProcessBase* const found = findAction(actions, action.name);
        if (!found)
            fail("no action " + action.name);
        settings.actions.append({found, found->withDefaults(action.params)});
    }
    return settings;
}

int run(const RunSettings& settings, const QDir& in)
{
    QStringList files;
    for (const QString& name : in.entryList(QDir::Files))
        files += in.absoluteFilePath(name);
    BatchRun run(settings, files);
    QEventLoop loop;
    QStringList log;
    QObject::connect(&run, &BatchRun::line, &loop, [&](const QString& line) { log += line; });
    QObject::connect(&run, &BatchRun::ended, &loop, &QEventLoop::quit);
    run.start();
    loop.exec();
    if (!run.result().isSuccess())
        fprintf(stderr, "%s\n", qUtf8Printable(log.join('\n')));
    return run.result().isSuccess() ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");  // panels and fonts need a platform, but no screen
    QApplication application(count, arguments);
    QCommandLineParser line;
    line.addOptions({{"t", "Threads", "threads"},
                     {"f", "Format", "format"},
                     {"a", "Action", "action"},
                     {"o", "Overwrite mode", "mode"},
                     {"d", "Delete originals"}});
    line.process(application);
    if (line.positionalArguments().size() != 2)
        fail("two folders are needed");

    initIcons();
    tvkInitLibraryEx(true);
    MySingleton<TVKSettings>::instance();
    MySingleton<FileFormat>::instance();
    XmpMeta::initStatic();
    const ActionRegistry actions = createActions();
    const int result = run(makeSettings(line, actions), line.positionalArguments()[0]);
    XmpMeta::exitStatic();
    tvkExitLibrary();
    return result;
}
