/*
 * Edits IPTC fields, each stored under a key made from its dataset number. One table of editors
 * drives the setup, the insertion of template tokens and the choice of visible fields. The country
 * code uses a plain combo box, so it is bound separately and isn't in that table.
 */
#include <QLineEdit>

#include "app/meta/iptc/iptchelper.h"
#include "app/meta/template/template.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/panels/actions/boundpanel.h"
#include "ui_iptc.h"

namespace {

const int countryCode = 100;  // IPTC dataset number

class DlgConvertIptc : public BoundPanel {
public:
    DlgConvertIptc()
    {
        Ui::DlgConvertIptc ui;
        ui.setupUi(this);
        // The numbers become part of the parameter keys and are passed to init(), so a wrong one
        // would store a text under another field.
        m_editors = {
            {120, ui.wCaption},       {122, ui.wCaptionWriter}, {105, ui.wHeadline},     {40, ui.wSpecial},
            {25, ui.wKeywords},       {15, ui.wCategory},       {20, ui.wSupCategories}, {80, ui.wByline},
            {85, ui.wBylineTitle},    {110, ui.wCredits},       {115, ui.wSource},       {116, ui.wCopyright},
            {118, ui.wContact},       {7, ui.wEditStatus},      {22, ui.wJobId},         {65, ui.wProgram},
            {70, ui.wProgramVersion}, {27, ui.wContent},        {26, ui.wLocCode},       {90, ui.wCity},
            {92, ui.wSubloc},         {95, ui.wState},          {101, ui.wCountry},      {5, ui.wObjectName},
            {103, ui.wReference}};
        for (const auto& entry : m_editors) {
            IptcEditBase* const editor = entry.second;
            editor->init(nullptr, entry.first);
            editor->setMenuFlags(IptcEditBase::InsertFileFacts | IptcEditBase::InsertFrom |
                                 IptcEditBase::History);
            connect(editor, &IptcEditBase::iptcCopyFrom, this, &DlgConvertIptc::onIptcCopyFrom);
            // A later action may draw a text that includes this field.
            connect(editor, &IptcEditBase::valueChanged, this, &DlgConvertPanel::settingsChanged);
            bindField(
                entry.first, [=] { return editor->value(); },
                [=](const QString& text) { editor->setValue(text); });
        }
        for (IptcComboBox* const code : {ui.wCategory, ui.wLocCode}) {
            code->hideMenu(true);
            code->lineEdit()->setMaxLength(3);
        }
        ui.wContent->setVisibleRows(2);

        QComboBox* const country = ui.cbCountryCode;
        IptcEditBase::alignLabel(ui.label_24);
        // The box is editable: a code that isn't in its list can be typed, and setEditText() shows
        // such a code as well.
        bindField(
            countryCode, [=] { return country->currentText(); },
            [=](const QString& text) { country->setEditText(text); });
        report({country->lineEdit()});
        bind("keepKeywords", ui.cbAdd);
        bind("replace", ui.cbReplace);
        bind("mode", ui.cbMode);
        connect(ui.cbMode, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
                &DlgConvertIptc::onModeChanged);
    }

private:
    // An empty field has no key, and a missing key leaves the field as it is.
    void bindField(int dataset, const std::function<QString()>& get,
                   const std::function<void(const QString&)>& set)
    {
        // Dataset 120 gives "id_120". The lambdas hold their own copy of the key, so constData()
        // is still valid when they run later.
        const QByteArray key = "id_" + QByteArray::number(dataset);
        const auto read = [=](ParamList& params) {
            if (const QString text = get(); !text.isEmpty())
                params[key.constData()] = text;
        };
        const auto write = [=](const ParamList& params) {
            if (const QVariant* const text = params.find(key))
                set(text->toString());
        };
        bind(read, write);
    }

    void onIptcCopyFrom(int field, int source)
    {
        // A negative source is a template token number with its sign turned, so -7 asks for token
        // 7. Other values are looked up in the list of IPTC tokens, and an unknown one gives an
        // empty token, which is ignored.
        const QString token = source < 0 ? TemplateGetToken(-source) : TemplateGetIPTCList().value(source);
        if (token.isEmpty())
            return;
        // at() throws for a number that isn't in the table, so field has to be one of the datasets
        // passed to init().
        IptcEditBase* const editor = m_editors.at(field);
        editor->appendValue('{' + token + '}');
        editor->setFocus(Qt::OtherFocusReason);
    }

    void onModeChanged(int mode)
    {
        // In the two modes that involve XMP as the source, only the editors whose dataset XmpMeta
        // supports stay visible. Hiding an editor doesn't clear it, and bindField() reads its text
        // without regard to visibility.
        const bool startsFromXmp = mode == IptcHelper::XmpOnly || mode == IptcHelper::XmpAndIptc;
        for (const auto& [dataset, editor] : m_editors)
            editor->setVisible(!startsFromXmp || XmpMeta::isSupported(dataset));
    }

    std::map<int, IptcEditBase*> m_editors;  // by dataset
};

}  // namespace

QWidget* createIptcPanel()
{
    return new DlgConvertIptc;
}
