#pragma once

#include <functional>
#include <string>
#include <vector>

#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"

// For the tests that do what the texts in docs tell their reader. They have "Guide" in their names, and take the
// texts' pictures on their way: WRITE_DOCS=1 ./test Guide
namespace guide {

// Right-clicks, and goes through the real menu by the words that it shows. `look` runs before the last is chosen.
void ChooseByWords(RunningProgram& program, TPoint point, const std::vector<std::string>& words,
                   const std::function<void()>& look = {});

// Types over what a field for numbers or for a line of text holds.
void Enter(RunningProgram& program, int32_t form, int32_t control, const std::string& text);

TRect GetScreenRect(const platform::SystemWindow* window);  // with its frame; throws for null

// Where a picture shows the end of a path, it is that of the user's library in there.
void MoveLibrary(const TestFolder& folder);

void CopyScreen(RunningProgram& program, const TRect& part, ZA::UIA::Picture& picture);

// Into docs/NAME.png, when WRITE_DOCS is set.
void TakePicture(RunningProgram& program, const std::string& name, const TRect& onScreen);

}  // namespace guide
