/*
 * Writes instruments, modules and selections as nested chunks. WriteModule and PutStructure call
 * each other for macros, and PutModules gives structures and selections the same layout of head,
 * modules and wires. Values go out as they lie in memory. Wires name modules by their place in the
 * list, so the modules and wires of a chunk have to come from the same list in the same order.
 */
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "core/model/CoreFileFormat.h"
#include "core/model/Instrument.h"
#include "uia/Picture.h"

namespace ZA::SD::CoreFile {

namespace {

template <class T>
void Put(GP::ChunkStream& stream, const T& value) {
    stream.WriteData(&value, sizeof value);
}

template <class T>
void PutChunk(GP::ChunkStream& stream, uint32_t tag, const T& value) {
    stream.BeginWriteChunk(tag);
    Put(stream, value);
    stream.EndWriteChunk();
}

void PutProperty(GP::ChunkStream& stream, const PropertyTemplate& property, const Settings& settings) {
    // The extra heads count as part of the value: a table of three 4-byte elements announces 12 +
    // 12 = 24 bytes, so a reader can skip a property by its length.
    const auto put = [&](const void* data, size_t bytes, const auto&... head) {
        Put(stream, PropertyHead{property.id, property.type, int32_t((bytes + ... + sizeof head))});
        (Put(stream, head), ...);
        if (bytes) stream.WriteData(data, int64_t(bytes));
    };
    const std::string& text = property.id == kInfoProperty ? settings.info : settings.name;
    const ArrayValue& table = settings.table;
    const UIA::Picture* icon = settings.icon.get();
    switch (property.type) {
        case kIntegerValue: return put(&(settings.*property.number), sizeof(int32_t));
        case kFloatValue: return put(&settings.value, sizeof(double));
        case kStringValue: return put(text.data(), text.size());
        case kTableValue:
            return put(table.GetData(), table.GetByteSize(),
                       TableHead{table.GetElementType().kind, table.GetElementType().precision, table.GetCount()});
        case kPictureValue:
            // No icon is a length of zero, without an IconHead.
            if (!icon) return put(nullptr, 0);
            return put(icon->pixels, sizeof(uint32_t) * icon->width * icon->height,
                       IconHead{icon->width, icon->height, icon->alpha});
    }
}

void PutProperties(GP::ChunkStream& stream, const Settings& settings, PropertyMask mask) {
    stream.BeginWriteChunk(kPropertiesTag);
    // The count comes from the mask alone, so each of its bits needs a template, or the count and
    // the entries would differ.
    Put<int32_t>(stream, std::popcount(mask));
    for (const PropertyTemplate& property : GetPropertyTemplates())
        if (mask & MaskOf(property.id)) PutProperty(stream, property, settings);
    stream.EndWriteChunk();
}

// Goes from the inputs back to their sources, so an input gives at most one wire. A source that
// isn't in the list gives none, which is how a selection sheds its connections to the rest.
void PutWires(GP::ChunkStream& stream, const std::vector<Module*>& modules) {
    std::unordered_map<const Module*, int32_t> places;
    for (const Module* module : modules) places.emplace(module, int32_t(places.size()));
    // Collected first, as their count is written ahead of them.
    std::vector<Wire> wires;
    for (Module* module : modules) {
        for (int32_t i = 0; i < module->CountPins(kInputPin); ++i) {
            const Input& input = InputAt(module->GetPin(kInputPin, i));
            const auto source = input.source ? places.find(input.source.module->GetBox(kOutputPin)) : places.end();
            if (source == places.end()) continue;
            wires.push_back(
                {places[module], i, source->second, SDI::OutputPin(input.source).GetIndex(), input.terminalOffset});
        }
    }
    stream.BeginWriteChunk(kWiresTag);
    Put(stream, int32_t(wires.size()));
    for (const Wire& wire : wires) Put(stream, wire);
    stream.EndWriteChunk();
}

// The reader attaches modules in the order of the file, so this order also carries the order of
// the pins.
std::vector<Module*> InFileOrder(const Structure& structure) {
    std::vector<Module*> modules = structure.GetPins(kInputPin);
    for (Module* pin : structure.GetPins(kOutputPin)) modules.push_back(pin);
    for (const auto& module : structure.mModules)
        if (!module->IsPin()) modules.push_back(module.get());
    return modules;
}

// Callers leave the count in `head` open; it is filled in here from the list.
void PutModules(GP::ChunkStream& stream, uint32_t tag, StructureHead head, const std::vector<Module*>& modules) {
    head.numModules = int32_t(modules.size());
    stream.BeginWriteChunk(tag);
    PutChunk(stream, kStructureHeadTag, head);
    for (Module* module : modules) WriteModule(stream, *module);
    PutWires(stream, modules);
    stream.EndWriteChunk();
}

void PutStructure(GP::ChunkStream& stream, const Structure& structure) {
    const StructureHead head{structure.mId, structure.mIsLocked, !structure.mBoardRect.IsEmpty(), structure.mBoardRect};
    PutModules(stream, kStructureTag, head, InFileOrder(structure));
}

}  // namespace

void WriteInstrument(GP::ChunkStream& stream, Instrument& instrument) {
    stream.BeginWriteChunk(kInstrumentTag);
    PutChunk(stream, kInstrumentHeadTag, instrument.mIsAudio ? kAudioKind : kEventKind);
    PutProperties(stream, instrument.mSettings, instrument.GetPropertyMask());
    PutStructure(stream, instrument.mRoot);
    stream.EndWriteChunk();
}

void WriteModule(GP::ChunkStream& stream, Module& module) {
    stream.BeginWriteChunk(kModuleTag);
    PutChunk(stream, kModuleHeadTag, ModuleHead{module.mType.id, module.mPosition.x, module.mPosition.y});
    PutProperties(stream, module.mSettings, module.GetPropertyMask() | module.mType.fixedProperties);
    if (module.mpInner) PutStructure(stream, *module.mpInner);
    stream.EndWriteChunk();
}

// Starts from the selected modules and walks up their inputs through hidden sources: a selected
// module fed by a quick bus, which a constant feeds, takes both along. A shown source that isn't
// selected ends the walk.
void WriteSelection(GP::ChunkStream& stream, Structure& structure) {
    std::vector<Module*> modules = InFileOrder(structure), open = modules;
    std::erase_if(open, [](const Module* module) { return !module->mIsSelected; });
    std::unordered_set<const Module*> taken(open.begin(), open.end());
    while (!open.empty()) {
        Module* module = open.back();
        open.pop_back();
        for (int32_t i = 0; i < module->CountPins(kInputPin); ++i) {
            Module* source = InputAt(module->GetPin(kInputPin, i)).source.module;
            // The insertion succeeds once per module, so a source with several users is queued
            // once and a loop of hidden modules comes to an end.
            if (source && source->IsHidden() && taken.insert(source).second) open.push_back(source);
        }
    }
    // Filtering the ordered list, instead of writing out `taken`, keeps the pins in front.
    std::erase_if(modules, [&](const Module* module) { return !taken.contains(module); });
    PutModules(stream, kSelectionTag, {}, modules);
}

}  // namespace ZA::SD::CoreFile
