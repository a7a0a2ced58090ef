// The fixture of the file list tests: a temporary folder, and helpers for a model of its files.
#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <string>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/loader/thumbloaderthread.h"
#include "app/filelist/model/itemmodel.h"
#include "tests/app/support/contents.h"
#include "tests/support/jpegfile.h"

class Files : public testing::Test {
protected:
    Files() { m_settings.filter = ItemViewSettings::AllFiles; }

    QString path(const QString& name = {}) const { return QDir(m_folder.path()).filePath(name); }

    void write(const QString& name, const std::string& content = "") const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        writeFile(path(name), content);
    }

    void writeAll(const QString& names) const
    {
        for (const QString& name : names.split(' '))
            write(name);
    }

    // Adds files by their names, and waits for them.
    void add(ItemModel& model, const QString& names) const
    {
        QStringList paths;
        for (const QString& name : names.split(' '))
            paths += path(name);
        model.addFileList(paths);
        model.finishAdding();
    }

    // Handles events until the condition holds.
    template <class Condition>
    static bool wait(const Condition& isMet)
    {
        const qint64 patience = 10000;
        QElapsedTimer time;
        for (time.start(); !isMet() && time.elapsed() < patience;)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 50);
        EXPECT_TRUE(isMet());
        return isMet();
    }

    // Waits until the loader has nothing left to do.
    static void load(ItemModel& model)
    {
        bool isComplete = false;
        const auto connection = QObject::connect(model.thread(), &ThumbLoaderThread::loadFinished,
                                                 [&](bool complete) { isComplete = complete; });
        model.setUseThread(true, 0);
        wait([&] { return isComplete; });
        QObject::disconnect(connection);
    }

    // The visible rows, as paths relative to the folder.
    std::string names(const ItemModel& model) const
    {
        QStringList names;
        for (const ItemData* const item : model.visibleItems())
            names += item->isDotDot() ? ".." : QDir(m_folder.path()).relativeFilePath(item->fullFilename());
        return names.join(' ').toStdString();
    }

    QTemporaryDir m_folder;
    ItemViewSettings m_settings;
};
