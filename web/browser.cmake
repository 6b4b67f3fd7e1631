# The game as a page: build-web/game.js, to be served beside web/index.html. web/libraries has unpacked the sources.
enable_language(C)
set(FROM ${CMAKE_BINARY_DIR}/libraries)
add_compile_options(-fwasm-exceptions -isystem ${FROM}/include $<$<COMPILE_LANGUAGE:CXX>:-D_LIBCPP_ENABLE_EXPERIMENTAL>)
if(EXISTS ${FROM}/c++)    # the compiler's own are too old
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-nostdinc++> "$<$<COMPILE_LANGUAGE:CXX>:-isystem${FROM}/c++>")
endif()

set(BULLET ${FROM}/bullet/src)
add_library(bullet STATIC ${BULLET}/btLinearMathAll.cpp ${BULLET}/btBulletCollisionAll.cpp ${BULLET}/btBulletDynamicsAll.cpp)
target_include_directories(bullet SYSTEM PUBLIC ${BULLET})
target_compile_options(bullet PRIVATE -w)

set(THEORA ${FROM}/libtheora)
file(CONFIGURE OUTPUT ${FROM}/include/ogg/config_types.h CONTENT "#include <stdint.h>
typedef int16_t ogg_int16_t; typedef uint16_t ogg_uint16_t; typedef int32_t ogg_int32_t; typedef uint32_t ogg_uint32_t;
typedef int64_t ogg_int64_t; typedef uint64_t ogg_uint64_t;
")
file(GLOB theora_sources ${FROM}/libogg/src/*.c)
foreach(part apiwrapper bitpack decapiwrapper decinfo decode dequant fragment huffdec idct info internal quant state)
  list(APPEND theora_sources ${THEORA}/lib/${part}.c)
endforeach()
add_library(theora STATIC ${theora_sources})
target_include_directories(theora SYSTEM PUBLIC ${FROM}/libogg/include ${THEORA}/include)
target_compile_options(theora PRIVATE -w)

sources_of(sources src/*.cpp)
add_executable(game ${sources})
target_link_libraries(game PRIVATE bullet theora openal)
target_link_options(game PRIVATE -fwasm-exceptions -O2 -sMIN_WEBGL_VERSION=2 -sMAX_WEBGL_VERSION=2 -sFULL_ES3=0
  -sALLOW_MEMORY_GROWTH=1 -sINITIAL_MEMORY=268435456 -sTOTAL_STACK=4194304 -sFORCE_FILESYSTEM=1 -sEXIT_RUNTIME=0
  -sEXPORTED_RUNTIME_METHODS=FS -lidbfs.js)
