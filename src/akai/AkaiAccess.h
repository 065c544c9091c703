#pragma once

#include "akai/AkaiRecords.h"

// The reader of sampler disks: one for the process, used by the GUI thread. It reads what is asked for when it is asked
// for, keeps partitions and directories of the selected drive, writes nothing and tells the user nothing. Without it,
// and where a drive is needed and none is selected, the answer is kAkaiNoDrive.
class AkaiAccess;
AkaiAccess* CreateAkaiAccess();  // when there is none
void DestroyAkaiAccess();

AkaiResult ALGetDriveCount(int32_t& count);  // looks for them anew
AkaiResult ALGetDriveInfo(int32_t index, AkaiDriveInfo& info);
AkaiResult ALSelectDrive(int32_t index);
bool ALIsAkaiMedia();
void ALReleasePartitions();  // and lets go of the drive

AkaiResult ALGetPartitionCount(int32_t& count);
AkaiResult ALGetVolumeCount(int32_t partition, int32_t& count);
AkaiResult ALGetVolumeInfo(int32_t partition, int32_t volume, AkaiVolumeInfo& info);

// Samples and programs are each counted on their own, in the order of the directory.
AkaiResult ALGetSampleName(const AkaiLocation& location, int32_t index, std::string& name);
AkaiResult ALGetSample(const AkaiLocation& location, const std::string& name, AkaiSampleHeader& header);
AkaiResult ALLoadSample(const AkaiSampleHeader& header, std::vector<int16_t>& words);  // from start to end
// Of "NAME-L" or "NAME-R": "NAME" and the other half. Both stay empty without one, and when "NAME" is a sample too.
AkaiResult ALGetStereoPartner(const AkaiLocation& location, const std::string& name, std::string& base,
                              std::string& partner);

AkaiResult ALGetProgramName(const AkaiLocation& location, int32_t index, std::string& name);
AkaiResult ALGetProgramWKeyGroups(const AkaiLocation& location, const std::string& name, AkaiProgramHeader& header,
                                  std::vector<AkaiKeyGroupRecord>& keyGroups);
