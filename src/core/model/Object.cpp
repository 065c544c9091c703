/*
 * Lets handles name an object and brings its messages to subscribers. All handles to an object
 * share one anchor, which is nulled when the object retires, and the object holds subscriptions
 * weakly, so dropping one ends it at once.
 */
#include "core/model/Object.h"

#include "core/model/Messages.h"

namespace ZA::SDI {

AnyHandle::AnyHandle(SD::Object* object) {
    if (!object) return;
    if (!object->mpAnchor) object->mpAnchor = std::make_shared<SD::Object*>(object);
    mpAnchor = object->mpAnchor;
}

void Subscription::Subscribe(const AnyHandle& publisher, Subscriber* subscriber, int32_t cookie) {
    Unsubscribe();
    SD::Object* object = publisher.GetObject();
    if (!object) return;
    mpLink = std::make_shared<Link>(Link{subscriber, cookie});
    std::erase_if(object->mLinks, [](const auto& link) { return link.expired(); });
    object->mLinks.push_back(mpLink);
}

}  // namespace ZA::SDI

namespace ZA::SD {

void Object::Publish(int32_t id) { Publish(id, {}); }

void Object::Publish(int32_t id, const SDI::Message& data) {
    if (mLinks.empty()) return;
    const SDI::AnyHandle sender(this);
    // Goes through a copy because Notify may add or drop subscriptions; dropped ones are skipped,
    // and once the sender has gone nobody else is told.
    for (const auto& weak : std::vector(mLinks)) {
        if (weak.expired() || !sender) continue;
        const SDI::Subscription::Link link = *weak.lock();
        link.subscriber->Notify(sender, link.cookie, id, data);
    }
}

void Object::Retire(const std::vector<Object*>& objects) {
    for (Object* object : objects) object->Publish(SDI::kGoing);
    for (Object* object : objects) object->ClearHandles();
}

void Object::ClearHandles() {
    if (mpAnchor) *mpAnchor = nullptr;
    mpAnchor.reset();
    mLinks.clear();
}

}  // namespace ZA::SD
