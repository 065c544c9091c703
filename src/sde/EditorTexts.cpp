/*
 * Holds the editor's fixed wording and turns numeric ids and file error codes into messages. A
 * lookup by id is the base of it: message boxes take their words from the table, and file errors
 * are first mapped to a text id and then shown the same way. Nothing here keeps state beyond the
 * constant table, so no order of calls is needed.
 */
#include "sde/EditorTexts.h"

#include "core/model/CoreFileContext.h"
#include "gp/Messages.h"

namespace ZA::SDE {

const char* GetEditorText(int32_t id) {
    // The position in the table is the id minus kPropertiesText, so the entries must stay in step
    // with EditorText: 1017 is entry 17, "File not found". The enum skips 1011 to 1016, but their
    // entries have to remain to keep the later ones in place.
    static constexpr const char* kTexts[] = {"Properties",
                                             "Owner Properties",
                                             "New",
                                             "Structure Window",
                                             "Structure",
                                             "Parent Window",
                                             "Parent",
                                             "Delete",
                                             "Save As...",
                                             "Load Module...",
                                             "Compact Board",
                                             "Editing this property type is not supported",
                                             "Instrument",
                                             "Instruments",
                                             "Module",
                                             "Modules",
                                             "Save current instrument?",
                                             "File not found",
                                             "Error reading file",
                                             "Error writing file",
                                             "Error writing file",
                                             "This file was saved by a newer version of Kalvoro",
                                             "Bad or unknown file format",
                                             "File error",
                                             "Cannot insert port. The maximum port count is exceeded.",
                                             "Kalvoro X",
                                             "Untitled",
                                             "&File",
                                             "&Open",
                                             "&Save",
                                             "Save &As...",
                                             "E&xit",
                                             "&New",
                                             "Show Root Structure",
                                             "&Window"};
    // The 35 entries cover the ids 1000 to 1034; 999 or 1035 gives an empty string instead of a
    // read outside the table.
    return id >= kPropertiesText && id < kPropertiesText + std::ssize(kTexts) ? kTexts[id - kPropertiesText] : "";
}

void ShowEditorText(EditorText id) { ShowMessageBox(GetEditorText(id)); }

EditorText GetFileErrorText(int32_t error) {
    switch (error) {
        case SD::CoreFileContext::kReadError: return kReadErrorText;
        case SD::CoreFileContext::kNewerVersion: return kNewerVersionText;
        case SD::CoreFileContext::kBadFormat: return kBadFormatText;
        case SD::CoreFileContext::kWriteError: return kWriteErrorText;
        // A code without a case of its own still gets a message, the general one.
        default: return kFileErrorText;
    }
}

bool ReportFileError(int32_t error) {
    if (error == SD::CoreFileContext::kNoError) return false;
    ShowEditorText(GetFileErrorText(error));
    return true;
}

std::string MakeInfoHint(const std::string& heading, const std::string& info) {
    return heading + ":\n" + (info.empty() ? "<no info>" : info);
}

}  // namespace ZA::SDE
