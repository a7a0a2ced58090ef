// Script files: what is written, what is read from sound and damaged ones, and failures.
#include "app/scripts/scriptfile.h"

#include <sys/stat.h>

#include <QBuffer>
#include <QColor>

#include "app/convert/actions/registry.h"
#include "tests/app/support/files.h"
#include "tests/app/support/program.h"

namespace {

// TEST_F takes its argument both as the fixture class and as the name of the suite, so this lists
// the tests as ScriptFile while they use the helpers of Files.
typedef Files ScriptFile;

ParamList params(std::initializer_list<QPair<const char*, QVariant>> values)
{
    ParamList list;
    for (const auto& [name, value] : values)
        list[name] = value;
    return list;
}

QString shown(const ParamList& list)
{
    QStringList texts;
    for (const auto& [name, value] : list)
        texts += name + '=' + value.toString();
    return '(' + texts.join(' ') + ')';
}

QString shown(const NamedParams& list)
{
    QString text;
    for (const auto& [name, values] : list)
        text += name + shown(values);
    return text;
}

// Joins name, actions, output, options and formats with bars, so one comparison covers a whole
// script. "|A()|()|()|" has no name, one action without parameters, and nothing else. A script
// that failed to load reads differently from an empty one.
QString shown(const std::optional<Script>& script)
{
    if (!script)
        return "no script";
    return QStringList{script->name, shown(script->actions), shown(script->output), shown(script->options),
                       shown(script->formats)}
        .join('|');
}

TEST_F(ScriptFile, IsWrittenAndReadBack)
{
    Script script;
    script.name = "Für <alle>";
    // The space in the name becomes an underscore, and the colour is written with its alpha first:
    // 1, 2, 3, 4 gives #04010203.
    script.actions = {
        {"Add text", params({{"text", "a\n\"b\""}, {"color", QColor(1, 2, 3, 4)}, {"active", false}})},
        {"Mirror", {}}};
    script.output = params({{"folder", "/out"}, {"case", 1}});
    script.options = params({{"delOrg", true}});
    // An XML name cannot begin with a digit, so 2bp gets no element and is missing when the script
    // is read back.
    script.formats = {{"jpeg", params({{"quality", 80}})}, {"2bp", {}}, {"guetzli", {}}};
    ASSERT_TRUE(saveScript(path("a.xbs"), script));
    EXPECT_EQ(read("a.xbs"),
              R"(<?xml version="1.0" encoding="UTF-8"?><Pexolt_script version="1.0" name="Für &lt;alle&gt;">
    <Add_text text="a&#10;&quot;b&quot;" color="#04010203" active="false"/>
    <Mirror/>
    <Output folder="/out" case="1">
        <Options delOrg="true"/>
        <JPEG quality="80"/>
        <GUETZLI/>
    </Output>
</Pexolt_script>
)");
    EXPECT_EQ(shown(loadScript(path("a.xbs"))),
              "Für <alle>|Add_text(text=a\n\"b\" color=#04010203 active=false)Mirror()|(folder=/out case=1)|"
              "(delOrg=true)|JPEG(quality=80)GUETZLI()");
    // No temporary file may be left beside the script.
    EXPECT_EQ(names(), "a.xbs");
}

TEST_F(ScriptFile, HoldsTextsFromOfficePrograms)
{
    Script script;
    // XML 1.0 allows tabs but not the other control characters here. Vertical tab and form feed
    // become line breaks; the last two are dropped.
    script.actions = {{"Add text", params({{"text", "line\vline\fpage\tend\x1F\a"}})}};
    QByteArray data;
    QBuffer out(&data), in(&data);
    ASSERT_TRUE(saveScript(out, script));
    EXPECT_EQ(shown(loadScript(in)), "|Add_text(text=line\nline\npage\tend)|()|()|");
}

TEST_F(ScriptFile, HoldsEveryActionOfTheProgram)
{
    const ActionRegistry actions = createActions();
    Script script;
    // Each script name has to be a valid XML name, or saving would fail.
    for (const auto& action : actions)
        script.actions.append({action->scriptName(), {}});
    QByteArray data;
    QBuffer out(&data), in(&data);
    ASSERT_TRUE(saveScript(out, script));
    EXPECT_EQ(shown(loadScript(in)), shown(script));
}

TEST_F(ScriptFile, ReadsWhatOthersWrote)
{
    const QByteArray root = R"(<Pexolt_script version="1.0">)";
    // Each entity holds the one before nine times, so z would grow to 9^25 words. The document has
    // to be refused, not expanded.
    QByteArray entities = "<!DOCTYPE x [<!ENTITY a \"laugh\">";
    for (char name = 'b'; name <= 'z'; ++name)
        entities += "<!ENTITY " + QByteArray(1, name) + " \"" +
                    ('&' + QByteArray(1, name - 1) + ';').repeated(9) + "\">";
    QByteArray attributes;  // Qt would take minutes for them
    for (int i = 0; i < 100000; ++i)
        attributes += " a" + QByteArray::number(i) + "=''";
    // Nested elements are read as if they stood side by side, and Options outside Output is an
    // ordinary action. Repeated Output elements are merged, the later value winning: a=3 b=2.
    // Where the XML breaks off, what came before is kept, but 201 actions are refused altogether.
    const struct {
        QByteArray document;
        const char* expected;
    } cases[] = {
        {"", "no script"},
        {root + "<A" + attributes + "/></Pexolt_script>", "no script"},
        {"#quandril\nresize( 10 10 )", "no script"},
        {R"(<Pexolt_script version="1.1"><A/></Pexolt_script>)", "no script"},
        {R"(<pexolt_script version="1.0"><A/></pexolt_script>)", "no script"},
        {"<x>" + root + "<A/></Pexolt_script></x>", "|A()|()|()|"},
        {root + "<A><B/></A><Output><F><G/></F></Output><C/><Options/></Pexolt_script>",
         "|A()B()C()Options()|()|()|F()G()"},
        {root + R"(<Output a="1" b="2"/><Output a="3"/></Pexolt_script>)", "||(a=3 b=2)|()|"},
        {root + R"(<A n="1"/><B n=)", "|A(n=1)|()|()|"},
        {root + R"(<Output format="2BP"><Options beep="true"/><2BP/></Output></Pexolt_script>)",
         "||(format=2BP)|(beep=true)|"},
        {root + QByteArray("<A/>").repeated(201) + "</Pexolt_script>", "no script"},
        {root + QByteArray("<A/>").repeated(200000) + "</Pexolt_script>", "no script"},
        {entities + "]>" + root + R"(<A/><B n="&z;"/></Pexolt_script>)", "no script"},
    };
    for (auto [document, expected] : cases) {
        QBuffer buffer(&document);
        // Some documents are huge, so a failure shows only their beginning.
        EXPECT_EQ(shown(loadScript(buffer)), expected) << document.left(200).constData();
    }
}

TEST_F(ScriptFile, IsNotReadFromWhatIsNoFile)
{
    // Nobody writes to this pipe, so opening it in the usual way would wait forever.
    ASSERT_EQ(mkfifo(QFile::encodeName(path("pipe")), 0600), 0);
    for (const QString& name : {path("missing"), path("pipe"), m_folder.path()})
        EXPECT_FALSE(loadScript(name));
}

TEST_F(ScriptFile, ReportsFailuresAndKeepsTheOldFile)
{
    write("a.xbs", "old");
    Script misnamed;
    // A plus sign is not allowed in an XML name, so saving fails, and the old file has to stay as
    // it was.
    misnamed.actions = {{"A+B", {}}};
    EXPECT_FALSE(saveScript(path("a.xbs"), misnamed));
    EXPECT_FALSE(saveScript(path("missing/a.xbs"), {}));
    EXPECT_EQ(read("a.xbs"), "old");
    EXPECT_EQ(names(), "a.xbs");

    // This device can be opened, but every write to it fails for lack of space.
    QFile fullDisk("/dev/full");
    EXPECT_FALSE(saveScript(fullDisk, {}));
}

}  // namespace
