// Asks the maker's web host whether there is a newer version of the program.
#pragma once

#include <QDate>
#include <QNetworkAccessManager>
#include <QStringList>

#include "app/core/addresses.h"

class Updater : public QObject {
    Q_OBJECT

public:
    enum Frequency { Never, Daily, Weekly, Monthly };  // stored; any other number is monthly too

    // Starts a check, which deletes itself after emitting checked(). Null if none is due or no host is set.
    static Updater* create(const QDate& lastCheck, int frequency, const QByteArray& product,
                           const QByteArray& version, QObject* parent,
                           const QString& host = Address::updateHost);

signals:
    // Emitted once. The version is empty if there is no newer one, and after any failure.
    void checked(const QString& version, const QStringList& notes);

private:
    typedef QList<QByteArray> Lines;

    Updater(const QString& host, QObject* parent);

    void check(const QByteArray& product, const QByteArray& version);
    void fetch(const char* path, void (Updater::*read)(const Lines&));
    void onFinished(const Lines& index);
    void onFinished2(const Lines& notes);
    void finish(const QString& version, const QStringList& notes);

    QNetworkAccessManager* const m_manager;
    const QString m_host;
    QByteArray m_product, m_version;
};
