/*
 * Finds out which type an archive has and creates the implementation for it. Each type has a
 * creator object that knows its extension, its first bytes and how to make an implementation. The
 * factory looks creators up by type, and the two free functions ask it about each type in turn
 * until one matches.
 */
#include "app/output/archive/archivefactory.h"

#include "app/output/archive/zip/zipimpl.h"

namespace trovask {

namespace {

class ZipArchiveCreator : public ArchiveCreatorInterface {
public:
    Archive::Type type() const override { return Archive::ZIP; }
    std::unique_ptr<ArchiveImpl> create() const override { return std::make_unique<ZipImpl>(); }
    QString extension() const override { return "zip"; }

    bool couldBe(QIODevice* device) const override
    {
        // Opens and closes the device itself, so the device is closed again after the check,
        // whatever the result.
        const bool isZip = device->open(QIODevice::ReadOnly) && device->peek(2) == "PK";
        device->close();
        return isZip;
    }
};

// The factory stores a bare pointer to a creator and does not own it, so creators have to outlive
// it.
const ZipArchiveCreator g_zipCreator;

}  // namespace

ArchiveFactory::ArchiveFactory()
{
    registerArchiveType(g_zipCreator.type(), &g_zipCreator);
}

ArchiveFactory* ArchiveFactory::instance()
{
    // Built at the first call, which C++ makes safe even if several threads arrive together.
    static ArchiveFactory factory;
    return &factory;
}

void ArchiveFactory::registerArchiveType(Archive::Type type, const ArchiveCreatorInterface* creator)
{
    // The first creator of a type stays; later ones are ignored.
    if (!m_creators.contains(type))
        m_creators[type] = creator;
}

std::unique_ptr<ArchiveImpl> ArchiveFactory::create(Archive::Type type) const
{
    return m_creators.contains(type) ? m_creators[type]->create() : nullptr;
}

bool ArchiveFactory::couldBe(Archive::Type type, QIODevice* device) const
{
    return m_creators.contains(type) && m_creators[type]->couldBe(device);
}

QString ArchiveFactory::extension(Archive::Type type) const
{
    return m_creators.contains(type) ? m_creators[type]->extension() : QString();
}

Archive::Type fromName(const QString& name)
{
    for (const Archive::Type type : ArchiveFactory::instance()->types()) {
        if (name.endsWith(ArchiveFactory::instance()->extension(type), Qt::CaseInsensitive))
            return type;
    }
    return Archive::NONE;
}

Archive::Type fromPeek(QIODevice* device)
{
    // A null device matches no type, which lets the caller fall back on the name.
    for (const Archive::Type type : ArchiveFactory::instance()->types()) {
        if (device && ArchiveFactory::instance()->couldBe(type, device))
            return type;
    }
    return Archive::NONE;
}

}  // namespace trovask
