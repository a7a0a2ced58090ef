// List models of presets, each with a preview on the sample picture. A thread renders the previews; until
// then a row shows the plain sample.
#pragma once

#include <QAbstractListModel>
#include <QIcon>
#include <QImage>
#include <QThread>
#include <QVector>
#include <memory>

struct TVK_BITMAP;

class ConvertActionThread : public QThread {
    Q_OBJECT

public:
    virtual int presetCount() const = 0;
    // The caller must free the result, even after a failure.
    virtual bool applyPreset(TVK_BITMAP* source, TVK_BITMAP* result, int index) const = 0;

signals:
    void processed(int index, const QImage& image);

private:
    void run() override;
};

class ConvertActionModel : public QAbstractListModel {
public:
    // Starts the worker. It stops with the model or when the application quits, before the library shuts
    // down.
    ConvertActionModel(std::unique_ptr<ConvertActionThread> worker, QObject* parent);
    ~ConvertActionModel() override;

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

private:
    virtual QString nameOf(int row) const = 0;
    void onProcessed(int row, const QImage& image);
    void endWorker();

    const std::unique_ptr<ConvertActionThread> m_worker;
    QVector<QIcon> m_icons;
};
