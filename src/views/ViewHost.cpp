#include "views/ViewHost.h"

static ViewHost gNoHost;
static ViewHost* gHost = &gNoHost;

ViewHost& GetViewHost() { return *gHost; }
void SetViewHost(ViewHost* host) { gHost = host ? host : &gNoHost; }
