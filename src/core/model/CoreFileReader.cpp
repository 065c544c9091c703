/*
 * Rebuilds instruments, modules and selections from their chunks. Reader creates modules detached
 * and collects them with their wires in a Contents; they are attached and wired once their chunk
 * was read without failure. Macros recurse from ReadModule through ReadStructure and ReadContents,
 * so an inner structure is filled while its macro is still loose. Failure is kept in the stream,
 * not returned, and the loops over counts from the data stop when it is set.
 */
#include <algorithm>
#include <utility>

#include "core/model/CoreFileFormat.h"
#include "core/model/Instrument.h"
#include "core/model/Studio.h"
#include "uia/Picture.h"

namespace ZA::SD::CoreFile {

namespace {

// Modules that were read, and are destroyed again unless somebody attaches them.
struct Contents {
    StructureHead head;
    std::vector<SDI::Module> modules;
    std::vector<Wire> wires;

    ~Contents() {
        for (SDI::Module& module : modules) module.Destroy();
    }
};

// The length of compressed data is unknown until it ends, so no count is trusted: lists grow with what really comes.
class Reader {
public:
    Reader(GP::ChunkStream& stream, bool keepsIds) : mStream(stream), mKeepsIds(keepsIds) {}

    void ReadInstrument(Instrument& instrument) {
        mStream.BeginReadChunk(kInstrumentTag);
        Require(GetChunk<int32_t>(kInstrumentHeadTag) == (instrument.mIsAudio ? kAudioKind : kEventKind));
        ReadProperties(instrument, instrument.GetPropertyMask());
        ReadStructure(instrument.mRoot);
        mStream.EndReadChunk();
    }

    void ReadModule(Structure& structure, Contents& contents) {
        mStream.BeginReadChunk(kModuleTag);
        const auto head = GetChunk<ModuleHead>(kModuleHeadTag);
        const IM::ModuleType* type = IM::FindModuleType(head.type);
        // A macro at the deepest level is refused, which also bounds the recursion.
        if (!Require(type && (type->id != IM::kMacro || structure.GetDepth() < Structure::kMaxNesting))) return;
        // Held by `contents` before its properties are read, so that a failure further on destroys
        // it.
        Module& module = *contents.modules.emplace_back(structure.CreateModule(*type)).Get();
        module.SetPosition({head.x, head.y});
        ReadProperties(module, type->properties | type->fixedProperties);
        if (module.mpInner) ReadStructure(*module.mpInner);
        mStream.EndReadChunk();
    }

    void ReadContents(uint32_t tag, Structure& structure, Contents& contents) {
        mStream.BeginReadChunk(tag);
        contents.head = GetChunk<StructureHead>(kStructureHeadTag);
        Require(contents.head.numModules >= 0);
        // Before its macros are read: the id that it has until now may be the one that they ask for.
        if (mKeepsIds) structure.mInstrument.mStudio.ChangeId(structure, contents.head.id);
        for (int32_t i = 0; i < contents.head.numModules && !mStream.Failed(); ++i) ReadModule(structure, contents);
        mStream.BeginReadChunk(kWiresTag);
        const auto isModule = [&](int32_t index) { return index >= 0 && index < std::ssize(contents.modules); };
        for (int32_t left = GetCount(); left > 0 && !mStream.Failed(); --left) {
            const Wire& wire = contents.wires.emplace_back(Get<Wire>());
            // Connect indexes the modules without a check of its own and relies on this one.
            Require(isModule(wire.destination) && isModule(wire.source));
        }
        mStream.EndReadChunk();
        mStream.EndReadChunk();
    }

    // Where the structure allows it, and the input has no wire yet.
    static void Connect(Structure& structure, const std::vector<SDI::Module>& modules, const Wire& wire) {
        const SDI::InputPin input = modules[wire.destination].GetInputPin(wire.input);
        const End output = modules[wire.source].GetOutputPin(wire.output).GetEnd();
        // The first of two wires to the same input wins. Wires that aren't possible are dropped
        // without failing the stream.
        if (!input.IsConnected() && structure.CanConnect(input.GetEnd(), output))
            structure.SetSource(input.GetEnd(), output, LimitCoordinate(wire.terminalOffset));
    }

private:
    // False also if the stream had failed before, whatever the condition, so code that follows a
    // true can rely on what was read so far.
    bool Require(bool condition) { return !mStream.Failed(!condition); }

    template <class T>
    T Get() {
        T value{};
        return mStream.ReadData(&value, sizeof value) ? value : T{};
    }

    template <class T>
    T GetChunk(uint32_t tag) {
        mStream.BeginReadChunk(tag);
        const T value = Get<T>();
        mStream.EndReadChunk();
        return value;
    }

    int32_t GetCount() {
        const int32_t count = Get<int32_t>();
        return Require(count >= 0) ? count : 0;
    }

    // The first `kept` of so many bytes.
    std::string GetText(int32_t bytes, size_t kept) {
        // Consumes all the bytes even when it keeps fewer: 10000 bytes with `kept` 0 are read as
        // 4096, 4096 and 1808 and give an empty text.
        std::string text;
        char piece[4096];
        for (int32_t count; bytes > 0 && !mStream.Failed(); bytes -= count) {
            count = std::min<int32_t>(bytes, sizeof piece);
            if (mStream.ReadData(piece, count)) text.append(piece, std::min<size_t>(count, kept - text.size()));
        }
        // Ends the text at its first zero byte.
        return text.c_str();
    }

    // Nothing is attached here until the chunk was read whole. A type that the structure doesn't
    // allow is passed over and destroyed with `contents`, but an allowed one that can't be
    // attached fails the stream.
    void ReadStructure(Structure& structure) {
        Contents contents;
        ReadContents(kStructureTag, structure, contents);
        if (mStream.Failed()) return;
        for (const SDI::Module& module : contents.modules)
            if (structure.Allows(module.Get()->mType) && !Require(module.Attach())) return;
        for (const Wire& wire : contents.wires) Connect(structure, contents.modules, wire);
        if (contents.head.hasRect) structure.SetBoardRect(contents.head.rect);
        // The lock counts only for a structure that has an owner.
        structure.mIsLocked = contents.head.isLocked && structure.mpOwner;
    }

    // Properties that are unknown or outside the mask are skipped by their length, while a known
    // one with the wrong type fails the stream. What the data doesn't mention keeps its value.
    void ReadProperties(PropertyOwner& owner, PropertyMask mask) {
        mStream.BeginReadChunk(kPropertiesTag);
        for (int32_t left = GetCount(); left > 0 && !mStream.Failed(); --left) {
            const auto head = Get<PropertyHead>();
            const PropertyTemplate* property = FindPropertyTemplate(head.id);
            if (!Require(head.bytes >= 0)) return;
            if (!property || !(mask & MaskOf(property->id)))
                GetText(head.bytes, 0);
            else if (Require(head.type == property->type))
                ReadValue(owner, *property, head.bytes);
        }
        mStream.EndReadChunk();
    }

    void ReadValue(PropertyOwner& owner, const PropertyTemplate& property, int32_t bytes) {
        Settings& settings = owner.mSettings;
        switch (property.type) {
            case kIntegerValue:
                if (const auto value = Get<int32_t>(); Require(bytes == sizeof value && property.Allows(value)))
                    settings.*property.number = value;
                break;
            case kFloatValue:
                if (Require(bytes == sizeof settings.value)) settings.value = Get<double>();
                break;
            case kStringValue:
                if (property.id == kInfoProperty)
                    settings.info = GetText(bytes, bytes);
                else
                    settings.name = GetText(bytes, owner.GetMaxName());
                break;
            case kTableValue: ReadTable(settings.table, bytes); break;
            case kPictureValue:
                // Zero bytes are how the writer marks a missing icon.
                if (bytes) settings.icon = ReadIcon(bytes);
        }
    }

    void ReadTable(ArrayValue& table, int32_t bytes) {
        const auto head = Get<TableHead>();
        const SignalType element{.kind = head.kind, .precision = head.precision};
        // In 64 bits, as a large count times the element size may not fit in 32. The length has to
        // match exactly: three elements of 4 bytes and the 12 bytes of the head make 24.
        const int64_t size = int64_t{head.count} * ArrayValue::SizeOf(element);
        if (!Require(size > 0 && head.count <= ArrayValue::kMaxCount && size + int64_t{sizeof head} == bytes)) return;
        table.Resize(head.count, element);
        mStream.ReadData(table.GetWritableData(), size);
    }

    std::shared_ptr<UIA::Picture> ReadIcon(int32_t bytes) {
        const auto head = Get<IconHead>();
        const auto fits = [](int32_t side) { return side >= 1 && side <= kMaxIconSide; };
        // The sides are limited before they are multiplied and the picture is allocated. An icon
        // of 16 by 16 pixels then needs 1024 + 12 = 1036 bytes.
        if (!Require(fits(head.width) && fits(head.height))) return nullptr;
        const int64_t size = int64_t{sizeof(uint32_t)} * head.width * head.height;
        auto icon = std::make_shared<UIA::Picture>();
        if (!Require(size + int64_t{sizeof head} == bytes && icon->Resize(head.width, head.height))) return nullptr;
        icon->SetAlpha(head.alpha);
        mStream.ReadData(icon->pixels, size);
        return icon;
    }

    GP::ChunkStream& mStream;
    const bool mKeepsIds;
};

// Name and signal type both have to match, and the first match wins. Null for a module that isn't
// a quick bus.
SDI::Module FindSameBus(const std::vector<SDI::Module>& buses, const Module& module) {
    for (const SDI::Module& bus : buses) {
        if (module.mType.id == IM::kQuickBus && bus.GetName() == module.mSettings.name &&
            bus.Get()->GetOwnSignalType() == module.GetOwnSignalType())
            return bus;
    }
    return {};
}

}  // namespace

void ReadInstrument(GP::ChunkStream& stream, Instrument& instrument, bool keepsIds) {
    Reader(stream, keepsIds).ReadInstrument(instrument);
}

SDI::Module ReadModule(GP::ChunkStream& stream, Structure& structure) {
    Contents contents;
    Reader(stream, false).ReadModule(structure, contents);
    // A failed stream may have left no module at all, so it is asked before the first one is
    // touched. A kind other than kShown is refused.
    if (stream.Failed() || stream.Failed(contents.modules[0].GetKind() != kShown)) return {};
    // Taken out of `contents`, whose destructor would destroy it.
    return std::exchange(contents.modules[0], {});
}

void ReadSelection(GP::ChunkStream& stream, Structure& structure, TPoint displacement, bool& hadTooManyPins) {
    Contents contents;
    Reader(stream, false).ReadContents(kSelectionTag, structure, contents);
    if (stream.Failed()) return;
    const CompileLock lock(structure.mInstrument);
    std::vector<SDI::Module> buses, placed;
    // Listed before anything is attached, so the buses of the selection can't match each other.
    for (const auto& module : structure.mModules)
        if (module->mType.id == IM::kQuickBus) buses.emplace_back(module.get());
    for (const SDI::Module& module : contents.modules) {
        // Namesakes in the selection stay apart.
        if (const SDI::Module bus = FindSameBus(buses, *module.Get())) {
            // Each module that was read gets one place, shared, new or refused, which keeps the
            // numbers in the wires valid. A bus is matched once: with one "a" here and two in the
            // selection, the first shares it and the second is added.
            std::erase(buses, placed.emplace_back(bus));
            continue;
        }
        const auto [x, y] = module.GetPosition();
        // Added in 64 bits, so that a position near the end of the int32 range doesn't overflow
        // before it is limited.
        module.SetPosition(
            {LimitCoordinate(int64_t{x} + displacement.x), LimitCoordinate(int64_t{y} + displacement.y)});
        hadTooManyPins |= !structure.HasRoomFor(*module.Get());
        if (placed.emplace_back(module).Attach()) module.SetSelected(true);
    }
    // A shared bus that already has a source keeps it, as Connect leaves a connected input alone.
    for (const Wire& wire : contents.wires) Reader::Connect(structure, placed, wire);
}

}  // namespace ZA::SD::CoreFile
