#pragma once

namespace ZA::UIA {
class EventTarget;
class WindowBase;
}  // namespace ZA::UIA

namespace ZA::PVX {

class FormManager;
class ResourceManager;

// Binds one form manager to one window.
class ManagerContainer {
public:
    // Without a form manager it makes its own. The resource manager is that of the parent.
    explicit ManagerContainer(ManagerContainer* parent = nullptr, FormManager* manager = nullptr, bool owns = false);
    ManagerContainer(const ManagerContainer&) = delete;
    ManagerContainer& operator=(const ManagerContainer&) = delete;
    virtual ~ManagerContainer();

    virtual ZA::UIA::WindowBase* GetWindow() = 0;
    virtual ZA::UIA::EventTarget* GetEventTarget() = 0;
    virtual void SetFormManager(FormManager* manager, bool owns);
    virtual void SetResourceManager(ResourceManager* manager) { mResourceManager = manager; }

    FormManager* GetFormManager() const { return mFormManager; }
    ResourceManager* GetResourceManager() const { return mResourceManager; }

protected:
    void Unbind();  // before the window goes: the form manager asks it no more

    ManagerContainer* mParentContainer;
    FormManager* mFormManager;
    bool mOwnsFormManager;
    ResourceManager* mResourceManager;
};

}  // namespace ZA::PVX
