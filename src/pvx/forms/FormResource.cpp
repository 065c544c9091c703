// Forms as resources: reading and writing.
#include "gp/BinaryStream.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/base/Records.h"
#include "pvx/controls/Control.h"
#include "pvx/forms/Form.h"
#include "pvx/resources/ResourceManager.h"

namespace ZA::PVX {

// The old content goes before the resource is looked up, so a failed load leaves a form without
// controls and with id -1. A record that breaks off still counts as loaded, with the controls read
// up to there.
bool Form::Load(int32_t id) {
    mResourceId = -1;
    RemoveAllControls();
    Uninitialize();
    if (!mResourceManager) return false;
    const auto stream = mResourceManager->OpenResource(static_cast<uint32_t>(id), "FRM");
    if (!stream) return false;
    if (!ReadResource(*stream)) DebugTrace("form %d: not read to its end\n", id);
    mResourceId = id;
    Initialize();
    return true;
}

// Version 1 has only a picture id for the background, later ones a whole background record. The
// size comes with version 3 and the minimum size with version 5.
bool Form::ReadResource(ZA::GP::BinaryStream& stream) {
    const uint32_t version = READ_VERSION(stream, 5, "Form");
    if (version == 1) {
        const uint32_t picture = stream.ReadUInt32();
        SetBackgroundKind(DETAIL::PanelItem::kPicture);
        SetBackgroundPicture(picture);
    } else {
        mBackground.ReadResource(stream);
    }
    if (version >= 3) {
        mWidth = stream.ReadInt32();
        mHeight = stream.ReadInt32();
    }
    if (version == 5) {
        mHasMinimumSize = stream.ReadBool();
        if (mHasMinimumSize) {
            mMinimumSize.width = stream.ReadInt32();
            mMinimumSize.height = stream.ReadInt32();
            // The stored size becomes the design size only for forms that have a minimum size.
            mDesignSize = {mWidth, mHeight};
        }
    }
    const uint32_t count = stream.ReadUInt32();
    RemoveAllControls();
    for (uint32_t i = 0; i < count; ++i) {
        if (!ReadControl(stream, version <= 3)) return false;
    }
    return IsGood(stream);
}

bool Form::ReadControl(ZA::GP::BinaryStream& stream, bool isOld) {
    // WriteResource() puts a 1 here. The value isn't used, but it must be read to reach the id.
    if (!isOld) stream.ReadUInt32();
    const int32_t id = stream.ReadInt32();
    TRect rect;
    std::string typeName;
    std::string className;
    if (isOld) {
        for (int32_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = stream.ReadInt32();
        // The record that follows tells the type, and the control reads it again.
        const int64_t start = stream.GetStorage()->Tell();
        const uint32_t recordVersion = stream.ReadUInt32();
        typeName = stream.ReadShortString();
        // Early records may hold a path: "a/b:Button" becomes "Button". Without a separator, npos
        // + 1 wraps to 0 and nothing is erased.
        if (recordVersion < 4) typeName.erase(0, typeName.find_last_of("\\/:") + 1);
        stream.GetStorage()->Seek(start);
    } else {
        typeName = ReadText(stream);
        className = ReadText(stream);
    }
    if (!IsGood(stream)) return false;
    // The class name has precedence. The type name serves when there is no class name or no
    // control can be made from it.
    Control* control = className.empty() ? nullptr : CreateControl(className.c_str());
    if (!control) control = CreateControl(typeName.c_str());
    if (!control) return false;
    control->SetClassName(className);
    if (!control->ReadResource(stream)) {
        // Until AddControl() the control belongs to this method, so a failed read has to delete
        // it.
        delete control;
        return false;
    }
    control->SetId(id);
    if (isOld) control->SetRect(rect);
    AddControl(control);
    return IsGood(stream);
}

// The layout has to match what ReadResource() expects of the version: 4 goes without the minimum
// size, 5 with it.
bool Form::WriteResource(ZA::GP::BinaryStream& stream) {
    const bool isOld = gTargetFormat == kFormat30 || gTargetFormat == kFormat304;
    stream.WriteInt32(isOld ? 4 : 5);
    mBackground.WriteResource(stream);
    stream.WriteInt32(mWidth);
    stream.WriteInt32(mHeight);
    if (!isOld) {
        stream.WriteBool(mHasMinimumSize);
        if (mHasMinimumSize) {
            stream.WriteInt32(mMinimumSize.width);
            stream.WriteInt32(mMinimumSize.height);
        }
    }
    int32_t count = 0;
    // Controls with a negative id aren't stored. The count must skip the same ones as the loop
    // below, because the reader trusts it: ids 3, -1 and 7 give 2.
    for (const Control* control : mControls) count += control->GetId() >= 0;
    stream.WriteInt32(count);
    for (Control* control : mControls) {
        if (control->GetId() < 0) continue;
        stream.WriteInt32(1);
        stream.WriteInt32(control->GetId());
        WriteText(stream, control->GetTypeName());
        WriteText(stream, control->GetClassName());
        if (!control->WriteResource(stream)) return false;
    }
    return IsGood(stream);
}

}  // namespace ZA::PVX
