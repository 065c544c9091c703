#pragma once
#include <cstdint>
#include <map>
#include <memory>

#include "gp/ResourceStream.h"
#include "pvx/base/Records.h"

namespace ZA::PVX::DETAIL {

// Opens a resource of the program; null when there is none.
inline std::unique_ptr<ZA::GP::BinaryStream> OpenProgramResource(uint32_t id, const char* type) {
    auto stream = std::make_unique<ZA::GP::ResourceStream>();
    if (!stream->Open(static_cast<int32_t>(id), type)) return nullptr;
    return stream;
}

template <class T>
struct ResourceEntry {
    virtual ~ResourceEntry() = default;

    virtual void SetResource(std::unique_ptr<T> loaded) { resource = std::move(loaded); }
    virtual bool ReadProperties(ZA::GP::BinaryStream& stream) {
        stream.ReadUInt32();
        return IsGood(stream);
    }
    virtual bool WriteProperties(ZA::GP::BinaryStream& stream) const {
        stream.WriteInt32(0);
        return IsGood(stream);
    }

    std::unique_ptr<T> resource;  // loaded on first use
    uint32_t references = 0;
};

// Objects of the program's resources, shared and counted. Every Acquire wants one Release, also when it gave null.
template <class T>
class ResourceManagerBase {
public:
    using Entry = ResourceEntry<T>;

    ResourceManagerBase() = default;
    ResourceManagerBase(const ResourceManagerBase&) = delete;
    ResourceManagerBase& operator=(const ResourceManagerBase&) = delete;
    virtual ~ResourceManagerBase() = default;

    // Map 0: an empty cache, which still loads any id.
    virtual bool Load(uint32_t mapId) {
        mLoaded = mapId == 0 || ReadMapResource(mapId);
        return mLoaded;
    }
    virtual bool AddMap(uint32_t mapId) { return mLoaded && mapId != 0 && ReadMapResource(mapId); }
    virtual void Clear() {
        mEntries.clear();
        mLoaded = false;
    }

    virtual T* Acquire(uint32_t id, bool option = false) {
        Entry& entry = FindOrCreate(id);
        if (!entry.resource) {
            if (auto loaded = LoadResource(entry, id, option)) entry.SetResource(std::move(loaded));
        }
        ++entry.references;
        return entry.resource.get();
    }

    // True when nobody holds the resource any more; it is deleted then, its properties stay.
    virtual bool Release(uint32_t id) {
        const auto found = mEntries.find(id);
        if (found == mEntries.end()) return true;
        Entry& entry = *found->second;
        if (entry.references > 0) --entry.references;
        if (entry.references > 0) return false;
        entry.resource.reset();
        return true;
    }

    virtual bool ReadMap(ZA::GP::BinaryStream& stream) {
        if (stream.ReadUInt32() < kMapVersion) return true;
        for (uint32_t count = stream.ReadUInt32(); count > 0; --count) {
            const uint32_t id = stream.ReadUInt32();
            if (!IsGood(stream) || !FindOrCreate(id).ReadProperties(stream)) return false;
        }
        return IsGood(stream);
    }
    virtual bool WriteMap(ZA::GP::BinaryStream& stream) const {
        stream.WriteInt32(kMapVersion);
        stream.WriteInt32(static_cast<int32_t>(mEntries.size()));
        for (const auto& [id, entry] : mEntries) {
            stream.WriteInt32(static_cast<int32_t>(id));
            entry->WriteProperties(stream);
        }
        return IsGood(stream);
    }

    Entry* FindEntry(uint32_t id) {
        const auto found = mEntries.find(id);
        return found == mEntries.end() ? nullptr : found->second.get();
    }

protected:
    static constexpr uint32_t kMapVersion = 3;

    virtual std::unique_ptr<Entry> CreateEntry() { return std::make_unique<Entry>(); }
    virtual std::unique_ptr<T> LoadResource(Entry& entry, uint32_t id, bool option) = 0;
    virtual const char* GetMapType() const = 0;

    Entry& FindOrCreate(uint32_t id) {
        auto& entry = mEntries[id];
        if (!entry) entry = CreateEntry();
        return *entry;
    }

    bool mLoaded = false;
    std::map<uint32_t, std::unique_ptr<Entry>> mEntries;

private:
    bool ReadMapResource(uint32_t mapId) {
        const auto stream = OpenProgramResource(mapId, GetMapType());
        return stream && ReadMap(*stream);
    }
};

// What forms, controls and items keep of a picture or a font: its id and, while they are attached, the thing itself.
// The owner releases it: the handle doesn't know the manager.
template <class T, class Manager>
class ResourceRef {
public:
    uint32_t GetId() const { return mId; }
    T* Get() const { return mResource; }
    T* operator->() const { return mResource; }
    explicit operator bool() const { return mResource != nullptr; }

    bool Load(Manager* manager, bool option = false) {
        if (mId == 0 || mResource) return true;
        if (!manager) return false;
        mResource = manager->Acquire(mId, option);
        if (!mResource) manager->Release(mId);
        return true;
    }
    bool Release(Manager* manager) {
        if (!manager || !mResource) return false;
        mResource = nullptr;
        return manager->Release(mId);
    }
    // True when the resource of the new id was asked for.
    bool SetId(uint32_t id, Manager* manager, bool option = false) {
        if (id != mId) {
            Release(manager);
            mResource = nullptr;
            mId = id;
        }
        if (mResource || !manager) return false;
        Load(manager, option);
        return true;
    }
    // A resource that somebody else holds.
    void SetLoaded(T* resource) {
        if (mId != 0 && !mResource) mId = 0;
        mResource = resource;
    }
    void Forget() { mResource = nullptr; }

private:
    uint32_t mId = 0;
    T* mResource = nullptr;
};

}  // namespace ZA::PVX::DETAIL
