#include <QDir>

#include "app/core/resourcepath.h"
#include "app/panels/actions/misc/looks/thumblist.h"
#include "ui_film.h"

namespace {

class DlgConvertFilm : public BoundPanel {
public:
    DlgConvertFilm()
    {
        m_ui.setupUi(this);
        arrangeThumbs(m_ui.lvThumb, ThumbLayout::Strip);
        fillList();
        pair(m_ui.hsIntensity, m_ui.sbIntensity, nullptr);
        bind("intensity", m_ui.sbIntensity);
        bind([this](ParamList& params) { params["clut"] = m_path; },
             [this](const ParamList& params) { choose(params["clut"].toString()); });
        // Follow the selection, not the current row: the first row becomes current when the list gets focus.
        connect(m_ui.lvThumb, &QListWidget::itemSelectionChanged, this, &DlgConvertFilm::onItemChanged);
    }

private:
    void fillList()
    {
        const QDir folder(resourcePath(resourceAddOn) + "/clut");
        const QString ending = ".png";
        for (const QString& file : folder.entryList(QDir::Files, QDir::Name | QDir::IgnoreCase)) {
            if (file.contains(".thumb.") || !file.endsWith(ending))
                continue;
            const QImage thumb(folder.filePath(QString(file).replace(ending, ".thumb.jpg")));
            auto* const item = new QListWidgetItem(
                thumbIcon(thumb), QString(file).remove("lookup_").remove(ending), m_ui.lvThumb);
            item->setData(Qt::UserRole, folder.filePath(file));
        }
    }

    QString pathAt(int row) const { return m_ui.lvThumb->item(row)->data(Qt::UserRole).toString(); }

    // Matches by file name only, since a script may come from an installation in another folder. A lookup
    // table that is not in the list keeps its given path.
    void choose(const QString& path)
    {
        int row = m_ui.lvThumb->count() - 1;
        while (row >= 0 && QFileInfo(pathAt(row)).fileName() != QFileInfo(path).fileName())
            --row;
        m_path = row < 0 ? path : pathAt(row);
        m_ui.lvThumb->setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
    }

    void onItemChanged()
    {
        for (const QListWidgetItem* const item : m_ui.lvThumb->selectedItems())
            m_path = item->data(Qt::UserRole).toString();
        emit settingsChanged();
    }

    Ui::DlgFilm m_ui;
    QString m_path;
};

}  // namespace

QWidget* createFilmPanel()
{
    return new DlgConvertFilm;
}
