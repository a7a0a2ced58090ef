// The list of actions, and the widgets of their panels.
#include <QAbstractButton>
#include <QAccessible>
#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSlider>
#include <QTextEdit>
#include <QtTest>

#include "app/convert/actions/dlgconvertpanel.h"
#include "app/convert/actions/registry.h"
#include "app/core/icons.h"
#include "app/panels/actions/valuepanels.h"
#include "app/panels/convertactionpanel.h"
#include "app/panels/widgets/decimaldot.h"
#include "app/panels/widgets/metadata/mytemplatecomboedit.h"
#include "app/panels/widgets/mycolorbutton.h"
#include "app/panels/widgets/myfoldercomboedit.h"
#include "app/panels/widgets/wheelguard.h"
#include "tests/app/support/application.h"
#include "tests/app/support/mouse.h"
#include "tests/app/support/params.h"
#include "tests/app/support/widgets.h"

namespace {

// The offscreen platform knows no drags.
const bool hasDrags = qputenv("QT_QPA_PLATFORM", "minimal");

// Built at the first call and kept until the program ends. The tests compare actions by their
// pointers, so every lookup has to go to this one registry.
const ActionRegistry& actions()
{
    static const ActionRegistry all = createActions();
    return all;
}

// Script names have underscores where the tests write spaces: "Set DPI" is looked up as Set_DPI.
const ProcessBase* find(const char* name)
{
    return findAction(actions(), QString(name).replace(' ', '_'));
}

// Searches at any depth below the panel and gives null if no widget has both this type and this
// object name. The tests use the result unchecked, so a renamed widget ends in a crash rather than
// a failed expectation.
template <typename Widget>
Widget* child(const QWidget* panel, const char* name)
{
    return panel->findChild<Widget*>(name);
}

// The list in a window, worked with mouse and keyboard.
class ActionChain : public testing::Test {
protected:
    // The window has to be exposed and active before a test begins, since many send their keys to
    // QApplication::focusWidget(), which is null without an active window. A failed ASSERT here
    // keeps the test body from running.
    void SetUp() override
    {
        initIcons();
        m_list.resize(480, 700);
        m_list.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&m_list));
        QApplication::setActiveWindow(&m_list);
    }

    // Layout requests are posted, not carried out at once. Processing them here gives the new
    // items their final places before a test measures or clicks them.
    void add(const QStringList& names)
    {
        for (const QString& name : names)
            m_list.addAction(find(name.toLatin1()));
        QCoreApplication::processEvents();
    }

    // Goes by the action and passes over hidden items. Of two visible items with the same action
    // it gives the first one found. The helpers below use the result at once, so the action has to
    // be in the list.
    ActionPanelItem* item(const char* action) const
    {
        for (ActionPanelItem* const item : m_list.findChildren<ActionPanelItem*>())
            if (static_cast<ConvertActionPanelItem*>(item)->action() == find(action) && item->isVisible())
                return item;
        return nullptr;
    }

    // Buttons are known by their accessible names, so a click also proves that a screen reader can
    // tell them apart. A name that no button has clicks nothing and reports nothing.
    void click(const char* action, const char* button) const
    {
        for (QToolButton* const found : item(action)->header()->findChildren<QToolButton*>())
            if (found->accessibleName() == button)
                QTest::mouseClick(found, Qt::LeftButton);
        // processEvents() alone does not carry out deferred deletions. They are sent by hand, so
        // that a removed item is really gone before the next check.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }

    // By the free part of its header.
    void drag(const char* action, const char* onto) const { drag(action, item(onto), {100, 12}); }
    // Takes the header of the action by its middle and drops it at a place given in the
    // coordinates of the target widget. Both points are converted to those of the list, because
    // the events go to its window, as they would from the platform.
    void drag(const char* action, const QWidget* onto, const QPoint& place) const
    {
        QWindow* const window = m_list.windowHandle();
        const QWidget* const header = item(action)->header();
        const QPoint first = header->mapTo(&m_list, QPoint(header->width() / 2, header->height() / 2));
        const QPoint last = onto->mapTo(&m_list, place);
        // Queued before the press: a drag runs an event loop of its own and returns only when it
        // is over, so the moves and the release have to come from within that loop.
        QTimer::singleShot(0, window, [=] {
            QTest::mouseMove(window, (first + last) / 2);
            QTest::mouseMove(window, last);
            QTest::mouseRelease(window, Qt::LeftButton, {}, last);
        });
        QTest::mousePress(window, Qt::LeftButton, {}, first);
        QCoreApplication::processEvents();
    }

    // Gives the chain as one text, such as "Resize -Mirror Crop", where the dash marks an item
    // that is switched off. On the way it checks that each item lies below the one before, so the
    // script and the screen agree. Use it only where no action occurs twice: item() would find the
    // same widget again, and the check would fail.
    std::string order() const
    {
        QStringList names;
        int bottom = 0;
        for (const auto& [name, params] : m_list.getScript()) {
            // The presence of "active" is enough here; its value is not looked at.
            names += params.find("active") ? '-' + name : name;
            const QWidget* const shown = item(QByteArray(name).replace('_', ' '));
            EXPECT_GE(shown->y(), bottom) << "as they are shown";
            bottom = shown->y() + shown->height();
        }
        return names.join(' ').toStdString();
    }

    ConvertActionPanel m_list;
};

TEST_F(ActionChain, IsOrderedDisabledAndRemovedByItsButtons)
{
    add({"Resize", "Crop", "Mirror"});
    QSignalSpy changes(&m_list, &ConvertActionPanel::settingsChanged);
    QSignalSpy counts(&m_list, &ConvertActionPanel::itemCountChanged);

    // The first item cannot go further up nor the last one further down, so neither click may tell
    // of a change.
    click("Resize", "Move up");
    click("Mirror", "Move down");
    EXPECT_EQ(changes.size(), 0);
    click("Mirror", "Move up");
    EXPECT_EQ(changes.size(), 1);
    EXPECT_EQ(order(), "Resize Mirror Crop");

    // An item that is switched off stays in the list and in the script, but is left out of the
    // processes and of the checked count: two of three remain.
    QTest::mouseClick(item("Mirror")->header()->findChild<QCheckBox*>(), Qt::LeftButton);
    EXPECT_EQ(order(), "Resize -Mirror Crop");
    EXPECT_EQ(m_list.getProcessList().size(), 2);
    EXPECT_EQ(m_list.checkedCount(), 2);

    click("Resize", "Remove");
    EXPECT_EQ(order(), "-Mirror Crop");
    EXPECT_EQ(counts.takeFirst().first().toInt(), 2);

    // What a script holds brings the same chain back.
    ActionList stored;
    // The values go through text and back, so the switched-off state of Mirror has to survive that
    // too.
    for (const auto& [name, params] : m_list.getScript())
        stored.append({findAction(actions(), name), parseParams(paramsText(params))});
    m_list.clearAll();
    EXPECT_EQ(order(), "");
    m_list.addActions(stored);
    QCoreApplication::processEvents();
    EXPECT_EQ(order(), "-Mirror Crop");
}

TEST_F(ActionChain, KeepsTheValuesOfFoldedItems)
{
    add({"Set DPI"});
    auto* const box = child<QSpinBox>(&m_list, "sbX");
    box->setValue(300);
    click("Set DPI", "Settings");
    // Folding only hides the panel. The box lives on, and the process list still has to take its
    // 300 from there.
    EXPECT_FALSE(box->isVisible());
    EXPECT_EQ(m_list.getProcessList().first().second["x"].toInt(), 300);
    click("Set DPI", "Settings");
    EXPECT_TRUE(box->isVisible());
}

TEST_F(ActionChain, IsOrderedByDragging)
{
    add({"Mirror", "Set DPI", "Crop"});
    // As high as the contents plus the frame above and below, so nothing is scrolled away and
    // every item can be reached by the mouse.
    m_list.resize(m_list.width(), m_list.widget()->height() + 2 * m_list.frameWidth());  // in any style
    // Dropped on an item further down, the dragged one lands behind it; dropped on one further up,
    // it lands before it. So Mirror goes to the end and then back to the front. Dropped on itself,
    // it stays.
    drag("Mirror", "Crop");
    EXPECT_EQ(order(), "Set_DPI Crop Mirror");
    drag("Mirror", "Set DPI");
    EXPECT_EQ(order(), "Mirror Set_DPI Crop");
    drag("Set DPI", "Set DPI");
    EXPECT_EQ(order(), "Mirror Set_DPI Crop");
}

TEST_F(ActionChain, DraggedOverATextLeavesItAlone)
{
    add({"Mirror", "Text", "Set DPI"});
    const auto* const text = child<QTextEdit>(&m_list, "leString");
    // A text field takes drops of its own. Here it must let the drag through to the list, which
    // puts Mirror behind Text, and must not insert anything.
    drag("Mirror", text, {20, 20});
    EXPECT_EQ(text->toPlainText(), "");
    EXPECT_EQ(order(), "Text Mirror Set_DPI");
}

TEST_F(ActionChain, IsReachedByKeyboardInItsOrder)
{
    add({"Mirror", "Set DPI"});
    // Moved first, so that the order on the screen differs from the order of adding. Tab has to
    // follow the screen: from X through the rest of Set DPI, then through the header of Mirror to
    // its panel.
    click("Set DPI", "Move up");
    child<QSpinBox>(item("Set DPI"), "sbX")->setFocus();
    QStringList names;
    for (int i = 0; i < 8; ++i) {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        names += nameOf(QApplication::focusWidget());
    }
    EXPECT_EQ(names.join(", "),
              "Y, Keep print size, Settings, Remove, Move up, Move down, Enabled, Vertical");
}

TEST_F(ActionChain, MovedRadioButtonsKeepTheirPlaceForTheKeyboard)
{
    add({"Crop", "Set DPI"});
    auto* const first = child<QRadioButton>(&m_list, "rbPosition");
    first->setFocus();
    click("Crop", "Move down");
    first->setFocus();
    // Arrow keys go from one radio button of a group to the next, while Tab leaves the group. Both
    // have to work as before once the item has moved.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
    EXPECT_EQ(nameOf(QApplication::focusWidget()), "from edge");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(nameOf(QApplication::focusWidget()), "Top");
}

TEST_F(ActionChain, ShowsTheNewItem)
{
    for (const int height : {500, 150}) {
        m_list.clearAll();
        m_list.resize(480, height);
        for (const char* const action : {"Canvas resize", "Rotate", "Resize", "Mirror"}) {
            add({action});
            // An item that fits into the window has to be seen whole, a higher one at least with
            // its header.
            const QWidget* const shown = item(action)->height() < height ? static_cast<QWidget*>(item(action))
                                                                         : item(action)->header();
            // In coordinates of the viewport, so a part scrolled out at the top has a negative y.
            // The width of 1 leaves the horizontal position out of the check.
            const QRect place(0, shown->mapTo(m_list.viewport(), QPoint()).y(), 1, shown->height());
            EXPECT_TRUE(m_list.viewport()->rect().contains(place)) << action << ' ' << height;
        }
    }
}

TEST(ActionChainInWindow, IsReachedByKeyboardAtItsPlace)
{
    initIcons();
    QWidget window;
    auto* const before = new QPushButton("Before", &window);
    auto* const list = new ConvertActionPanel(&window);
    new QPushButton("Behind", &window);
    window.show();
    QApplication::setActiveWindow(&window);
    // Added when "Behind" already exists. Qt puts new widgets at the end of the tab order, so the
    // list has to move those of the item to its own place, between the two buttons.
    list->addAction(find("Set DPI"));

    before->setFocus();
    const auto walk = [](Qt::Key key) {
        QStringList names;
        // Eleven steps are one full round: nine stops in the list and the two buttons. The walk
        // ends on "Before", where it began, so the way back starts from the same place.
        for (int i = 0; i < 11; ++i) {
            QTest::keyClick(QApplication::focusWidget(), key);
            names += nameOf(QApplication::focusWidget());
        }
        return names.join(", ");
    };
    EXPECT_EQ(
        walk(Qt::Key_Tab),
        "Actions, Settings, Remove, Move up, Move down, Enabled, X, Y, Keep print size, Behind, Before");
    EXPECT_EQ(
        walk(Qt::Key_Backtab),
        "Behind, Keep print size, Y, X, Enabled, Move down, Move up, Remove, Settings, Actions, Before");
}

TEST_F(ActionChain, SameActionTwiceHasItsOwnValues)
{
    add({"Set DPI", "Set DPI"});
    // Both panels have a box of this name; index 1 is the one in the second item. The first must
    // keep its 0.
    m_list.findChildren<QSpinBox*>("sbX")[1]->setValue(300);
    const ActionScript script = m_list.getScript();
    EXPECT_EQ(script[0].second["x"].toInt(), 0);
    EXPECT_EQ(script[1].second["x"].toInt(), 300);
}

// Someone scrolls the list, and the pointer passes over boxes.
// Gives a field another value. Other widgets are left alone.
void change(QWidget* widget)
{
    // The value has to differ afterwards, so a slider at its minimum jumps to its maximum, and a
    // combo box goes up unless it shows its first entry. Colour buttons are asked for before
    // buttons in general, because a click would open their modal dialog. Buttons that cannot be
    // checked are not clicked.
    if (auto* const box = qobject_cast<QAbstractSpinBox*>(widget))
        box->stepUp();
    else if (auto* const slider = qobject_cast<QSlider*>(widget))
        slider->setValue(slider->value() > slider->minimum() ? slider->minimum() : slider->maximum());
    else if (auto* const combo = qobject_cast<QComboBox*>(widget))
        QTest::keyClick(combo, combo->currentIndex() > 0 ? Qt::Key_Up : Qt::Key_Down);
    else if (auto* const colour = qobject_cast<MyColorButton*>(widget))
        colour->setCurrentColor({1, 2, 3});
    else if (auto* const button = qobject_cast<QAbstractButton*>(widget); button && button->isCheckable())
        button->click();
    else if (qobject_cast<QLineEdit*>(widget) || qobject_cast<QPlainTextEdit*>(widget))
        QTest::keyClick(widget, '1');
}

// Or the preview would go on showing the old result.
TEST_F(ActionChain, TellsOfEveryChangedValue)
{
    QSignalSpy changes(&m_list, &ConvertActionPanel::settingsChanged);
    for (const auto& action : actions()) {
        m_list.addAction(action.get());
        const auto* const added = static_cast<ConvertActionPanelItem*>(m_list.findChild<ActionPanelItem*>());
        for (QWidget* const widget : added->panel()->findChildren<QWidget*>()) {
            const QString before = paramsText(added->params());
            // Drops the signals of adding the item and of earlier fields, so that each field has
            // to tell of its own change.
            changes.clear();
            change(widget);
            // A field may leave the parameters as they were, and may then be silent or not. Only a
            // changed value without a signal is wrong.
            EXPECT_TRUE(paramsText(added->params()) == before || !changes.isEmpty())
                << action->name() << ": " << widget->objectName().toStdString();
        }
        m_list.clearAll();
    }
}

// The field still has the focus when its panel goes, and the window asks for the list at every change.
TEST_F(ActionChain, ForgetsPanelsThatAreBeingEdited)
{
    QObject::connect(&m_list, &ConvertActionPanel::settingsChanged, [this] { m_list.checkedCount(); });
    for (const auto& action : actions()) {
        // The number of fields is known only once the panel exists, so it starts at 1 to let the
        // first round run. A panel with three text fields gets three rounds, each with new items
        // and another field in focus; one without any gets a single round.
        for (int field = 0, fields = 1; field < fields; ++field) {
            m_list.addAction(action.get());
            m_list.addAction(find("Mirror"));
            QWidgetList editable;
            // Goes to any depth, so the line edits inside spin boxes and editable combo boxes are
            // tried as well.
            for (QWidget* const widget : m_list.findChild<ActionPanelItem*>()->findChildren<QWidget*>())
                if (qobject_cast<QLineEdit*>(widget) || qobject_cast<QPlainTextEdit*>(widget))
                    editable += widget;
            fields = editable.size();
            if (fields) {
                editable[field]->setFocus();
                QTest::keyClick(editable[field], '1');
            }
            m_list.clearAll();
            EXPECT_EQ(m_list.checkedCount(), 0);
        }
    }
}

TEST_F(ActionChain, WheelLeavesWhatItScrollsByAlone)
{
    const WheelGuard guard;
    // So low that panels have to scroll beneath the pointer.
    m_list.resize(480, 100);
    for (const auto& action : actions()) {
        m_list.addAction(action.get());
        const auto* const added = static_cast<ConvertActionPanelItem*>(m_list.findChild<ActionPanelItem*>());
        const QString before = paramsText(added->params());
        for (QWidget* const widget : added->panel()->findChildren<QWidget*>()) {
            const auto* const tabs = qobject_cast<QTabBar*>(widget);
            // The open tab is no parameter, so the comparison of texts would miss a change. It is
            // watched by itself.
            const int tab = tabs ? tabs->currentIndex() : 0;
            widget->setFocus();
            // Kept as a place on the screen, because the list moves under it. Each receiver gets
            // it converted to its own coordinates when the event is sent.
            const QPoint pointer = widget->mapToGlobal({1, 1});
            for (const int turn : {-120, 120}) {
                // Each turn begins on the viewport and then reaches the widget, as when a scrolled
                // list brings a box under the pointer. Even with the focus, the widget must not
                // take a turn that belongs to the list.
                for (QWidget* const passed : {m_list.viewport(), widget})
                    turnWheel(passed, {0, turn}, {}, passed->mapFromGlobal(pointer));
                EXPECT_EQ(paramsText(added->params()), before)
                    << action->name() << ": " << widget->objectName().toStdString();
                EXPECT_EQ(tabs ? tabs->currentIndex() : 0, tab) << action->name();
            }
        }
        m_list.clearAll();
    }
}

TEST_F(ActionChain, WheelTurnsTheNumberThatIsBeingEdited)
{
    const WheelGuard guard;
    add({"Resize"});
    auto* const box = child<QSpinBox>(&m_list, "sbWInt");
    // Takes the focus away from the box, so the first turn must leave its 800 alone. After the
    // click the box is being edited, and one notch of 120 down makes 799.
    m_list.setFocus();
    turnWheel(box, {0, -120});
    EXPECT_EQ(box->value(), 800);
    QTest::mouseClick(box, Qt::LeftButton);
    turnWheel(box, {0, -120});
    EXPECT_EQ(box->value(), 799);
}

TEST_F(ActionChain, ADotBeginsTheDecimalsWhereACommaIsUsual)
{
    const DecimalDot dot;
    // A dot has to begin the decimals in every one of these locales, while a comma does so only
    // where it is usual: "1,5" is 1.5 in German, but "1,920" is 1920 in American English, where
    // the comma groups thousands.
    const struct {
        const char *locale, *text;
        double value;
    } cases[] = {
        {"de_DE", "1.5", 1.5}, {"fr_FR", "1.5", 1.5}, {"de_CH", "1.5", 1.5},
        {"de_DE", "1,5", 1.5}, {"en_US", "1.5", 1.5}, {"en_US", "1,920", 1920},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.locale) + ' ' + c.text);
        // Set before the panel is made, as new child widgets take over the locale of their parent.
        m_list.setLocale(QLocale(c.locale));
        m_list.clearAll();
        add({"Resize"});
        const ActionPanelItem* const panel = item("Resize");
        // A size in inches brings up the box with decimals and fills it with 7, the value that
        // undo must bring back.
        child<QComboBox>(panel, "cbPreset")->setCurrentText("Photo 5x7 inches (13x18 cm)");
        auto* const length = child<QDoubleSpinBox>(panel, "sbHDbl");
        length->setFocus();
        length->selectAll();
        QTest::keyClicks(length, c.text);
        EXPECT_EQ(length->value(), c.value);
        // A single undo has to take back all that was typed. Replacing the dot must therefore not
        // leave a step of its own in the history of the field.
        QTest::keyClick(length, Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ(length->value(), 7);
    }
}

TEST_F(ActionChain, UsualSizesFillTheBoxes)
{
    for (const char* const action : {"Resize", "Canvas resize"}) {
        m_list.clearAll();
        add({action});
        auto* const presets = child<QComboBox>(&m_list, "cbPreset");
        const auto params = [&] { return m_list.getScript().first().second; };
        presets->setCurrentText("1920x1200");
        EXPECT_EQ(params()["width"].toInt(), 1920);
        // Filling the boxes from the preset changes their values too, but that must not be taken
        // for a change by hand, which would switch to "Custom".
        EXPECT_EQ(presets->currentText(), "1920x1200");
        presets->setCurrentText("Photo 5x7 inches (13x18 cm)");
        EXPECT_EQ(params()["unit"].toInt(), 2);
        EXPECT_EQ(child<QDoubleSpinBox>(&m_list, "sbHDbl")->value(), 7);
        // Whole numbers and decimals have separate boxes, of which only the one that suits the
        // unit is shown.
        EXPECT_FALSE(child<QSpinBox>(&m_list, "sbHInt")->isVisible());
        child<QDoubleSpinBox>(&m_list, "sbHDbl")->setValue(8);
        EXPECT_EQ(presets->currentText(), "Custom");
    }
}

TEST_F(ActionChain, RelativeCanvasHasSizesOfItsOwn)
{
    add({"Canvas resize"});
    auto* const width = child<QSpinBox>(&m_list, "sbWInt");
    auto* const relative = child<QCheckBox>(&m_list, "cbRelative");
    // Absolute and relative sizes are remembered apart. Each click swaps them: 800 gives way to 0,
    // the -50 entered there gives way to 800, and the next click brings the -50 back.
    relative->click();
    EXPECT_EQ(width->value(), 0);
    width->setValue(-50);
    relative->click();
    EXPECT_EQ(width->value(), 800);
    relative->click();
    EXPECT_EQ(width->value(), -50);
    // A usual size is an absolute one, so choosing it ends the relative mode.
    child<QComboBox>(&m_list, "cbPreset")->setCurrentText("640x480");
    EXPECT_FALSE(relative->isChecked());
    EXPECT_EQ(width->value(), 640);
}

TEST_F(ActionChain, AngleKeepsItsFraction)
{
    add({"Rotate"});
    auto* const box = child<QDoubleSpinBox>(&m_list, "sbAngle");
    auto* const slider = child<QSlider>(&m_list, "hsAngle");
    // The slider knows whole degrees only and shows -45. That rounded value must not come back to
    // the box and overwrite its -45.5.
    box->setValue(-45.5);
    EXPECT_EQ(slider->value(), -45);
    EXPECT_EQ(box->value(), -45.5);
    slider->setValue(30);
    EXPECT_EQ(box->value(), 30);

    // Queued before the click, because an open menu keeps click() from returning until an entry is
    // chosen.
    QTimer::singleShot(0, [] {
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Return})
            QTest::keyClick(QApplication::activePopupWidget(), key);
    });
    child<QToolButton>(&m_list, "tbMenu")->click();
    EXPECT_EQ(slider->value(), -90);
}

TEST(ValuePanels, SliderAndBoxShowOneValue)
{
    initIcons();
    const std::unique_ptr<QWidget> panel(createValuePanel(ValueRow<double>{"Frequency", 0.01, 1}));
    auto* const box = child<QDoubleSpinBox>(panel.get(), "sbValue");
    auto* const slider = child<QSlider>(panel.get(), "hsValue");
    QSignalSpy changes(static_cast<DlgConvertPanel*>(panel.get()), &DlgConvertPanel::settingsChanged);
    EXPECT_EQ(box->value(), 0.01);
    // The slider counts in hundredths here, so 37 stands for 0.37, and 0.54 in the box moves it to
    // 54. The two set each other, yet one move may give only one signal.
    slider->setValue(37);
    EXPECT_EQ(box->value(), 0.37);
    EXPECT_EQ(changes.size(), 1);
    box->selectAll();
    // Typed key by key. If the slider wrote the values in between back to the box, the text would
    // change under the cursor and the digits after it would go astray.
    QTest::keyClicks(box, "0.54");
    EXPECT_EQ(box->text(), "0.54");
    EXPECT_EQ(slider->value(), 54);
    child<QToolButton>(panel.get(), "tbReset")->click();
    EXPECT_EQ(box->value(), 0.01);

    const std::unique_ptr<QWidget> mosaic(createValuePanel(ValueRow<int>{"", 1, 64}));
    EXPECT_EQ(child<QSpinBox>(mosaic.get(), "sbValue")->value(), 1);
    EXPECT_EQ(child<QSlider>(mosaic.get(), "hsValue")->accessibleName(), "Intensity");

    const std::unique_ptr<QWidget> waves(
        createValuesPanel({{"Length", 1, 300}, {"Phase", 0, 360}, {"Amount", 0, 100}}));
    // The rows are numbered from 1, and those left alone stay at their minimum, hence value1=1 and
    // value3=0.
    child<QDoubleSpinBox>(waves.get(), "sbVal2")->setValue(45);
    EXPECT_EQ(paramsText(static_cast<DlgConvertPanel*>(waves.get())->getParams()),
              "value1=1 value2=45 value3=0");
}

TEST(ComboEdits, KeepTheLastFolderFirst)
{
    MyFolderComboEdit edit;
    QSignalSpy changes(&edit, &MyFolderComboEdit::folderChanged);
    edit.addHistory({"", "/data/Photos", "/data/photos", ""});
    EXPECT_EQ(edit.folder(), "/data/Photos");
    // With or without the slash at its end it is one folder and stands in the history once,
    // whereas folders that differ in case stay apart. Only the root keeps its slash.
    edit.setFolder("/data/photos/");
    edit.setFolder("/data/photos");
    EXPECT_EQ(changes.size(), 2);
    EXPECT_EQ(edit.history().join(' '), "/data/photos /data/Photos");
    edit.setFolder("/");
    EXPECT_EQ(edit.folder(), "/");

    auto* const combo = edit.findChild<QComboBox*>();
    // The history is now "/", "/data/photos", "/data/Photos". Choosing the last entry moves it to
    // the front and keeps the others in their order.
    combo->setCurrentIndex(2);
    EXPECT_EQ(edit.history().join(' '), "/data/Photos / /data/photos");
    combo->setEditText("/typed");
    // The limit of 2 applies to the older entries: they follow the typed text, and "/data/photos"
    // drops out.
    EXPECT_EQ(edit.history(2).join(' '), "/typed /data/Photos /");
}

TEST(ComboEdits, TakeThePathOfADroppedFile)
{
    MyFileComboEdit edit;
    edit.setFolder("/old.png");
    QMimeData file;
    // Decoded exactly once: %25 becomes a plain percent sign, and the letters beyond ASCII come
    // from UTF-8.
    file.setUrls({QUrl("file:///data/Gr%C3%BC%C3%9Fe%20100%25.png")});
    const Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction;
    QDragEnterEvent enter({}, offered, &file, Qt::LeftButton, {});
    QDropEvent drop({}, offered, &file, Qt::LeftButton, {});
    // The source proposes a move, but the field has to answer with a copy. After an accepted move
    // the source might delete the file whose path was just taken.
    drop.setDropAction(Qt::MoveAction);
    for (QEvent* const event : std::initializer_list<QEvent*>{&enter, &drop})
        QApplication::sendEvent(edit.findChild<QLineEdit*>(), event);
    EXPECT_EQ(edit.folder(), "/data/Grüße 100%.png");
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

TEST(ComboEdits, KeepTheCurrentTemplateFirst)
{
    MyTemplateComboEdit edit;
    edit.setHistory({"{Filename}", "{Filename}_result"});
    QSignalSpy changes(&edit, &MyTemplateComboEdit::templateChanged);
    // The entry chosen becomes the current one and moves to the front.
    edit.findChild<QComboBox*>()->setCurrentIndex(1);
    EXPECT_EQ(changes.last().first().toString(), "{Filename}_result");
    EXPECT_EQ(edit.history().join(' '), "{Filename}_result {Filename}");
    edit.setTemplate("a\\b");
    edit.setTemplate("");
    EXPECT_EQ(edit.history(1).join(' '), "a\\b");
    EXPECT_EQ(changes.last().first().toString(), "");
}

TEST(ComboEdits, AreKnownByTheirLabels)
{
    QWidget window;
    auto* const folder = new MyFolderComboEdit(&window);
    (new QLabel("&Folder", &window))->setBuddy(folder);
    auto* const name = new MyTemplateComboEdit(&window);
    name->setAccessibleName("Filename");
    window.show();
    // The label and the name belong to the outer widget, but the focus goes to the combo box
    // inside, so that is where a screen reader has to find them.
    EXPECT_EQ(labelOf(folder->findChild<QComboBox*>()), "Folder");
    EXPECT_EQ(labelOf(name->findChild<QComboBox*>()), "Filename");
}

TEST(ColorButton, TellsChangesOnly)
{
    MyColorButton button;
    QSignalSpy changes(&button, &MyColorButton::colorChanged);
    button.setCurrentColor(QColor(0, 128, 64, 100));
    button.setCurrentColor(QColor(0, 128, 64, 100));
    // Neither the same colour again nor an invalid one counts as a change, so there is one signal
    // for three calls.
    button.setCurrentColor(QColor());
    EXPECT_EQ(changes.size(), 1);
    button.setCurrentRed(255);
    // The alpha of 100 is not kept: the colour expected here is opaque.
    EXPECT_EQ(button.currentColor(), QColor(255, 128, 64));
}

TEST(ColorButton, TakesWhatTheDialogGives)
{
    MyColorButton button;
    button.setCurrentColor(Qt::red);
    QSignalSpy changes(&button, &MyColorButton::colorChanged);
    const auto answer = [&](bool accepts) {
        // Queued before the click, which returns only when the modal dialog is closed. Blue is set
        // even before a refusal, to show that it is then dropped.
        QTimer::singleShot(0, &button, [=] {
            auto* const dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
            dialog->setCurrentColor(Qt::blue);
            accepts ? dialog->accept() : dialog->reject();
        });
        QTest::mouseClick(&button, Qt::LeftButton);
        // The button must not stay pressed once the dialog is closed, whichever way it was.
        EXPECT_FALSE(button.isChecked());
    };
    answer(false);
    EXPECT_EQ(changes.size(), 0);
    EXPECT_EQ(button.currentColor(), QColor(Qt::red));
    answer(true);
    EXPECT_EQ(changes.size(), 1);
    EXPECT_EQ(button.currentColor(), QColor(Qt::blue));
}

}  // namespace
