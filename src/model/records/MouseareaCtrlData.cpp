/*
 * Stores the two mouse switches as one byte each after the view records; files before format 8
 * lack the second, which then stays off.
 */
#include "model/records/MouseareaCtrlData.h"

#include "tools/TInOut.h"

void MouseareaCtrlData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    int8_t incremental = 0, through = 0;
    stream.ReadInt8(incremental);
    if (mFormatVersion > 7) stream.ReadInt8(through);
    mIncremental = incremental;
    mRightMouseThrough = through;
}

void MouseareaCtrlData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt8(mIncremental).WriteInt8(mRightMouseThrough);
}
