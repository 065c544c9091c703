#pragma once
#include <cstdint>
#include <memory>
#include <vector>

namespace ZA::SD {
class Object;
}

namespace ZA::SDI {

struct Message;

// Names an object of the model without keeping it: when the object goes, all its handles become null.
class AnyHandle {
public:
    AnyHandle() = default;
    explicit AnyHandle(SD::Object* object);

    SD::Object* GetObject() const { return mpAnchor ? *mpAnchor : nullptr; }
    explicit operator bool() const { return GetObject(); }
    void Reset() { mpAnchor.reset(); }
    bool operator==(const AnyHandle& other) const { return GetObject() == other.GetObject(); }

private:
    std::shared_ptr<SD::Object*> mpAnchor;
};

template <class T>
class Handle : public AnyHandle {
public:
    Handle() = default;
    explicit Handle(T* object) : AnyHandle(object) {}
    T* Get() const { return static_cast<T*>(GetObject()); }
};

class Subscriber {
public:
    // Whether it was handled. Subscriptions, and subscribers themselves, may come and go meanwhile.
    virtual bool Notify(const AnyHandle& /*sender*/, int32_t /*cookie*/, int32_t /*id*/, const Message& /*data*/) {
        return false;
    }
    virtual ~Subscriber() = default;
};

// Lasts until it is unsubscribed, subscribed anew or destroyed, or until its publisher goes.
class Subscription {
public:
    struct Link {
        Subscriber* subscriber;
        int32_t cookie;
    };

    Subscription() = default;
    Subscription(const Subscription&) = delete;
    Subscription& operator=(const Subscription&) = delete;

    void Subscribe(const AnyHandle& publisher, Subscriber* subscriber, int32_t cookie = 0);
    void Unsubscribe() { mpLink.reset(); }

private:
    std::shared_ptr<Link> mpLink;
};
using PropertySubscription = Subscription;

}  // namespace ZA::SDI

namespace ZA::SD {

// What handles can name and subscribers can listen to. The whole model belongs to the GUI thread.
class Object {
public:
    Object() = default;
    virtual ~Object() { ClearHandles(); }
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    void Publish(int32_t id);
    void Publish(int32_t id, const SDI::Message& data);

    // All say that they go, then all lose their handles and subscribers. One that comes back gets new ones.
    static void Retire(const std::vector<Object*>& objects);

private:
    friend class SDI::AnyHandle;
    friend class SDI::Subscription;

    void ClearHandles();

    std::shared_ptr<Object*> mpAnchor;
    std::vector<std::weak_ptr<SDI::Subscription::Link>> mLinks;
};

}  // namespace ZA::SD
