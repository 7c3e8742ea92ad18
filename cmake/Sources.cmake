# How sources are found and compiled.
#
# Every source below the folders of a target belongs to it: a new file needs no entry anywhere. Most of the time of a
# compilation goes into the headers, so neighbours in a folder are compiled together, in batches. Names that a source
# keeps to itself must therefore differ from those of the other sources of its folder.
set(VELMOR_BATCH_SIZE 8 CACHE STRING "Sources that are compiled together at most; 1 shows a missing include")

# The sources below some folders, as paths from the root.
function(velmor_find_sources variable)
    list(TRANSFORM ARGN REPLACE "(.+)" "${CMAKE_SOURCE_DIR}/\\1/*.cpp")
    file(GLOB_RECURSE found RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS ${ARGN})
    set(${variable} ${found} PARENT_SCOPE)
endfunction()

function(velmor_folders_of variable)
    list(TRANSFORM ARGN REPLACE "/[^/]+$" "")
    list(REMOVE_DUPLICATES ARGN)
    set(${variable} ${ARGN} PARENT_SCOPE)
endfunction()

# A batch includes its sources by their paths from the root, which keeps the checkout's place out of log lines and out
# of the compiler cache. It is named after the first of them.
function(velmor_write_batch variable)
    set(batch ${CMAKE_BINARY_DIR}/batches/${ARGV1}.batch.cpp)
    list(TRANSFORM ARGN REPLACE "(.+)" "#include \"\\1\"\n")
    string(JOIN "" text ${ARGN})
    file(CONFIGURE OUTPUT ${batch} CONTENT "${text}")
    set(${variable} ${${variable}} ${batch} PARENT_SCOPE)
endfunction()

# What a target compiles for its sources. A batch begins where the hash of a name says so, once the one before is half
# full: a new source then changes the batches near it, and the others of its folder stay in the cache.
function(velmor_batch variable)
    set(batches "")
    math(EXPR half "${VELMOR_BATCH_SIZE} / 2")
    velmor_folders_of(folders ${ARGN})
    foreach(folder ${folders})
        set(sources ${ARGN})
        list(FILTER sources INCLUDE REGEX "^${folder}/[^/]+$")
        set(members "")
        foreach(source ${sources})
            list(LENGTH members count)
            string(MD5 hash ${source})
            if(count EQUAL VELMOR_BATCH_SIZE OR (count GREATER half AND hash MATCHES "^[0-5]"))
                velmor_write_batch(batches ${members})
                set(members "")
            endif()
            list(APPEND members ${source})
        endforeach()
        velmor_write_batch(batches ${members})
    endforeach()
    set(${variable} ${batches} PARENT_SCOPE)
endfunction()

function(velmor_library name kind)
    velmor_find_sources(sources ${ARGN})
    velmor_batch(batches ${sources})
    add_library(${name} ${kind} ${batches})
endfunction()
