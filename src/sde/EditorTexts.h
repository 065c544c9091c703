#pragma once
#include <cstdint>
#include <string>

namespace ZA::SDE {

enum EditorText : int32_t {
    kPropertiesText = 1000,
    kOwnerPropertiesText,
    kNewText,
    kStructureWindowText,
    kStructureText,
    kParentWindowText,
    kParentText,
    kDeleteText,
    kSaveAsText,
    kLoadModuleText,
    kCompactBoardText,
    kFileNotFoundText = 1017,
    kReadErrorText,
    kCreateErrorText,
    kWriteErrorText,
    kNewerVersionText,
    kBadFormatText,
    kFileErrorText,
    kTooManyPortsText,
};

const char* GetEditorText(int32_t id);  // empty for an unknown one
void ShowEditorText(EditorText id);

// For the errors of CoreFileContext.
EditorText GetFileErrorText(int32_t error);
bool ReportFileError(int32_t error);  // false, and no message, for none

std::string MakeInfoHint(const std::string& heading, const std::string& info);

}  // namespace ZA::SDE
