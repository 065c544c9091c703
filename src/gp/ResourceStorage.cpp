#include "gp/ResourceStorage.h"

#include "platform/Resources.h"

namespace ZA::GP {

bool ResourceStorage::Open(int32_t id, const char* type) {
    Close();
    const auto bytes = platform::FindResource(type, id);
    // The mode keeps everybody from writing to the program's own data.
    return bytes.data() && Attach(kRead, const_cast<uint8_t*>(bytes.data()), static_cast<int64_t>(bytes.size()));
}

}  // namespace ZA::GP
