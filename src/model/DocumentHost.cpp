/*
 * Keeps one context for reading core structures and another for writing them. A begin call
 * replaces the context of its direction, and reading or writing without one throws.
 */
#include "model/DocumentHost.h"

#include "core/model/CoreFileContext.h"
#include "model/files/ModuleStream.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

static ZA::SD::CoreFileContext& RequireContext(const std::shared_ptr<ZA::SD::CoreFileContext>& context) {
    if (!context) ThrowError("Internal streaming error!");
    return *context;
}

void DocumentHost::BeginCoreRead(bool keepsIds) { mpCoreReader = std::make_shared<ZA::SD::CoreFileContext>(keepsIds); }
void DocumentHost::BeginCoreWrite(bool compresses) {
    mpCoreWriter = std::make_shared<ZA::SD::CoreFileContext>(false, compresses);
}

void DocumentHost::ReadCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument) {
    // A failed read throws, while WriteCoreStructure hands its result back for the caller to
    // check.
    if (!RequireContext(mpCoreReader).ReadInstrument(*stream.GetStorage(), instrument)) ThrowNotValid();
}

bool DocumentHost::WriteCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument) {
    return RequireContext(mpCoreWriter).WriteInstrument(*stream.GetStorage(), instrument);
}
