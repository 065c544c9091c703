/*
 * Keeps the current host, with EmptyViewHost in place of null.
 */
#include "views/ViewHost.h"

#include "views/EmptyViewHost.h"

static EmptyViewHost gNoHost;
static ViewHost* gHost = &gNoHost;

ViewHost& GetViewHost() { return *gHost; }
void SetViewHost(ViewHost* host) { gHost = host ? host : &gNoHost; }
