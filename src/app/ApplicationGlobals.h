#pragma once

namespace ZA::PVX {
class ResourceManager;
}

// What all documents and windows share: pictures, fonts and folders. Once, before the first document.
void InitApplicationGlobals(ZA::PVX::ResourceManager& resources);
void ReleaseApplicationGlobals(ZA::PVX::ResourceManager& resources);
