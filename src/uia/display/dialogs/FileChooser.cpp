/*
 * Asks the user for a file to open, a name to save under or a folder, through one dialog with
 * places, a path, a list of files, a name and a filter. AskFile and AskFolder first let the
 * display answer by script and build a FileChooser only if it doesn't. In the chooser, mFolder is
 * the state the rest hangs on: Enter changes it, Fill lists it, and Confirm either goes to another
 * folder or ends the dialog. The answer is written to the question only when it is final, so
 * cancelling leaves the question's path alone. Paths are held in the program's form with
 * backslashes and converted when shown or typed.
 */
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <optional>

#include "platform/Drives.h"
#include "platform/Files.h"
#include "platform/System.h"
#include "platform/Text.h"
#include "uia/display/Look.h"
#include "uia/display/dialogs/DialogControls.h"
#include "uia/display/dialogs/Dialogs.h"

namespace platform {

namespace {

constexpr int32_t kMargin = 12;
constexpr int32_t kGap = 8;
constexpr int32_t kPlacesWidth = 140;

// Outlive each dialog; FindPlaces reads them whenever a chooser is built.
std::string sProgramPlace, sProgramFolder;

std::string ToLower(std::string text) {
    // The cast matters: std::tolower is undefined for the negative values that a char above 127
    // may have.
    std::transform(text.begin(), text.end(), text.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    return text;
}

// Names are appended straight to a folder, so folders carry their backslash: "C:\Music" becomes
// "C:\Music\". An empty text stays empty.
std::string WithBackslash(std::string folder) {
    if (!folder.empty() && folder.back() != '\\') folder += '\\';
    return folder;
}

// Paths as people know them.

bool IsTypedPath(const std::string& text) { return text.starts_with('/') || text.starts_with('~'); }

// A name may hold letters that mean something else in a path of the program.
std::string NameFromTyped(const std::string& text) { return FromNative(ToUtf8(text)); }

// The tilde is replaced while the text is still a native path: with HOME at /home/me, "~/Music"
// becomes "/home/me/Music" and is then converted. Without HOME the tilde stays.
std::string FromTyped(const std::string& text) {
    std::string native = ToUtf8(text);
    if (const char* const home = std::getenv("HOME"); home && native.starts_with('~')) native.replace(0, 1, home);
    return FromNative(native);
}

std::string GetHome() {
    const char* const home = std::getenv("HOME");
    return WithBackslash(FromNative(home ? home : "/"));
}

// Expects the closing backslash and skips it in the search: "C:\Music\Old\" gives "C:\Music\". A
// root such as "C:\" is its own parent, which is how FindNearest knows where to stop.
std::string GetParent(const std::string& folder) {
    const size_t end = folder.size() < 2 ? std::string::npos : folder.rfind('\\', folder.size() - 2);
    return end == std::string::npos ? folder : folder.substr(0, end + 1);
}

// The folder itself, or the first above it that exists.
std::string FindNearest(const std::string& folder) {
    std::string found = WithBackslash(folder);
    while (!GetFileInfo(found).isFolder && found != GetParent(found)) found = GetParent(found);
    // Even the root may be missing, as with a drive that is gone; then the home folder serves.
    return GetFileInfo(found).isFolder ? found : GetHome();
}

std::string FormatSize(int64_t size) {
    char text[32];
    if (size < 1000) {
        std::snprintf(text, sizeof text, "%d B", int(size));
    } else if (size < 1000 * 1000) {
        std::snprintf(text, sizeof text, "%d kB", int((size + 500) / 1000));
    } else {
        std::snprintf(text, sizeof text, "%.1f MB", double(size) / 1e6);
    }
    return text;
}

// Gives local time, or an empty text when the time can't be converted.
std::string FormatDate(int64_t nanoseconds) {
    const std::time_t time = std::time_t(nanoseconds / 1'000'000'000);
    std::tm local;
    char text[32];
    if (!localtime_r(&time, &local) || std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &local) == 0) return {};
    return text;
}

// "Audio Files (*.wav;*.aif)"
std::vector<std::string> GetFilterTexts(const FileQuestion& question) {
    std::vector<std::string> texts;
    for (const FileFilter& filter : question.filters) {
        std::string text = filter.name;
        for (size_t i = 0; i < filter.extensions.size(); ++i) text += (i == 0 ? " (*." : ";*.") + filter.extensions[i];
        // The bracket is opened by the first extension, so a filter without extensions must not
        // get a closing one.
        texts.push_back(filter.extensions.empty() ? text : text + ")");
    }
    return texts;
}

// Serves one question, which it holds by reference, so the question must outlive it. The three
// kinds share the controls; for a folder the name and filter fields get no room and are disabled.
class FileChooser {
public:
    enum Kind { kOpen, kSave, kFolder };

    // The order of the members matters here: GetTitle reads mKind and mQuestion, so these come
    // before mBox, and mBox must exist before controls are added to it.
    FileChooser(Kind kind, FileQuestion& question)
        : mKind(kind),
          mQuestion(question),
          mBox(GetTitle(), 720, 460, true),
          mPlaces(mBox.Add<ListBox>(std::vector<ListBox::Column>{{"", 0, false}})),
          mUp(mBox.Add<PushButton>("Up", [this] { Enter(GetParent(mFolder)); })),
          mNewFolder(mBox.Add<PushButton>("New Folder...", [this] { MakeNewFolder(); })),
          mPath(mBox.Add<TextField>()),
          mFiles(mBox.Add<ListBox>(
              std::vector<ListBox::Column>{{"Name", 0, false}, {"Size", 80, true}, {"Changed", 140, false}})),
          mName(mBox.Add<TextField>()),
          mFilter(mBox.Add<ChoiceField>(GetFilterTexts(question), question.filter)),
          mOk(mBox.Add<PushButton>(kind == kOpen   ? "Open"
                                   : kind == kSave ? "Save"
                                                   : "Choose",
                                   [this] { Confirm(); })),
          mCancel(mBox.Add<PushButton>("Cancel", [this] { mBox.End(DialogBox::kCancelled); })) {
        mOk.isDefault = true;
        mBox.limits.minimumWidth = 560;
        mBox.limits.minimumHeight = 320;
        mBox.onLayout = [this] { Layout(); };
        mBox.onEnter = [this] { Confirm(); };
        mBox.onDraw = [this](ZA::UIA::Picture& picture) { DrawLabels(picture); };
        mPath.complete = [this](const std::string& typed) { return CompletePath(typed); };
        mName.complete = [this](const std::string& typed) { return CompleteName(typed); };
        mFiles.onSelect = [this] { FileSelected(); };
        mFiles.onOpen = [this] { Confirm(); };
        mFiles.onSort = [this] { Fill(); };
        // Runs when the user picks a place. The check guards against an empty selection, which has
        // no folder.
        mPlaces.onSelect = [this] {
            if (mPlaces.GetSelected() >= 0) Enter(mPlaceFolders[size_t(mPlaces.GetSelected())]);
        };
        mFilter.onChange = [this] { FilterChanged(); };
        FindPlaces();
        // Fill lists mFolder and the path field shows it, so it must be set before both. A folder
        // that no longer exists leads to the nearest one above it.
        mFolder = FindNearest(question.folder);
        Fill();
        mName.SetText(question.name);
        mPath.SetText(ToShown(mFolder));
        mBox.SetFocus(kind == kFolder ? static_cast<DialogControl*>(&mFiles) : &mName);
        // Comes after SetFocus, because a text field selects all its text when it gains the focus.
        // Only the stem is selected, so typing keeps the extension: for "Song.wav" with a wav
        // filter it is "Song".
        if (kind == kSave) mName.Select(0, FindExtension(question.name));
    }

    // Confirm and ConfirmName end the box with 1; any other answer counts as cancelled.
    bool Run(SystemWindow* owner) { return mBox.Run(owner) == 1; }

private:
    std::string GetTitle() const {
        if (!mQuestion.title.empty()) return mQuestion.title;
        return mKind == kOpen ? "Open" : mKind == kSave ? "Save As" : "Choose a Folder";
    }

    // Works out all places from the current size, so it can run again whenever the dialog is
    // resized. Places stand on the left, the rest to their right.
    void Layout() {
        const int32_t right = mBox.GetWidth() - kMargin;
        const int32_t left = kMargin + kPlacesWidth + kGap;
        const int32_t buttons = 104;
        int32_t y = kMargin;
        mUp.rect = {left, y, left + 48, y + PushButton::kHeight};
        mNewFolder.rect = {right - 108, y, right, y + PushButton::kHeight};
        mPath.rect = {left + 48 + kGap, y, right - 108 - kGap, y + TextField::kHeight};
        // The top of the lowest rows of fields, two for files and one for a folder. At a height of
        // 460 it is 460 - 12 - 64 + 8 = 392: the rows run from 392 to 416 and from 424 to 448,
        // which leaves the margin of 12. For a folder it is 424.
        const int32_t bottom =
            mBox.GetHeight() - kMargin - (mKind == kFolder ? 1 : 2) * (TextField::kHeight + kGap) + kGap;
        y += PushButton::kHeight + kGap;
        mPlaces.rect = {kMargin, kMargin, kMargin + kPlacesWidth, bottom - kGap - 4};
        mFiles.rect = {left, y, right, bottom - kGap - 4};
        y = bottom;
        const int32_t fieldRight = right - buttons - kGap;
        // A folder needs no name or kind, so both buttons stand side by side in the single row;
        // otherwise they stand one above the other beside the fields.
        if (mKind == kFolder) {
            mName.rect = mFilter.rect = {};
            mCancel.rect = {right - buttons, y, right, y + PushButton::kHeight};
            mOk.rect = {right - 2 * buttons - kGap, y, right - buttons - kGap, y + PushButton::kHeight};
        } else {
            mName.rect = {left, y, fieldRight, y + TextField::kHeight};
            mOk.rect = {right - buttons, y, right, y + PushButton::kHeight};
            y += TextField::kHeight + kGap;
            mFilter.rect = {left, y, fieldRight, y + TextField::kHeight};
            mCancel.rect = {right - buttons, y, right, y + PushButton::kHeight};
        }
        mName.enabled = mKind != kFolder;
        mFilter.enabled = mKind != kFolder && !mQuestion.filters.empty();
    }

    // Sets each label to the left of its field, ending a gap before it, in the strip below the
    // places.
    void DrawLabels(ZA::UIA::Picture& picture) const {
        if (mKind == kFolder) return;
        const auto draw = [&](const char* text, const TRect& field) {
            look::DrawText(picture, field.left - kGap - look::GetTextWidth(text), field.top + 4, text, look::kCaption);
        };
        draw("Name", mName.rect);
        draw("Kind", mFilter.rect);
    }

    // Builds the list of places and mPlaceFolders in step, so that a selected row's index finds
    // its folder. A folder that is missing or already listed is left out.
    void FindPlaces() {
        std::vector<ListRow> rows;
        const auto add = [&](const std::string& name, const std::string& folder) {
            if (std::find(mPlaceFolders.begin(), mPlaceFolders.end(), folder) != mPlaceFolders.end() ||
                !GetFileInfo(folder).isFolder)
                return;
            rows.push_back({{name}, true});
            mPlaceFolders.push_back(folder);
        };
        // Goes first, so when it names the same folder as a later place, this entry is the one
        // that stays.
        if (!sProgramPlace.empty()) add(sProgramPlace, sProgramFolder);
        const std::string home = GetHome();
        add("Home", home);
        for (const char* name : {"Desktop", "Documents", "Music", "Downloads"}) add(name, home + name + "\\");
        add("File System", "C:\\");
        for (const Drive& drive : GetDrives()) {
            // Drive C is already there as "File System", and a drive without a root leads nowhere.
            if (drive.letter == 'C' || drive.root.empty()) continue;
            const std::string root = drive.root;
            // The place is named after the last part of the drive's root: "/media/stick" gives
            // "stick".
            add(FromUtf8(root.substr(root.rfind('/') + 1)), std::string(1, drive.letter) + ":\\");
        }
        mPlaces.SetRows(std::move(rows));
    }

    // Compares without regard to case, so "Take.WAV" fits "wav". A name without a dot has an empty
    // extension and fits "*" or a filter that lists no extensions.
    bool FitsFilter(const std::string& name) const {
        if (mQuestion.filters.empty()) return true;
        const std::vector<std::string>& extensions =
            mQuestion.filters[size_t(std::max(0, mFilter.GetChosen()))].extensions;
        const size_t dot = name.rfind('.');
        const std::string own = dot == std::string::npos ? "" : ToLower(name.substr(dot + 1));
        return extensions.empty() ||
               std::any_of(extensions.begin(), extensions.end(),
                           [&](const std::string& extension) { return extension == "*" || ToLower(extension) == own; });
    }

    // Reads mFolder anew and shows it with the current filter and order. The row whose name equals
    // select is selected; without a match none is, and onSelect isn't called.
    void Fill(const std::string& select = {}) {
        struct Found {
            std::string name;
            bool isFolder;
            FileInfo info;
        };
        std::vector<Found> found;
        FolderReader reader(mFolder);
        for (FolderReader::Entry entry; reader.Next(entry);) {
            // Leaves out hidden files, and with them "." and "..".
            if (entry.name.starts_with('.')) continue;
            const FileInfo info = GetFileInfo(mFolder + entry.name);
            if (info.isFolder || (mKind != kFolder && FitsFilter(entry.name)))
                found.push_back({entry.name, info.isFolder, info});
        }
        const int32_t column = mFiles.GetSortColumn();
        const bool down = mFiles.IsSortedDown();
        std::sort(found.begin(), found.end(), [&](const Found& a, const Found& b) {
            // Folders come first whichever way the list is sorted, so this is decided before the
            // direction.
            if (a.isFolder != b.isFolder) return a.isFolder;
            // Turning the order round by swapping the two, not by negating the result, keeps equal
            // entries from each coming before the other, which std::sort forbids.
            const Found& first = down ? b : a;
            const Found& second = down ? a : b;
            if (column == 1 && first.info.size != second.info.size) return first.info.size < second.info.size;
            if (column == 2 && first.info.modified != second.info.modified)
                return first.info.modified < second.info.modified;
            // Equal sizes or dates are settled by name as well.
            return ToLower(first.name) < ToLower(second.name);
        });
        std::vector<ListRow> rows;
        int32_t selected = -1;
        for (const Found& file : found) {
            if (file.name == select) selected = int32_t(rows.size());
            rows.push_back(
                {{file.name, file.isFolder ? "" : FormatSize(file.info.size), FormatDate(file.info.modified)},
                 file.isFolder});
        }
        mFiles.SetRows(std::move(rows), selected);
    }

    // Moves the dialog to a folder, lists it and shows its path. Callers may pass it with or
    // without the closing backslash.
    void Enter(const std::string& folder) {
        const std::string before = mFolder;
        mFolder = WithBackslash(folder);
        // Where it came from; but a selected folder is one that is chosen.
        std::string from = mKind != kFolder && before.starts_with(mFolder) ? before.substr(mFolder.size()) : "";
        // After going up, the folder just left is selected: from "C:\Music\Old\Live\" to
        // "C:\Music\" the rest is "Old\Live\" and its first part "Old" is the row.
        Fill(from.substr(0, from.find('\\')));
        mPath.SetText(ToShown(mFolder));
    }

    // Null when nothing is selected. The row belongs to mFiles, so the pointer is good only until
    // Fill replaces the rows.
    const ListRow* GetSelectedRow() const {
        const int32_t selected = mFiles.GetSelected();
        return selected < 0 ? nullptr : &mFiles.GetRows()[size_t(selected)];
    }

    // A new name may well be the beginning of an old one.
    std::string GetName() const { return mKind == kSave ? mName.GetTyped() : mName.GetText(); }

    void FileSelected() {
        const ListRow* const row = GetSelectedRow();
        if (!row) return;
        if (mKind == kFolder) {
            // Shows the folder that would be chosen; mFolder itself doesn't change until it is
            // entered.
            mPath.SetText(ToShown(mFolder + row->cells.front()));
        } else if (!row->isFolder) {
            mName.SetText(row->cells.front());
        } else if (mKind == kOpen) {  // what is to be saved keeps its name
            mName.SetText("");
        }
    }

    void FilterChanged() {
        // A name that is to be saved changes its kind with the filter.
        const std::string name = GetName();
        const size_t end = FindExtension(name);
        const std::string extension = GetExtension();
        // With "Song.wav" and a filter for aif the name becomes "Song.aif". A name without a known
        // extension, or a filter that takes every file, leaves it as it is.
        if (mKind == kSave && end < name.size() && !extension.empty()) mName.SetText(name.substr(0, end) + extension);
        Fill();
    }

    // Where the extension begins, with its dot; the name's length when what follows the last dot belongs to no kind of
    // file that is offered here: "Song v1.2" is a whole name.
    size_t FindExtension(const std::string& name) const {
        const size_t dot = name.rfind('.');
        if (dot == std::string::npos) return name.size();
        const std::string own = ToLower(name.substr(dot + 1));
        // Looks through all filters, not just the chosen one, so an extension the user typed for
        // another kind is still recognised and not doubled.
        const bool isKnown = std::ranges::any_of(mQuestion.filters, [&](const FileFilter& filter) {
            return std::ranges::any_of(filter.extensions, [&](const std::string& e) { return ToLower(e) == own; });
        });
        return isKnown ? dot : name.size();
    }

    // What belongs to a name without an extension, with its dot; empty when the filter takes every file.
    std::string GetExtension() const {
        if (mQuestion.filters.empty()) return {};
        const std::vector<std::string>& extensions =
            mQuestion.filters[size_t(std::max(0, mFilter.GetChosen()))].extensions;
        // The first extension stands for the filter; one with a wildcard can't be added to a name.
        const bool takesAll = extensions.empty() || extensions.front().find_first_of("*?") != std::string::npos;
        return takesAll ? "" : "." + extensions.front();
    }

    // Offers the first row, in the order shown, that begins with the typed letters in either case.
    // The typed letters are kept: "so" with "Song.wav" gives "song.wav". What begins like a path
    // is completed from the disk instead.
    std::string CompleteName(const std::string& typed) const {
        if (IsTypedPath(typed)) return CompletePath(typed);
        for (const ListRow& row : mFiles.GetRows()) {
            const std::string& name = row.cells.front();
            if (name.size() > typed.size() && ToLower(name.substr(0, typed.size())) == ToLower(typed))
                return typed + name.substr(typed.size());
        }
        return typed;
    }

    // Completes the part behind the last slash: "/home/me/Mu" reads "/home/me/" and may give
    // "/home/me/Music". Unlike names in the list, case matters here. With nothing typed behind the
    // slash there is no offer.
    std::string CompletePath(const std::string& typed) const {
        const size_t slash = typed.rfind('/');
        if (!IsTypedPath(typed) || slash == std::string::npos || slash + 1 == typed.size()) return typed;
        const std::string start = typed.substr(slash + 1);
        FolderReader reader(FromTyped(typed.substr(0, slash + 1)));
        for (FolderReader::Entry entry; reader.Next(entry);) {
            if (entry.name.starts_with(start)) return typed + entry.name.substr(start.size());
        }
        return typed;
    }

    // Asks for a name in a second dialog above this one. The lambdas refer to local variables,
    // which is fine because Run returns before these go.
    void MakeNewFolder() {
        DialogBox box("New Folder", 320, 92);
        TextField& name = box.Add<TextField>();
        PushButton& create = box.Add<PushButton>("Create", [&] { box.End(1); });
        PushButton& cancel = box.Add<PushButton>("Cancel", [&] { box.End(DialogBox::kCancelled); });
        name.rect = {16, 16, 304, 16 + TextField::kHeight};
        create.rect = {136, 56, 216, 80};
        cancel.rect = {224, 56, 304, 80};
        create.isDefault = true;
        box.onEnter = [&] { box.End(1); };
        name.SetText("New Folder");
        box.SetFocus(&name);
        // Cancelling or an empty name makes nothing.
        if (box.Run(mBox.GetWindow()) != 1 || name.GetText().empty()) return;
        const std::string folder = mFolder + NameFromTyped(name.GetText());
        if (MakeFolder(folder)) {
            Enter(folder);
        } else {
            Tell("This folder can't be created:\n" + name.GetText());
        }
    }

    void Tell(const std::string& text) const { AskMessage({GetTitle(), text, 0, 0}); }

    // The way out for the main button, for Enter and for opening a row. What it does depends on
    // the focus: the path field and a folder in the list lead to another folder, the rest leads to
    // an answer.
    void Confirm() {
        // Enter in the path field goes there.
        if (mBox.GetFocus() == &mPath) {
            const std::string folder = FromTyped(mPath.GetText());
            if (GetFileInfo(folder).isFolder) {
                // When a folder is asked for and the path is the one already shown, Enter goes on
                // below and takes it. For files it goes to the folder and leaves the dialog open.
                if (WithBackslash(folder) != mFolder || mKind != kFolder) {
                    Enter(folder);
                    return;
                }
            } else {
                Tell("There is no such folder:\n" + mPath.GetText());
                return;
            }
        }
        const ListRow* const row = GetSelectedRow();
        const bool inList = mBox.GetFocus() == &mFiles;
        if (mKind == kFolder) {
            // A folder that is opened in the list is entered; the button takes it.
            if (row && inList) {
                Enter(mFolder + row->cells.front());
                return;
            }
            // The selected folder is the answer, or the one being shown when none is selected.
            // Both end with a backslash.
            mQuestion.path = row ? WithBackslash(mFolder + row->cells.front()) : mFolder;
            mBox.End(1);
            return;
        }
        if (inList && row && row->isFolder) {
            Enter(mFolder + row->cells.front());
            return;
        }
        // Selecting a folder clears the name when opening, so the button would have nothing to act
        // on; the selected row stands in and ConfirmName enters it.
        const bool opensRow = mKind == kOpen && row && GetName().empty();
        ConfirmName(opensRow ? row->cells.front() : GetName());
    }

    // Takes a bare name in mFolder or a typed path. A folder is entered, a file that passes the
    // checks ends the dialog, and a failed check leaves the dialog open for another try. An empty
    // name does nothing.
    void ConfirmName(std::string name) {
        if (name.empty()) return;
        std::string path = IsTypedPath(name) ? FromTyped(name) : mFolder + NameFromTyped(name);
        if (name == "..") path = GetParent(mFolder);
        if (GetFileInfo(path).isFolder) {
            Enter(path);
            // The name has done its work as a folder; left there, it would be looked for again
            // inside that folder.
            mName.SetText("");
            return;
        }
        const size_t slash = path.rfind('\\');
        const std::string folder = path.substr(0, slash + 1);
        // Checked before the file itself, so that a wrong folder is named as the cause, and a file
        // isn't saved into a folder that doesn't exist.
        if (!GetFileInfo(folder).isFolder) {
            Tell("There is no such folder:\n" + ToShown(folder));
            return;
        }
        if (mKind == kSave) {
            // A closing dot goes before the extension is added, so "Song." becomes "Song.wav" and
            // not "Song..wav". "Song v1.2" has no known extension and becomes "Song v1.2.wav".
            if (path.back() == '.') path.pop_back();
            if (FindExtension(path) == path.size()) path += GetExtension();
            path = AsOnDisk(path);  // the question names the file that would go
            const std::string shown = path.substr(path.rfind('\\') + 1);
            if (GetFileInfo(path).exists &&
                AskMessage({GetTitle(), "\"" + shown + "\" exists already.\nDo you want to replace it?", 2, 1}) != 2)
                return;
        } else if (!GetFileInfo(path).exists) {
            Tell("There is no such file:\n" + name);
            return;
        }
        // The question is written to only here, after all checks, so that refusing to replace a
        // file changes nothing.
        mQuestion.path = AsOnDisk(path);
        mQuestion.filter = mFilter.GetChosen();
        mBox.End(1);
    }

    Kind mKind;
    FileQuestion& mQuestion;
    // The folder being shown, as a path of the program with its closing backslash.
    std::string mFolder;
    // The folder of each row in mPlaces, under the same index.
    std::vector<std::string> mPlaceFolders;
    // Owns the controls that the references below point to, so it must stay declared before them.
    DialogBox mBox;
    ListBox& mPlaces;
    PushButton& mUp;
    PushButton& mNewFolder;
    TextField& mPath;
    ListBox& mFiles;
    TextField& mName;
    ChoiceField& mFilter;
    PushButton& mOk;
    PushButton& mCancel;
};

// The script's answer, if it has one: true or false for the dialog's result.
std::optional<bool> GetScripted(DialogRequest::Kind kind, FileQuestion& question) {
    DialogRequest request;
    request.kind = kind;
    request.title = question.title;
    request.text = question.folder + question.name;
    request.number = question.filter;
    request.choices = GetFilterTexts(question);
    // Without a scripted answer the result is empty, and the caller shows the dialog.
    if (!Desktop::Get().GetDisplay().AnswerDialog(request)) return std::nullopt;
    // A scripted refusal leaves the question as it was.
    if (!request.confirmed) return false;
    question.path = request.text;
    question.filter = request.number;
    return true;
}

}  // namespace

// Takes effect with the next chooser that is built; one already open keeps its places.
void SetProgramPlace(const std::string& name, const std::string& folder) {
    sProgramPlace = name;
    sProgramFolder = folder;
}

bool AskFile(SystemWindow* owner, FileQuestion& question) {
    // The filter is used as an index later on, so it is brought into range first: of three
    // filters, 5 becomes 2 and -1 becomes 0. Without filters it is 0.
    question.filter = std::clamp(question.filter, 0, std::max(0, int32_t(question.filters.size()) - 1));
    const auto scripted = GetScripted(question.save ? DialogRequest::kSaveFile : DialogRequest::kOpenFile, question);
    if (scripted) return *scripted;
    return FileChooser(question.save ? FileChooser::kSave : FileChooser::kOpen, question).Run(owner);
}

// The folder is both where to start and the answer; it changes only when the user or the script
// confirms.
bool AskFolder(SystemWindow* owner, const std::string& title, std::string& folder) {
    FileQuestion question;
    question.title = title;
    question.folder = folder;
    const auto scripted = GetScripted(DialogRequest::kFolder, question);
    // A script's answer settles it either way; the chooser is built and shown only when there is
    // none.
    if (scripted ? !*scripted : !FileChooser(FileChooser::kFolder, question).Run(owner)) return false;
    folder = question.path;
    return true;
}

}  // namespace platform
