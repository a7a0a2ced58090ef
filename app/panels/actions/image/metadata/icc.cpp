/*
 * Lets the user enter an input and an output colour profile and set how the conversion treats
 * them. Each path can be typed, dropped or picked with a button, and bind() ties every control to
 * its parameter key. Both buttons end in chooseProfile(), which differs only in the field it
 * fills.
 */
#include <QFileDialog>

#include "app/panels/actions/boundpanel.h"
#include "app/panels/widgets/droppedpath.h"
#include "ui_icc.h"

namespace {

class DlgConvertICC : public BoundPanel {
public:
    DlgConvertICC()
    {
        m_ui.setupUi(this);
        bind("input_profile", m_ui.leInput);
        bind("output_profile", m_ui.leOutput);
        bind("rendering", m_ui.cbRendering);
        bind("ignore_embedded", m_ui.cbEmbedded);
        bind("black_compensation", m_ui.cbBlack);
        takeDroppedPath(m_ui.leInput);
        takeDroppedPath(m_ui.leOutput);
        connect(m_ui.tbInput, &QToolButton::clicked, this, &DlgConvertICC::onInput);
        connect(m_ui.tbOutput, &QToolButton::clicked, this, &DlgConvertICC::onOutput);
    }

private:
    void onInput() { chooseProfile(m_ui.leInput); }
    void onOutput() { chooseProfile(m_ui.leOutput); }

    void chooseProfile(QLineEdit* field)
    {
        const QString path = QFileDialog::getOpenFileName(
            this, QCoreApplication::translate("DlgConvertICC", "Load ICC profile"), m_ui.leInput->text(),
            "*.icc;;*.icm");
        // A cancelled dialog returns an empty path, and the field then keeps its text.
        if (!path.isEmpty())
            field->setText(path);
    }

    Ui::DlgConvertICCClass m_ui;
};

}  // namespace

QWidget* createIccPanel()
{
    return new DlgConvertICC;
}
