// Stretches or shifts the histogram, ignoring a percentage of the darkest and of the lightest pixels.
#include <QCoreApplication>
#include <algorithm>

#include "app/convert/actions/registry.h"
#include "app/panels/actions/valuepanels.h"
#include "libtvk/api/tone.h"

namespace {

// Holds what the two histogram actions share: the panel, the reading of the three values, the
// error message and the command line. A derived class passes its name, token and third value to
// the constructor and supplies the operation in apply().
class PercentileAction : public ProcessBase {
public:
    struct Third {  // the value beside the two limits
        const char *key, *label;
        double maximum;
    };

    PercentileAction(const char* name, const char* token, const Third& third)
        : ProcessBase(Map, name), m_token(token), m_third(third)
    {
    }

    // The labels and the keys are two parallel lists, so a value added to one needs its partner at
    // the same place in the other. The third label was only marked for translation by the derived
    // class and is translated here, when the panel is made.
    QWidget* createPanel() const override
    {
        return createValuesPanel(
            {{QCoreApplication::translate("Convert", "Black limit %"), 0, 256},
             {QCoreApplication::translate("Convert", "White limit %"), 0, 256},
             {QCoreApplication::translate("Convert", m_third.label), 0, m_third.maximum}},
            {"black", "white", m_third.key});
    }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        // Negative values count as 0, so apply() can rely on getting none.
        const auto value = [&](const char* key) { return std::max(params[key].toDouble(), 0.0); };
        const short result = apply(bitmap, value("black"), value("white"), value(m_third.key));
        // For a picture of more than one bit, this status is reported as limits that leave nothing
        // to stretch. A one-bit picture fails without that message, since other limits would not
        // help it.
        if (result == tvkUnsuitable && bitmap->Type != tvkTypeBit)
            return context.fail(QCoreApplication::translate(
                "Convert", "The black and white limits leave no levels between them"));
        return !result;
    }

    // Writes the token and then the values in the order of the panel, for example "-normex 2 1
    // 10".
    QByteArray commandLine(const ParamList& params) const override
    {
        QByteArray text = m_token;
        for (const char* const key : {"black", "white", m_third.key})
            text += ' ' + QByteArray::number(params[key].toDouble());
        return text;
    }

private:
    virtual short apply(TVK_BITMAP* bitmap, double black, double white, double third) const = 0;

    // The pointers are kept and the texts are not copied, so they must outlive the action; string
    // literals do.
    const char* const m_token;
    const Third m_third;
};

class ProcessConvertNormalizeHist : public PercentileAction {
public:
    ProcessConvertNormalizeHist()
        : PercentileAction(QT_TRANSLATE_NOOP("Convert", "Normalize Ex"), "-normex",
                           {"expansion", QT_TRANSLATE_NOOP("Convert", "Expansion limit"), 200})
    {
    }

private:
    short apply(TVK_BITMAP* bitmap, double black, double white, double expansion) const override
    {
        return tvkNormaliseHistogram(bitmap, nullptr, black, white, expansion);
    }
};

class ProcessConvertAlignHist : public PercentileAction {
public:
    ProcessConvertAlignHist()
        : PercentileAction(QT_TRANSLATE_NOOP("Convert", "Align histogram"), "-align",
                           {"align", QT_TRANSLATE_NOOP("Convert", "Align %"), 100})
    {
    }

private:
    short apply(TVK_BITMAP* bitmap, double black, double white, double align) const override
    {
        // The cap also keeps 100 - white from going below 0, as std::clamp needs a lower bound
        // that is not above the upper one.
        white = std::min(white, 100.0);
        // Limits that cross are parted by moving black just below white: black 30 and white 20
        // become 19.9 and 20. With white at 0 this gives -0.1, which the clamp raises to 0.
        if (white < black)
            black = white - 0.1;
        // Together the limits take away 100 percent at most: black 60 and white 70 become 30 and
        // 70. The alignment goes on as a fraction, 50 as 0.5.
        return tvkAlignHistogram(bitmap, nullptr, std::clamp(black, 0.0, 100 - white), white, align / 100);
    }
};

}  // namespace

void addPercentileActions(ActionRegistry& actions)
{
    actions.push_back(std::make_unique<ProcessConvertNormalizeHist>());
    actions.push_back(std::make_unique<ProcessConvertAlignHist>());
}
