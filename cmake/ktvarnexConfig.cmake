if(POLICY CMP0167)
    cmake_policy(SET CMP0167 NEW) # Boost's own configuration file finds it
endif()
include(CMakeFindDependencyMacro)
find_dependency(Boost 1.81)
include(${CMAKE_CURRENT_LIST_DIR}/ktvarnexTargets.cmake)
