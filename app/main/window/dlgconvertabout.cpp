// The main window's About page, its links and the check for a newer version.
#include <QDesktopServices>
#include <QMessageBox>

#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/main/updater.h"
#include "app/main/window/dlgconvert.h"
#include "libtvk/version.h"
#include "ui_dlgconvert.h"

namespace {

const int pictureSize = 160;

// Both arguments go into the HTML as they are, so they have to be valid there already. They are
// filled in by one call of arg(), so a percent sign in the address, as in "%20", is not taken for
// a place marker.
QString link(const QString& address, const QString& text)
{
    return QString("<a href=\"%1\">%2</a>").arg(address, text);
}

// Joins the page's HTML from blocks that each bring their own line breaks in front, so a block
// that is left out leaves no gap.
QString aboutText()
{
    // The date is the day on which this source file was compiled. The compiler pads a day below 10
    // with a second space, which simplified() removes: "Jan  5 2024" becomes "Jan 5 2024".
    QString text =
        DlgConvert::tr("<b>Ravinex</b> Version %1").arg(programVersion) + " - linux " +
        QSysInfo::buildCpuArchitecture() +
        DlgConvert::tr(" (%1) - Quorvane version %2").arg(QString(__DATE__).simplified(), tvkVersion);
    // The addresses are C strings, and testing the first character tells whether one is set.
    // Without one, its whole block is left out. The website and the forum below work alike.
    if (*Address::email)
        text += "<br><br><b>" + DlgConvert::tr("Email") +
                "</b>: " + link(QString("mailto:") + Address::email, Address::email);
    if (*Address::website)
        text += "<br><br><b>" + DlgConvert::tr("URL") + "</b>: " + link(Address::website, Address::website);
    if (*Address::forum)
        text += "<br><br>" + link(Address::forum, DlgConvert::tr("Forum"));

    const QStringList credits = {
        DlgConvert::tr("JPEG functions: %1, based in part on the work of the Independent JPEG Group")
            .arg(link("https://libjpeg-turbo.org", "libjpeg-turbo")),
        DlgConvert::tr("PNG functions: %1").arg(link("http://www.libpng.org", "libpng")),
        DlgConvert::tr("Compression: %1").arg(link("https://zlib.net", "zlib")),
        DlgConvert::tr("Camera raw decoding: in part by %1").arg(link("https://www.libraw.org", "LibRaw")),
    };
    // The separator closes one paragraph and opens the next, so the outer pair of tags is enough
    // for any number of credits.
    return text + "<br><br><b>" + DlgConvert::tr("Credits") + "</b><p>" + credits.join("</p><p>") + "</p>";
}

}  // namespace

void DlgConvert::setupAbout()
{
    ui->label->setPixmap(QIcon("ICONS:about_img_rvx.svg").pixmap(pictureSize));
    // The text gets the margin of the picture's label, so that both keep the same distance from
    // their edges.
    ui->tbInfo->document()->setDocumentMargin(ui->label->margin());
    ui->tbInfo->viewport()->setAutoFillBackground(false);
    ui->tbInfo->setHtml(aboutText());
    connect(ui->tbInfo, &QTextBrowser::anchorClicked, this, &DlgConvert::onAnchorClicked);
    connect(ui->tbFacebook, &QToolButton::clicked, this, &DlgConvert::onFacebookLink);
    connect(ui->tbTwitter, &QToolButton::clicked, this, &DlgConvert::onTwitterLink);
    // What has no address to lead to is hidden, and so is the choice of the update interval if
    // there is no host to ask.
    ui->tbFacebook->setHidden(!*Address::facebook);
    ui->tbTwitter->setHidden(!*Address::twitter);
    ui->label_11->setHidden(!*Address::updateHost);
    ui->cbUpdate->setHidden(!*Address::updateHost);
}

void DlgConvert::onAnchorClicked(const QUrl& url)
{
    QDesktopServices::openUrl(url);
}

void DlgConvert::onFacebookLink()
{
    QDesktopServices::openUrl(QUrl(Address::facebook));
}

void DlgConvert::onTwitterLink()
{
    QDesktopServices::openUrl(QUrl(Address::twitter));
}

// A failed check also counts as the last check.
void DlgConvert::checkForUpdates()
{
    SettingsHelper start("Start");
    // Without a stored date, toDate() gives an invalid one. If no updater is created, the stored
    // date stays as it is. Otherwise today's date is stored at once, without waiting for the
    // answer.
    if (const Updater* const updater =
            Updater::create(start.value("lastCheck").toDate(), ui->cbUpdate->currentIndex(), "Ravinex",
                            programVersion, this)) {
        connect(updater, &Updater::checked, this, &DlgConvert::onUpdaterChecked);
        start.setValue("lastCheck", QDate::currentDate());
    }
}

void DlgConvert::onUpdaterChecked(const QString& version)
{
    // An empty version means that there is nothing to offer, and the user is not disturbed.
    if (version.isEmpty())
        return;
    QMessageBox box(
        QMessageBox::Information, tr("New version"),
        tr("The %1 version of Ravinex is available, do you want to go on the download page?").arg(version),
        QMessageBox::Ok | QMessageBox::Cancel, this);
    box.setTextFormat(Qt::PlainText);  // the version comes from the network
    if (box.exec() == QMessageBox::Ok && *Address::download)
        QDesktopServices::openUrl(QUrl(Address::download));
}
