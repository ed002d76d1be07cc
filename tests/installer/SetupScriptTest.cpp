#include <gtest/gtest.h>

#include "installer/SetupFiles.h"
#include "installer/SetupScript.h"
#include "tests/support/TestHome.h"

namespace {
// A least script with `more` behind it, told in one line.
QString ReadScriptWith(const QString& more) {
    const QString path = TestHome::DriveC() + "/setup.lst";
    EXPECT_EQ(WriteText(path, "stray\r\n[Global]\r\ntitle=T\nexename=P\ntarget=X\n[Files]\n  p,,0,0,0,0\n" + more), "");
    const std::optional<SetupScript> script = ReadSetupScript(path);
    if (!script) return "damaged";
    QStringList words{script->title, script->target};
    if (script->autostart) words += "autostart";
    for (const QString& name : script->uninstall) words += '-' + name;
    for (const SetupFile& file : script->files) words += file.name + '>' + file.target;
    return words.join(' ');
}
}  // namespace

TEST(SetupScript, ReadsKeysAndRowsAndKnowsDamage) {
    const std::pair<const char*, const char*> cases[] = {
        {"\n // a, comment\n", "T X p>p"},
        {"[Global] rest\nTITLE = a = b \nGroup=G\nunknown=1", "a = b X p>p"},
        {"[files]\nno row\n[global]\ntitle=U", "T X p>p"},
        {"[Global]\nTarget=$(ProgramFiles)\\A B", "T C:\\.local\\opt\\A B p>p"},
        {"[Global]\nTarget=$(programfiles)\\A", "T $(programfiles)\\A p>p"},
        {"[Global]\nUninstall=A\nuninstall=B\nAutostart=1", "T X autostart -A -B p>p"},
        {"[Global]\nAutostart=1\nAutostart=yes", "T X p>p"},
        {"lib/a , b ,4,1,1,10000000\nc,,word,,,", "T X p>p lib/a>b c>c"},
        {"a,,0,0,0", "damaged"},
        {"a,,5,0,0,0", "damaged"},
        {"a,,-1,0,0,0", "damaged"},
        {",,0,0,0,0", "damaged"},
        {"../a,a,0,0,0,0", "damaged"},
        {"a,lib/../../a,0,0,0,0", "damaged"},
        {"a,/etc/a,0,0,0,0", "damaged"},
        {"[Global", "damaged"},
        {"[Global]\ngroup", "damaged"},
        {"[Global]\ngroup= ", "damaged"},
        {"[Global]\n=1", "damaged"},
        {"[Global]\nexename=other", "damaged"},
    };
    for (const auto& [more, expected] : cases) EXPECT_EQ(ReadScriptWith(more).toStdString(), expected) << more;
    EXPECT_FALSE(ReadSetupScript("C:\\missing.lst"));
}
