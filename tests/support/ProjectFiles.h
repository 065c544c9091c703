#pragma once
#include <string>

// Where a file of the project lies, and one that the build made: SourceFile("docs/modules.md").
std::string SourceFile(const std::string& name);
std::string BuiltFile(const std::string& name);
