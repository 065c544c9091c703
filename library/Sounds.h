#pragma once

#include <span>
#include <vector>

#include "Recipe.h"

// The samples of the library. They are computed, and stored in the documents that play them.

struct Sound {
    const char* name;
    std::vector<float> (*compute)();
};

std::span<const Sound> GetTextures();  // around middle C; each changes from its start to its end
std::span<const Sound> GetBeats();     // two bars each

// Gives each sound an octave of the sampler's map. Whichever is chosen, it sounds as it was made at the pitch 60.
void LoadSounds(Signal sampler, const char* mapName, std::span<const Sound> sounds);

// A list of their names. It sends the key that chooses the sound from that map.
Signal AddSoundList(Part& part, const char* name, Place place, std::span<const Sound> sounds, const char* hint);
