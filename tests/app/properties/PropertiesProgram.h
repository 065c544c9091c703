#pragma once

#include <functional>
#include <string>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "views/properties/PropertiesForm.h"
#include "views/properties/PropertiesSelectForm.h"

// The program with a new ensemble, an instrument in it that is wired to the output, and the properties window open.
class PropertiesProgram : public RunningProgram {
public:
    using Tab = PropertiesSelectForm::ControlId;

    PropertiesProgram();
    void StartAnew();
    bool SaveAndOpen(const std::string& file);  // all modules are new ones then

    TSModul* Insert(int32_t type, TSModul* structure = nullptr);  // into the instrument; the window shows it
    void Hear(TSModul* module);                                   // wires its first output to the instrument's
    void Show(TSModul* module, Tab tab);
    std::vector<PropertiesForm*> GetShownPages();  // label, page and sub-pages

    // Controls are named by the form that holds them, which is a sub-page's own.
    void Press(int32_t form, int32_t control) { Click(FindControl(form, control)); }
    void TypeOver(const std::string& text);                              // the line that is being edited
    void Enter(int32_t form, int32_t control, const std::string& text);  // into a value or text field
    TPoint FindCell(int32_t form, int32_t list, int32_t row, int32_t column);
    void OpenCell(int32_t form, int32_t list, int32_t row, int32_t column);  // for typing
    void Pick(int32_t form, int32_t control, const std::string& item);       // from a menu
    static void Pick(ZA::PVX::ButtonMenuControl& button, int32_t index);
    std::string Read(int32_t form, int32_t control) { return Read(*FindControl(form, control)); }
    static std::string Read(ZA::PVX::Control& control);  // its text; of a switch its value

    // The ways to give a control another value, the gentlest first. None for what takes no input.
    std::vector<std::function<void()>> GetGestures(ZA::PVX::Control& control);
    void CancelNextDialog();  // and those after it

    CommandManager& History() { return *Document().mCommandManager; }
    std::string GetBytes();  // as a file would hold them

    TSModul* instrument = nullptr;
    const TestFolder folder;  // also the user's library, where tapes go
};
