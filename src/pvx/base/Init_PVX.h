#pragma once
#include <cstdint>

namespace ZA::PVX {

class Control;
class Form;

inline constexpr uint32_t kVersion = 0x3020000;
inline constexpr uint32_t kConfiguration = 0x00060031;

// Starts the toolkit, once. Numbers of another build end the process.
bool Init(uint32_t version = kVersion, uint32_t configuration = kConfiguration);
void Deinit();
void CheckVersion(uint32_t version, uint32_t configuration);

// Forms name their controls and nested forms; each name needs a creator before a form is loaded. The first creator of
// a name stays.
using ControlCreator = Control* (*)();
using FormCreator = Form* (*)();

void RegisterControlType(const char* name, ControlCreator creator);
void RegisterControlClass(const char* (*getName)(), ControlCreator creator);
Control* CreateControl(const char* name);  // null when unknown
void ClearControlTypes();

void RegisterFormType(const char* name, FormCreator creator);
Form* CreateForm(const char* name);  // null when unknown
void ClearFormTypes();

// The toolkit's own kinds, also under the file names by which old forms know them.
void RegisterToolkitControls();

template <class T>
Control* MakeControl() {
    return new T;
}
template <class T>
Form* MakeForm() {
    return new T;
}

}  // namespace ZA::PVX
