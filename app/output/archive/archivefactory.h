// The types of archives, and how they are recognised.
#pragma once

#include <QMap>

#include "app/output/archive/archive.h"

namespace trovask {

class ArchiveCreatorInterface {
public:
    virtual ~ArchiveCreatorInterface() = default;
    virtual Archive::Type type() const = 0;
    virtual std::unique_ptr<ArchiveImpl> create() const = 0;
    virtual bool couldBe(QIODevice* device) const = 0;
    virtual QString extension() const = 0;  // without the dot
};

class ArchiveFactory {
public:
    static ArchiveFactory* instance();

    // Ignored if the type already has a creator. The factory does not own the creator.
    void registerArchiveType(Archive::Type type, const ArchiveCreatorInterface* creator);

    // Null or false for a type that is not registered.
    std::unique_ptr<ArchiveImpl> create(Archive::Type type) const;
    bool couldBe(Archive::Type type, QIODevice* device) const;
    QString extension(Archive::Type type) const;
    QList<Archive::Type> types() const { return m_creators.keys(); }

private:
    ArchiveFactory();

    QMap<Archive::Type, const ArchiveCreatorInterface*> m_creators;
};

Archive::Type fromName(const QString& name);
Archive::Type fromPeek(QIODevice* device);

}  // namespace trovask
