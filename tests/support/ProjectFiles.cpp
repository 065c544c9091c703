/*
 * Puts the source or build folder, macros holding string literals, before a name.
 */
#include "support/ProjectFiles.h"

std::string SourceFile(const std::string& name) { return SOURCE_FOLDER "/" + name; }
std::string BuiltFile(const std::string& name) { return BUILD_FOLDER "/" + name; }
