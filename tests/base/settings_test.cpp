/*
 * Checks the settings file, first as text and then on disk. The first tests give text to the
 * functions that parse, render and edit it, and compare the result exactly, since whatever the
 * player wrote has to survive. The later ones take a Settings object through load(), change(),
 * write() and complete_file() on a file in a temporary folder, also with several processes at
 * once. A rule runs through them: completing a file a second time must change nothing.
 */
#include "base/settings.h"

#include <random>

#include "base/at_once.h"
#include "base/log.h"
#include "base/settings_file.h"
#include "base/temporary_folder.h"

using namespace ivra;

namespace {

const std::string header =
    "# The settings of Ivra. A line that starts with # is a setting at its value\n"
    "# by default: take the # away and change the value to change it. OPTIONS\n"
    "# tells what each one does.\n"
    "\n";

// New sections and lines appear in this order. A default that is empty, like that of gpu, is
// written as "# gpu =" without a blank at the end.
const std::vector<SettingDefault> known = {{"display", "scale", "1"},
                                           {"display", "upscale_mode", "raw"},
                                           {"display", "gpu", ""},
                                           {"sound", "volume", "100"}};

std::string with_crlf(std::string text) {
    // The step of 2 passes over the inserted \r and the \n behind it, which would otherwise be
    // found again without end. In "a\nb", the \n is found at 1 and the search goes on at 3. The
    // text must not contain \r\n already.
    for (size_t at = 0; (at = text.find('\n', at)) != text.npos; at += 2) text.insert(at, "\r");
    return text;
}

SettingSections parsed(std::string_view text) {
    SettingSections sections;
    settings_parse(sections, text, "ivra.ini");
    // A section without settings means the same as no section, so it is dropped before comparing.
    // Completing a file adds such sections, with nothing in them but comments.
    std::erase_if(sections, [](const auto& section) { return section.second.empty(); });
    return sections;
}

class SettingsFile : public testing::Test {
protected:
    void write(std::string_view text) const { folder.write("ivra.ini", text); }
    std::string written() const { return folder.read("ivra.ini"); }
    // Changes a setting as the menu does. If `file` is empty, nothing is written.
    static void put(Settings& settings, const std::string& file, std::string_view section,
                    std::string_view key, const std::optional<std::string>& value) {
        const SettingChange change{std::string(section), std::string(key), value};
        // This changes the settings in memory. The file follows with write(), which is why an
        // empty `file` leaves it untouched.
        settings.change({&change, 1});
        if (!file.empty()) settings.write(file);
    }

    // Must stay before `path`, which is built from it: members are initialized in the order of
    // their declaration.
    const TemporaryFolder folder;
    const std::string path = folder / "ivra.ini";
};

}  // namespace

TEST(SettingsText, Parses) {
    // The repeat filter remembers messages of earlier tests in this process and could hold back
    // the ones expected here.
    log_once_reset(false);
    testing::internal::CaptureStderr();
    // Lines before the first section and after "[ ]" belong to the section without a name.
    // "[sound" and "[]" are refused and open no section. A value runs from the first = to the end
    // of the line, with # and further = in it, but without the blanks around it. A repeated
    // section adds to the first one, and a repeated key is kept twice, in order.
    const SettingSections sections = parsed(
        "early = 1\r\n"
        "[display]\n"
        "\t scale=2 # note = x \r\n"
        "Scale =\n"
        "; scale = 3\n"
        "#scale = 4\n"
        "= 5\n"
        "[sound\n"
        "[]\n"
        "[ sound ]\n"
        "volume = 50\n"
        "[display]\n"
        "scale = 6\n"
        "[ ]\n"
        "late = 7");
    const SettingSections expected = {
        {"", {{"early", "1"}, {"late", "7"}}},
        {"display", {{"scale", "2 # note = x"}, {"Scale", ""}, {"scale", "6"}}},
        {"sound", {{"volume", "50"}}},
    };
    EXPECT_EQ(sections, expected);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: settings: ivra.ini:7: not a setting: = 5\n"
              "ERROR: settings: ivra.ini:8: not a setting: [sound\n"
              "ERROR: settings: ivra.ini:9: not a setting: []\n");
}

TEST(SettingsText, RendersWhatIsMissing) {
    // A commented default with an old value is renewed, but one with the right value keeps its
    // spelling, as "#upscale_mode = raw" does. Lines that begin with ; are the player's and do not
    // count as defaults. If a section occurs twice, what is missing goes to the end of the last
    // one, before its blank lines. A damaged header is left as it is, and a whole one is put on
    // top.
    const struct {
        const char* what;
        std::string text;
        std::string rendered;
    } cases[] = {
        {"a new file", "",
         header + "[display]\n# scale = 1\n# upscale_mode = raw\n# gpu =\n\n[sound]\n# volume = 100\n"},
        {"set values stay", "[display]\nscale = 2\n",
         header + "[display]\nscale = 2\n# upscale_mode = raw\n# gpu =\n\n[sound]\n# volume = 100\n"},
        {"an outdated default",
         header + "[display]\n  # scale=3\n#upscale_mode = raw\n# gpu =\n[sound]\nvolume=1",
         header + "[display]\n# scale = 1\n#upscale_mode = raw\n# gpu =\n[sound]\nvolume=1\n"},
        {"comments of the player",
         header + "[sound]\n# volume = 100\n# my own = 5\n#my_own = 5\n; volume = 3\n"
                  "\n\n[display]\n; scale = 2\n\t\n[other]\nx = 1\n[display]\n# gpu =\n\n",
         header + "[sound]\n# volume = 100\n# my own = 5\n#my_own = 5\n; volume = 3\n"
                  "\n\n[display]\n; scale = 2\n\t\n[other]\nx = 1\n[display]\n# gpu =\n"
                  "# scale = 1\n# upscale_mode = raw\n\n"},
        {"a header that lost its first line", "# tells what each one does.\n[sound]\nvolume = 1\n[display]\n",
         header + "# tells what each one does.\n[sound]\nvolume = 1\n[display]\n"
                  "# scale = 1\n# upscale_mode = raw\n# gpu =\n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(settings_render(c.text, known), c.rendered);
        // What has been rendered must come out unchanged, or the file would change at each start.
        EXPECT_EQ(settings_render(c.rendered, known), c.rendered);
    }
    // The text has line ends of both kinds. The lines that were there keep theirs, and the added
    // ones get \r\n.
    EXPECT_EQ(settings_render("[sound]\r\nvolume = 1\n", known),
              with_crlf(header + "[sound]\n") +
                  "volume = 1\n\r\n[display]\r\n# scale = 1\r\n"
                  "# upscale_mode = raw\r\n# gpu =\r\n");
}

TEST(SettingsText, EditsOneKey) {
    using Text = std::optional<std::string>;
    // No `value` sets the key back to its default, and no `standard` means that the key has no
    // known default. Setting back then shows the default as a comment, or removes the line if
    // there is none. Of repeated lines for a key, one remains, at the place of the last: k = 1, #
    // k = 0 and k=3 in [a] become a single k = 4, while k in [b] stays.
    const struct {
        const char* what;
        std::string text;
        const char* section;
        const char* key;
        Text value;
        Text standard;
        std::string edited;
    } cases[] = {
        {"a default is set", "[display]\n# scale = 1\nx = 1\n", "display", "scale", "2", "1",
         "[display]\nscale = 2\nx = 1\n"},
        {"and set back",
         "[display]\nscale = 2\nx = 1\n",
         "display",
         "scale",
         {},
         "1",
         "[display]\n# scale = 1\nx = 1\n"},
        {"repeated lines", "[a]\nk = 1\n# k = 0\nj = 2\n[b]\nk = 5\n[a]\nk=3", "a", "k", "4", "0",
         "[a]\nj = 2\n[b]\nk = 5\n[a]\nk = 4\n"},
        {"an unknown key's comment stays",
         "[a]\n# k = 0\n\n[b]\n",
         "a",
         "k",
         "4",
         {},
         "[a]\n# k = 0\nk = 4\n\n[b]\n"},
        {"a new section", "[a]\nj = 1", "b", "k", "4", {}, "[a]\nj = 1\n\n[b]\nk = 4\n"},
        {"a new section after a blank line", "[a]\n \n", "b", "k", {}, "0", "[a]\n \n[b]\n# k = 0\n"},
        {"an unknown key goes", "[a]\n[b]\nk = 4\n", "b", "k", {}, {}, "[a]\n[b]\n"},
        {"without a last line end", "[b]\nk = 4\nj = 1", "b", "k", {}, {}, "[b]\nj = 1"},
        {"nothing to remove", "[b]\nj = 1", "b", "k", {}, {}, "[b]\nj = 1"},
        {"before every section", "\n[b]\nk = 1\n", "", "k", "2", {}, "k = 2\n\n[b]\nk = 1\n"},
        {"an empty file", "", "a", "k", "", {}, "[a]\nk = \n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(settings_edit_text(c.text, c.section, c.key, c.value, c.standard), c.edited);
        const std::string crlf = with_crlf(c.text);
        // The same edit must keep \r\n throughout. The empty text is among those passed over here:
        // it has no line end that the new lines could follow.
        if (c.text.ends_with('\n')) {
            EXPECT_EQ(settings_edit_text(crlf, c.section, c.key, c.value, c.standard), with_crlf(c.edited));
        }
    }
}

// Ivra cannot recognise some defaults in the file, for example if the key contains a blank. If it wrote them,
// it would add them again at each start.
TEST(SettingsText, ShowsNoDefaultThatWouldNotReadBack) {
    // In turn: a blank in the key, a key that would be split at its =, a section whose last blank
    // would be lost, and a value that would become two lines.
    const std::vector<SettingDefault> defaults = {
        {"sound", "low gear", "1"}, {"sound", "a=b", "1"}, {"sound ", "a", "1"}, {"sound", "a", "1\nb = 2"}};
    // Not even an empty [sound] is added for them.
    EXPECT_EQ(settings_render("", defaults), header);
    EXPECT_EQ(settings_render(header + "[sound]\n# a = 0\n", defaults), header + "[sound]\n# a = 0\n");
}

// Adding the missing defaults to a file must not change any setting, and adding them twice must not change
// the file again. Changing one setting must not change any other setting.
TEST(SettingsText, HoldsForRandomFiles) {
    // Line ends stand here three times so that many lines come about, and single brackets and
    // control characters make broken ones. "display" and "sound" can repeat within a text.
    constexpr const char* pieces[] = {"[display]", "[sound]", "[ ]", "[",    "]",    "#",  ";",     "=",
                                      " ",         "\t",      "\r",  "\n",   "\n",   "\n", "scale", "gpu",
                                      "volume",    "1",       "raw", "\x01", "\xff", "x"};
    log_once_reset(false);
    // Random text causes a great many messages, which are captured to keep them out of the test's
    // output.
    testing::internal::CaptureStderr();
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int run = 0; run < 3000; ++run) {
        std::string text;
        for (size_t count = random() % 40; count > 0; --count) text += pieces[random() % std::size(pieces)];
        SCOPED_TRACE(text);

        const std::string rendered = settings_render(text, known);
        SettingSections before = parsed(text);
        ASSERT_EQ(settings_render(rendered, known), rendered);
        ASSERT_EQ(parsed(rendered), before);

        const SettingDefault& changed = known[random() % known.size()];
        const auto is_changed = [&](const auto& pair) { return pair.first == changed.key; };
        SettingSections after =
            parsed(settings_edit_text(text, changed.section, changed.key, "new", changed.value));
        // Exactly one line for the changed key may be left, even if the text had several. It is
        // taken out on both sides, so that what remains must be equal.
        ASSERT_EQ(std::erase_if(after[changed.section], is_changed), 1u);
        // The [] also creates the section if the text did not have it. `after` has it in any case,
        // perhaps empty by now, so the comparison needs it here too.
        std::erase_if(before[changed.section], is_changed);
        ASSERT_EQ(after, before);
    }
    testing::internal::GetCapturedStderr();
}

TEST_F(SettingsFile, CompletesOnceAndKeepsWhatThePlayerWrote) {
    write("# mine\n[sound]\nvolume = 5\n");
    Settings settings;
    settings.defaults = known;
    ASSERT_TRUE(settings.load(path));
    settings.complete_file(path);
    const std::string complete = written();
    EXPECT_EQ(complete, header +
                            "# mine\n[sound]\nvolume = 5\n"
                            "\n[display]\n# scale = 1\n# upscale_mode = raw\n# gpu =\n");

    // The time is set back by an hour, so that writing the file again would show even if its text
    // stayed the same.
    const auto written = std::filesystem::last_write_time(path) - std::chrono::hours(1);
    std::filesystem::last_write_time(path, written);
    settings.complete_file(path);
    EXPECT_EQ(std::filesystem::last_write_time(path), written);
}

TEST_F(SettingsFile, ThatCannotBeReadIsLeftAlone) {
    // load(), complete_file() and the write() within put() each have to refuse the file with the
    // same message, hence three times `line`.
    const auto refuse = [&](const std::string& line) {
        Settings settings;
        settings.defaults = known;
        settings.sections["sound"] = {{"volume", "5"}};
        testing::internal::CaptureStderr();
        EXPECT_FALSE(settings.load(path));
        settings.complete_file(path);
        put(settings, path, "sound", "volume", "6");
        EXPECT_EQ(testing::internal::GetCapturedStderr(), line + line + line);
        EXPECT_EQ(settings.section("sound"), (SettingPairs{{"volume", "6"}}));  // the choice stays in effect
    };
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end. The readable [sound] line in it must not make it pass for a settings file.
    const std::string archive("PK\3\4\0\0\n[sound]\n", 15);
    write(archive);
    refuse("ERROR: settings: '" + path + "' is no text file\n");
    EXPECT_EQ(written(), archive);
    std::filesystem::remove(path);
    std::filesystem::create_directory(path);
    refuse("ERROR: settings: cannot read '" + path + "'\n");
    EXPECT_TRUE(std::filesystem::is_directory(path));
}

TEST_F(SettingsFile, TakesSeveralChangesInOneGoAndLaterWhatItCouldNotTakeAtFirst) {
    Settings settings;
    settings.defaults = known;
    const auto change = [&](const char* section, const char* key, const std::optional<std::string>& value) {
        const SettingChange changed{section, key, value};
        settings.change({&changed, 1});
    };
    // A folder in place of the file makes write() fail, so the changes have to wait in memory.
    std::filesystem::create_directory(path);
    for (const char* volume : {"1", "2", "3"}) change("sound", "volume", volume);
    change("display", "scale", "4");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(settings.write(path));
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    EXPECT_FALSE(settings.is_written());

    std::filesystem::remove(path);
    write("[sound]\nvolume = 9\ndevice = new\n");  // meanwhile, the player edits the file
    // This replaces the waiting 4, so the file gets the default as a comment.
    change("display", "scale", {});
    EXPECT_TRUE(settings.write(path) && settings.is_written());
    // The waiting changes are applied to the text as it is now: volume becomes 3, the last of its
    // three values, and the player's new device stays. write() adds neither the header nor the
    // other defaults, which is left to complete_file().
    EXPECT_EQ(written(), "[sound]\nvolume = 3\ndevice = new\n\n[display]\n# scale = 1\n");
    // Writing also takes over what the player has added to the file in the meantime.
    EXPECT_EQ(settings.section("sound"), (SettingPairs{{"volume", "3"}, {"device", "new"}}));
}

TEST_F(SettingsFile, MayBeginWithAByteOrderMark) {
    write("\xEF\xBB\xBF[sound]\nvolume = 5\n");
    Settings settings;
    ASSERT_TRUE(settings.load(path));
    // If the mark counted as part of the first line, [sound] would not be recognised and volume
    // would end up outside its section.
    EXPECT_EQ(settings.section("sound"), (SettingPairs{{"volume", "5"}}));
    EXPECT_EQ(peek_setting(path, "sound", "volume"), "5");
}

TEST_F(SettingsFile, OneSettingIsReadAheadWithoutAWord) {
    write("log = /0\nnonsense\n[paths]\nlog = /1\nlog = /2\nlog =\n# log = /3\n[sound]\nlog = /4\n");
    testing::internal::CaptureStderr();
    // "/0" and "/4" stand in other sections and "/3" in a comment. Of the rest the last one that
    // is not empty counts, so "log =" does not hide "/2".
    EXPECT_EQ(peek_setting(path, "paths", "log"), "/2");
    EXPECT_EQ(peek_setting(path, "paths", "roms"), "");
    // A path below a file cannot exist, and this too gives an empty value without a message.
    EXPECT_EQ(peek_setting(path + "/none", "paths", "log"), "");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(SettingsFile, ClonesShareTheirParentsSettings) {
    const std::string text = "[controls.p]\na = 1\nb = 1\n[controls.c]\na = 2\nc = 2\n[display.c]\na = 4\n";
    for (const bool in_file : {true, false}) {
        SCOPED_TRACE(in_file);
        write(text);
        Settings settings;
        // c is a clone of p, and p itself has a parent g. A change for c goes to p and not further
        // to g, so one step is followed.
        settings.aliases = {{"c", "p"}, {"p", "g"}};
        ASSERT_TRUE(settings.load(path));
        // The parent's pairs come first and the clone's own after them, so a is there twice, with
        // the clone's value last. The section "display" is not shared in this way.
        EXPECT_EQ(settings.section("controls.c"),
                  (SettingPairs{{"a", "1"}, {"b", "1"}, {"a", "2"}, {"c", "2"}}));
        EXPECT_EQ(settings.section("display.c"), (SettingPairs{{"a", "4"}}));
        EXPECT_TRUE(settings.section("players.c").empty());

        put(settings, in_file ? path : "", "controls.c", "a", "3");
        // The clone's own a has to go when the parent's is changed, because it would otherwise
        // still stand behind the new value.
        EXPECT_EQ(settings.sections["controls.c"], (SettingPairs{{"c", "2"}}));
        // With a file, the order is that of its lines, where a is changed in place. In memory
        // alone, the old pair is removed and the new one is added at the end.
        const SettingPairs parent =
            in_file ? SettingPairs{{"a", "3"}, {"b", "1"}} : SettingPairs{{"b", "1"}, {"a", "3"}};
        EXPECT_EQ(settings.sections["controls.p"], parent);
        EXPECT_EQ(written(),
                  in_file ? "[controls.p]\na = 3\nb = 1\n[controls.c]\nc = 2\n[display.c]\na = 4\n" : text);
    }
}

TEST_F(SettingsFile, ShowsTheDefaultOfASettingThatIsSetBack) {
    Settings settings;
    settings.defaults = known;
    put(settings, path, "sound", "volume", "50");
    EXPECT_EQ(written(), "[sound]\nvolume = 50\n");
    put(settings, path, "sound", "volume", {});
    // The line returns to a comment with the known default, 100, and does not vanish. Had it
    // vanished, complete_file() would have to add it again.
    EXPECT_EQ(written(), "[sound]\n# volume = 100\n");
    EXPECT_TRUE(settings.section("sound").empty());
}

TEST_F(SettingsFile, KeepsWhatSeveralIvrasChangeAtOnce) {
    constexpr int changes = 20;
    // Each process makes a single change. If it made several changes on a slow disk, other processes might
    // give up waiting for the lock.
    for (int i = 0; i < changes; ++i) {
        // Four processes add one key each in every round, and each has a section of its own, so a
        // lost write would show as a section with fewer than 20 keys. They also compete to
        // complete the file in the first round.
        at_once(4, [&](int writer) {
            Settings settings;
            settings.defaults = known;
            settings.complete_file(path);
            put(settings, path, "ivra" + std::to_string(writer), "key" + std::to_string(i), "1");
            return true;
        });
    }
    const SettingSections sections = parsed(written());
    EXPECT_EQ(sections.size(), 4u);
    for (const auto& [name, pairs] : sections) EXPECT_EQ(pairs.size(), size_t{changes}) << name;
    // Rendering adds nothing, so the header and the defaults are there in full although four
    // processes tried to add them.
    EXPECT_EQ(settings_render(written(), known), written());
    // Neither a lock file nor a temporary one is left beside the settings.
    EXPECT_EQ(folder.entries(), 1u);
}

TEST_F(SettingsFile, RefusesWhatWouldNotReadBack) {
    // Each of these would be read back as something else. "a\n[paths]\nroms = /" would set roms in
    // another section, "#a" and ";a" would become comments, "a=b" would be split after a, and "[a"
    // with the value "b]" would give "[a = b]", which looks like a section.
    const struct {
        const char* section;
        const char* key;
        const char* value;
    } cases[] = {
        {"sound", "device", "a\n[paths]\nroms = /"},
        {"sound", "device", "a\rb"},
        {"sound", "device", "\x7f"},
        {"sound", "a=b", "1"},
        {"sound", "#a", "1"},
        {"sound", "", "1"},
        {"sound", " a", "1"},
        {"sound", ";a", "1"},
        {"sound", "[a", "b]"},
        {"sou\nnd", "a", "1"},
        {" sound", "a", "1"},
    };
    Settings settings;
    testing::internal::CaptureStderr();
    for (const auto& c : cases) {
        put(settings, path, c.section, c.key, c.value);
        // Without a file the change must be refused too, or the setting would be in effect now and
        // lost or altered later.
        put(settings, "", c.section, c.key, c.value);
    }
    testing::internal::GetCapturedStderr();
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_TRUE(settings.sections.empty());
}
