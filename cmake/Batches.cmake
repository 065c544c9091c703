# Most of a compiler's time goes into reading the same headers again. So the files of a folder are compiled as one, and
# the usual standard headers once for each target.
set(STANDARD_HEADERS <algorithm> <array> <atomic> <cmath> <cstdint> <cstdio> <cstdlib> <cstring> <functional> <list>
    <map> <memory> <mutex> <optional> <span> <stdexcept> <string> <string_view> <unordered_map> <utility> <vector>)

# What neither computes samples nor sets pixels gains nothing from -O2, and compiles sooner without: first what only
# runs windows and documents, then what only waits for a click.
set(FOLDERS_AT_-O1 src/akai src/model/catalogue.* src/model/files src/core/bridge src/core/model src/core/types
    src/uia/display/dialogs src/uia/display/memory src/pvx/base src/pvx/controls src/pvx/forms src/pvx/items src/pvx/lists
    src/pvx/menus src/pvx/resources src/views src/views/controls src/views/editors src/views/lists src/views/panel
    src/views/structure src/sde src/app src/app/browser src/app/controller)
set(FOLDERS_AT_-Og src/views/properties.* src/views/coretable src/app/.* resources/compiler)

# Under a sanitizer only what makes samples, code and pixels has to be quick.
set(QUICK_FOLDERS src/dsp.* src/engine.* src/media.* src/core/compiler src/uia src/gp)

function(ease_optimisation batch folder)
    list(JOIN QUICK_FOLDERS "|" quick)
    if(SANITIZE AND OPTIMISE STREQUAL "-O1" AND folder MATCHES "^(src|resources)/" AND NOT folder MATCHES "^(${quick})$")
        set_source_files_properties(${batch} PROPERTIES COMPILE_OPTIONS -Og)
    endif()
    foreach(level -O1 -Og)
        list(JOIN FOLDERS_AT_${level} "|" folders)
        if(OPTIMISE STREQUAL "-O2" AND folder MATCHES "^(${folders})$")
            set_source_files_properties(${batch} PROPERTIES COMPILE_OPTIONS ${level})
            return()
        endif()
    endforeach()
endfunction()

# compile_in_batches(TARGET [HEADERS TO PRECOMPILE...])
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
        if(NOT folder MATCHES "^src/dsp/(kernels|events)")
            string(REPLACE "/" "_" group ${folder})
            set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
            # A source with options of its own would leave its batch, so they go to the file that CMake writes.
            ease_optimisation(${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/Unity/unity_${group}_cxx.cxx ${folder})
        endif()
    endforeach()
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    if(ARGN)
        target_precompile_headers(${target} PRIVATE ${ARGN})
    endif()
    # Only in a batch does g++ take a source file for a header, and lose track of what a std::optional holds. And ccache
    # needs to see what a precompiled header holds.
    target_compile_options(${target} PRIVATE
                           "$<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage;-Wno-maybe-uninitialized;-fpch-preprocess>"
                           "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp>")
endfunction()
