/*
 * Keeps paths in a combo box, the last used first. The box and folderChanged use native
 * separators, whereas folder() and history() return "/". setFolder(), the dialog and a choice from
 * the list all end in putFirst() and one folderChanged. Typing alone does not send that signal, so
 * the file variant also listens to the text itself.
 */
#include "app/panels/widgets/myfoldercomboedit.h"

#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QSignalBlocker>
#include <QToolButton>

#include "app/panels/widgets/comborow.h"
#include "app/panels/widgets/droppedpath.h"

MyFolderComboEdit::MyFolderComboEdit(QWidget* parent) : QWidget(parent), m_combo(new QComboBox)
{
    auto* const button = new QToolButton;
    button->setText("...");
    layOutComboRow(this, m_combo, button, tr("Browse"));
    takeDroppedPath(m_combo->lineEdit());
    connect(button, &QToolButton::clicked, this, [this] { onButton(); });
    connect(m_combo, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &MyFolderComboEdit::onIndexChanged);
}

QString MyFolderComboEdit::folder() const
{
    return QDir::fromNativeSeparators(m_combo->currentText());
}

QStringList MyFolderComboEdit::history(int count) const
{
    QStringList folders;
    // Typed text that is not a row yet comes first and does not count towards the limit: with a
    // count of 3, up to 4 paths are returned.
    if (m_combo->findText(m_combo->currentText(), Qt::MatchFixedString | Qt::MatchCaseSensitive) < 0)
        folders.append(folder());
    const int entries = count < 0 ? m_combo->count() : qMin(count, m_combo->count());
    for (int i = 0; i < entries; ++i)
        folders.append(QDir::fromNativeSeparators(m_combo->itemText(i)));
    return folders;
}

void MyFolderComboEdit::addHistory(const QStringList& folders)
{
    // The first path added to an empty box becomes current, so onIndexChanged() runs and
    // folderChanged is sent.
    for (const QString& folder : folders) {
        if (!folder.isEmpty())
            m_combo->addItem(QDir::toNativeSeparators(folder));
    }
}

void MyFolderComboEdit::setFolder(const QString& folder)
{
    // "/home/a/" becomes "/home/a", so that both spellings share one row.
    const bool endsWithSlash = folder.size() > 1 && folder.endsWith('/');  // "/" keeps its slash
    const QString text = QDir::toNativeSeparators(endsWithSlash ? folder.chopped(1) : folder);
    // A cancelled dialog returns an empty path, which therefore changes nothing.
    if (text.isEmpty() || text == m_combo->currentText())
        return;
    putFirst(text);
    emit folderChanged(text);
}

void MyFolderComboEdit::onButton()
{
    setFolder(QFileDialog::getExistingDirectory(this, tr("Choose a pathname"), m_combo->currentText()));
}

void MyFolderComboEdit::onIndexChanged(int index)
{
    // The index is -1 when no row is current.
    if (index < 0)
        return;
    // Copied first, since putFirst() removes this row.
    const QString text = m_combo->itemText(index);
    putFirst(text);
    emit folderChanged(text);
}

void MyFolderComboEdit::putFirst(const QString& text)
{
    // Moving the row changes the current index, which would otherwise call onIndexChanged() again.
    // Choosing C from A, B, C leaves C, A, B.
    const QSignalBlocker blocker(m_combo);
    const int old = m_combo->findText(text, Qt::MatchFixedString | Qt::MatchCaseSensitive);
    if (old >= 0)
        m_combo->removeItem(old);
    m_combo->insertItem(0, text);
    m_combo->setCurrentIndex(0);
    m_combo->setEditText(text);
}

MyFileComboEdit::MyFileComboEdit(QWidget* parent) : MyFolderComboEdit(parent)
{
    // putFirst() blocks the box's signals, so a path from setFolder() is reported only through
    // folderChanged. Typed text comes through editTextChanged.
    connect(this, &MyFolderComboEdit::folderChanged, this, &MyFileComboEdit::filenameChanged);
    connect(combo(), &QComboBox::editTextChanged, this, &MyFileComboEdit::filenameChanged);
}

void MyFileComboEdit::onButton()
{
    // The dialog starts at the top row, even if other text has been typed since.
    setFolder(QFileDialog::getOpenFileName(this, tr("Choose a file"), combo()->itemText(0),
                                           tr("Images") + " (*.png *.jpg *.tif *.bmp *.gif)"));
}
