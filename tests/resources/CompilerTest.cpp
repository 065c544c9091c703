/*
 * Runs the resource compiler as a process of its own on a small temporary folder and checks the
 * files it writes and the messages it prints. Each test starts from a folder that compiles without
 * a message, overwrites some of its files and compiles again. A run passes as successful when it
 * prints nothing and exits with zero, and both are checked together.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "support/ProjectFiles.h"

namespace fs = std::filesystem;

namespace {

// A small copy of the resources folder that a test may spoil.
class ResourceCompiler : public testing::Test {
protected:
    void SetUp() override {
        std::string name = (fs::temp_directory_path() / "resources-XXXXXX").string();
        // mkdtemp replaces the six X in place, which is why it gets the string's own buffer.
        ASSERT_TRUE(mkdtemp(name.data()));
        mFolder = name;
        const fs::path source = SourceFile("resources");
        for (const char* folder : {"fonts", "forms", "pictures", "texts", "out"})
            fs::create_directory(mFolder / folder);
        // The font files are linked to save copying; the list fonts.txt is not taken along,
        // because the test writes its own. Removing the folder later removes the links and not the
        // fonts.
        for (const auto& face : fs::directory_iterator(source / "fonts")) {
            if (face.path().extension() == ".ttf")
                fs::create_symlink(face.path(), mFolder / "fonts" / face.path().filename());
        }
        // These are copied and not linked, since writing through a link would change the real
        // resources.
        for (const char* file : {"pictures/colours.css", "pictures/tint.css"})
            fs::copy_file(source / file, mFolder / file);
        Write("fonts/fonts.txt", "11 name label 8 12");
        Write("pictures/icons.svg",
              R"(<svg width="16" height="16"><defs><g id="dot"><path d="M4 4h8v8h-8z"/></g></defs></svg>)");
        Write("pictures/box.svg", R"(<svg width="20" height="40"><path class="ink" d="M0 0h20v40h-20z"/></svg>)");
        // The drawing is 20 x 40, so its two frames are 20 x 20 each. The cases on picture sizes
        // below rely on these numbers.
        Write("pictures/pictures.txt", "5 box box.svg frames 2");
        Write("pictures/cursors.txt", "");
        Write("texts/texts.txt", "7 greeting \"Grüße\"");
    }
    void TearDown() override { fs::remove_all(mFolder); }

    // The stream is a temporary that closes at the end of the statement, so the text is on disk
    // before the compiler starts.
    void Write(const std::string& file, const std::string& text) { std::ofstream(mFolder / file) << text << '\n'; }

    // What the compiler says; empty when it is content.
    std::string Compile(const std::string& mode = "") {
        // The paths are quoted in case they contain spaces, and 2>&1 is needed because popen
        // passes on the standard output alone.
        const std::string command = "\"" + BuiltFile("resources/resource_compiler") + "\" \"" + mFolder.string() +
                                    "\" \"" + (mFolder / "out").string() + "\" " + mode + " 2>&1";
        FILE* pipe = popen(command.c_str(), "r");
        std::string said;
        // The character is kept as an int so that a byte of 0xFF isn't mistaken for EOF.
        for (int c; (c = fgetc(pipe)) != EOF;) said += char(c);
        const int status = pclose(pipe);
        // Holds for each run: a failure without a message is as wrong as a message without a
        // failure.
        EXPECT_EQ(status != 0, !said.empty()) << said;
        return said;
    }

    fs::path mFolder;
};

TEST_F(ResourceCompiler, WritesAllKinds) {
    Write("forms/12-small.form",
          "form 100 40 minimum 20 20 colour 0xFF000000\nLabel 1 0,0,50,14 \"Name\" font name # said\n"
          "Switch 2 60,0,80,20 picture box toggle\nValueEdit 3 0,20,50,36 font name type integer from 1 to 9 format "
          "\"%3d\"");
    EXPECT_EQ(Compile(), "");
    std::ifstream file(mFolder / "out/resources.bin", std::ios::binary);
    const std::string bundle{std::istreambuf_iterator<char>(file), {}};
    // The text was written as UTF-8 and must be stored as Windows-1252, one byte for each letter.
    // The "e" stands apart because \xDF would otherwise swallow it as a further hex digit.
    EXPECT_NE(bundle.find(std::string("Gr\xFC\xDF") + "e"), std::string::npos);
    EXPECT_NE(bundle.find("ValueEdit"), std::string::npos);
}

TEST_F(ResourceCompiler, NamesIdsAndLeavesUnchangedHeadersAlone) {
    EXPECT_EQ(Compile("ids"), "");
    const fs::path fonts = mFolder / "out/FontIds.h";
    // Setting the time back by an hour makes a rewritten header show, however coarse the clock of
    // the file system is.
    const auto earlier = fs::last_write_time(fonts) - std::chrono::hours(1);
    fs::last_write_time(fonts, earlier);

    // Only the pictures change, so PictureIds.h must follow while FontIds.h keeps its earlier
    // time.
    Write("pictures/pictures.txt", "6 big-box box.svg");
    EXPECT_EQ(Compile("ids"), "");
    std::ifstream file(mFolder / "out/PictureIds.h");
    EXPECT_NE(std::string(std::istreambuf_iterator<char>(file), {}).find("kBigBox = 6,"), std::string::npos);
    EXPECT_TRUE(fs::last_write_time(fonts) == earlier);

    Write("texts/texts.txt", "7 twice \"a\"\n8 twice \"b\"");
    // The numbers 7 and 8 differ, but both names would become the same constant.
    EXPECT_NE(Compile("ids").find("texts.txt:2: error: MessageId::kTwice exists already"), std::string::npos);
}

TEST_F(ResourceCompiler, RefusesMistakesWithTheirLineAndReason) {
    // What is written into which file, and a part of the message expected for it. Lines count from
    // 1, and a form takes its number from the start of its file name, so in 1-a.form a SubForm
    // that shows form 1 would contain itself.
    struct Case {
        const char *file, *text, *said;
    };
    const Case cases[] = {
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,9,9\nLabel 1 20,0,29,9",
         "1-a.form:3: error: control 1 exists already"},
        {"forms/1-a.form", "form 99 40\nKnob 1 0,0,9,9", ":2: error: there is no kind of control \"Knob\""},
        {"forms/1-a.form", "form 99 40\nList:Lost 1 0,0,9,9", ":2: error: the program knows no control \"Lost\""},
        {"forms/1-a.form", "form 99 40\nSubForm 1 0,0,9,9 shows \"Lost\" 2",
         ":2: error: the program knows no form \"Lost\""},
        {"forms/1-a.form", "form 99 40\nSubForm 1 0,0,9,9 shows \"\" 2", ":2: error: there is no form 2"},
        {"forms/1-a.form", "form 99 40\nSubForm 1 0,0,99,40 shows \"\" 1", ":2: error: this form would contain itself"},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,9,9 scaled sky", ":2: error: there is no picture \"sky\""},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,9,9 font serif", ":2: error: there is no font \"serif\""},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,9,9 shiny", ":2: error: there is no property or style \"shiny\""},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,19,19 picture box",
         ":2: error: box makes this 20 x 20, the line says 19 x 19"},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,20,12 font name \"Far too long\"",
         ":2: error: \"Far too long\" is "},
        {"forms/1-a.form", "form 99 40\nSwitch 1 0,0,20,12\nSwitch 2 10,0,30,12", ":3: error: this hides control 1"},
        {"forms/1-a.form", "form 99 40\nSwitch 1 90,0,110,12", ":2: error: this lies outside of the form"},
        {"forms/1-a.form", "form 99 40\nValueEdit 1 0,0,20,12 type integer format \"%f\"",
         ":2: error: \"%f\" doesn't print whole numbers"},
        {"forms/1-a.form", "form 99 40\nLabel 1 0,0,9,9 \"open", ":2: error: this text has no closing quote"},
        {"pictures/pictures.txt", "5 box box.svg\n5 other box.svg",
         "pictures.txt:2: error: picture 5 exists already: box"},
        {"pictures/pictures.txt", "5 box box.svg frames 3",
         "pictures.txt:1: error: box.svg can't be divided into 3 frames"},
        {"pictures/pictures.txt", "5 box none.svg", "pictures.txt:1: error: there is no drawing none.svg"},
        {"texts/texts.txt", "7 a \"a\"\n7 b \"b\"", "texts.txt:2: error: text 7 exists already"},
        {"texts/texts.txt", "7 a \"Ж\"", "texts.txt:1: error: a character of this text has no place in Windows-1252"},
    };
    for (const Case& c : cases) {
        const fs::path file = mFolder / c.file;
        std::string before;
        // The content stays empty if the file doesn't exist, as with the forms; such a file is
        // removed after the case instead of being written back.
        if (std::ifstream in(file); in) before.assign(std::istreambuf_iterator<char>(in), {});
        Write(c.file, c.text);
        EXPECT_NE(Compile().find(c.said), std::string::npos) << c.text;
        if (before.empty())
            fs::remove(file);
        else
            std::ofstream(file) << before;
    }
    // With all files restored the folder compiles again, so no case has left a mistake behind that
    // could have caused the next message.
    EXPECT_EQ(Compile(), "");
}

}  // namespace
