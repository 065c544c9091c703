#pragma once

#include <functional>

#include "model/Forward.h"
#include "pvx/base/ControlListener.h"
#include "pvx/controls/Control.h"
#include "pvx/forms/Form.h"

// What the forms of the sample map editor ask of their window.
class MapEditor {
public:
    virtual ~MapEditor() = default;

    virtual void SetModule(TSModul* module) = 0;     // to every form, also when it is the same one
    virtual void ShowCurrentEntry(bool scroll) = 0;  // the selection has changed
    virtual void DeleteSelectedSamples() = 0;
    virtual void ShowLoopEditor(bool show) = 0;
    virtual bool IsLoopEditorShown() const = 0;
    virtual bool IsListShown() const = 0;
    virtual void SetSelectByKey(bool on) = 0;

    bool mIgnoresRootKeyOnLoad = true;
};

// A form that follows the editor's sampler. None keeps a zone: those go without notice, even while a message shows.
class SamplerClient : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    explicit SamplerClient(MapEditor& editor) : mEditor(editor) {}

    bool Load(int32_t id) override;
    virtual void SetModule(TSModul* module);  // may be null
    virtual void ShowEntry(bool /*scroll*/) {}

protected:
    virtual void OnLoaded() = 0;

    template <class T = ZA::PVX::Control>
    T& Get(int32_t id) const {
        return dynamic_cast<T&>(*GetControl(id));
    }
    void Listen(std::initializer_list<int32_t> ids);
    void SetText(int32_t id, const std::string& text);  // of a label or a value field
    void AddOptions(int32_t menu, std::initializer_list<const char*> texts);
    void ShowOptions(int32_t menu, std::initializer_list<bool> states);

    bool IsOneOf(std::initializer_list<int32_t> moduleTypes) const;
    TAudioFileMapEntry* GetEntry() const;  // the map's current one
    void Edit(const char* step, const std::function<void()>& edit, bool isFinal = true);
    void EndEdit(const char* step);  // all forms show the change

    MapEditor& mEditor;
    TSModul* mpModule = nullptr;
    TAudioFileMap* mpMap = nullptr;
};

void RegisterEditorControls();
