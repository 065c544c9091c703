# Most of a compiler's time goes into reading the same headers again, and into making the same templates of them. So the
# files of a few neighbouring folders are compiled as one batch, and the usual standard headers once for all.
set(STANDARD_HEADERS <algorithm> <array> <atomic> <cmath> <cstdint> <cstdio> <cstdlib> <cstring> <functional> <list>
    <map> <memory> <mutex> <optional> <span> <stdexcept> <string> <string_view> <unordered_map> <utility> <vector>)
set(TEST_HEADERS ${STANDARD_HEADERS} <filesystem> <fstream> <random> <thread> <gmock/gmock.h> <gtest/gtest.h>)

# How hard the compiler works on a batch depends on what it does. These take the place of the usual OPTIMISE.
if(SANITIZE AND OPTIMISE STREQUAL "-O1")
    set(LEVEL_DOCUMENT -Og)
    set(LEVEL_WINDOWS -Og)
    set(LEVEL_CLICKS -Og)
elseif(OPTIMISE STREQUAL "-O2")
    set(LEVEL_WINDOWS -O1)
    set(LEVEL_CLICKS -Og)
endif()

# batch(KIND FOLDER...): these folders are one batch, with all below them that no other batch names. The kinds:
#   HOT       makes samples, machine code or pixels
#   DOCUMENT  has to be quick for a user, but not under a sanitizer
#   WINDOWS   only runs windows, or reads files
#   CLICKS    only waits for a click
#   TESTS     is optimised as its target says
# A batch should compile in a quarter of a minute or so: whoever changes one of its files waits for all of it.
macro(batch kind first)
    foreach(folder ${first} ${ARGN})
        string(REPLACE "/" "_" BATCH_OF_${folder} ${first})
        set(LEVEL_OF_${folder} ${LEVEL_${kind}})
    endforeach()
endmacro()

batch(DOCUMENT src/platform)
batch(HOT      src/gp src/tools)
batch(HOT      src/uia)
batch(DOCUMENT src/uia/display)
batch(WINDOWS  src/uia/display/dialogs src/uia/display/memory)
batch(DOCUMENT src/uia/display/sdl)

batch(DOCUMENT src/model)
batch(DOCUMENT src/model/graph)
batch(DOCUMENT src/model/instruments)
batch(WINDOWS  src/model/catalogue src/model/files src/akai)
batch(HOT      src/engine)
batch(HOT      src/engine/decks src/engine/routines)
batch(HOT      src/dsp)
batch(HOT      src/media)
batch(WINDOWS  src/core)
batch(HOT      src/core/compiler)
batch(DOCUMENT src/osc)

batch(DOCUMENT src/ab)
batch(WINDOWS  src/pvx)
batch(DOCUMENT src/pvx/fonts)

batch(WINDOWS  src/views)
batch(WINDOWS  src/views/editors src/views/lists src/sde)
batch(DOCUMENT src/views/base src/views/indicators src/views/pads src/views/pictures src/views/samplers src/views/tables)
batch(CLICKS   src/views/properties src/views/coretable)
batch(CLICKS   src/views/properties/appearance src/views/properties/function src/views/properties/subpages)
batch(WINDOWS  src/app)
batch(CLICKS   src/app/about src/app/akai src/app/audiosetup src/app/decks src/app/mapeditor src/app/osc src/app/panelsets
               src/app/preferences src/app/properties src/app/snapshots src/app/splitter src/app/toolbars)
batch(CLICKS   resources)

batch(TESTS    tests/platform tests/tools tests/gp tests/resources)
batch(TESTS    tests/uia)
batch(TESTS    tests/model)
batch(TESTS    tests/model/files tests/model/catalogue tests/akai)
batch(TESTS    tests/engine tests/media)
batch(TESTS    tests/dsp)
batch(TESTS    tests/core tests/osc)
batch(TESTS    tests/ab tests/pvx)
batch(TESTS    tests/views tests/sde)
batch(TESTS    tests/app)
batch(TESTS    tests/app/properties tests/app/mapeditor tests/app/decks tests/app/panelsets)
batch(TESTS    tests/app/guide tests/app/library tests/app/tour)

# compile_in_batches(TARGET [HEADERS TO PRECOMPILE... | REUSE_FROM TARGET])
function(compile_in_batches target)
    if(NOT BATCHES)
        return()
    endif()
    get_target_property(sources ${target} SOURCES)
    foreach(source ${sources})
        cmake_path(ABSOLUTE_PATH source)
        cmake_path(GET source PARENT_PATH folder)
        cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${CMAKE_SOURCE_DIR})
        # In a large batch the compiler would stop inlining, and the sounds live on it.
        if(folder MATCHES "^src/dsp/(kernels|events)")
            continue()
        endif()
        # What no batch names is one of its own.
        string(REPLACE "/" "_" group ${folder})
        while(folder AND NOT DEFINED BATCH_OF_${folder})
            cmake_path(GET folder PARENT_PATH folder)
        endwhile()
        if(folder)
            set(group ${BATCH_OF_${folder}})
        endif()
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
        # A source with options of its own would leave its batch, so they go to the file that CMake writes.
        set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/Unity/unity_${group}_cxx.cxx
                                    PROPERTIES COMPILE_OPTIONS "${LEVEL_OF_${folder}}")
    endforeach()
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    if(ARGV1 STREQUAL "REUSE_FROM")
        target_precompile_headers(${target} ${ARGN})
    elseif(ARGN)
        target_precompile_headers(${target} PRIVATE ${ARGN})
    endif()
    # Only in a batch does g++ take a source file for a header, and lose track of what a std::optional holds. And ccache
    # needs to see what a precompiled header holds.
    target_compile_options(${target} PRIVATE
                           "$<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage;-Wno-maybe-uninitialized;-fpch-preprocess>"
                           "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp>")
endfunction()
