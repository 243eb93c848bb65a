# How a folder of this repository becomes a library, a program, a set of tests or a benchmark.
#
# A folder is a library that shows its own headers and those of the libraries that it links, and nothing else:
# an include of a higher folder does not compile.

# Programs, shared libraries and their data come out in one folder, where they find one another.
set(SUITE_PROGRAM_FOLDER ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${SUITE_PROGRAM_FOLDER})
add_custom_target(programs) # all that a user gets

# suite_deliverable(TARGET): a program or shared library that a user gets
function(suite_deliverable name)
    # A search path for the build alone would be filled up with ":", which stands for the current folder: whatever
    # library lies there would be loaded.
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${SUITE_PROGRAM_FOLDER}
        INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON)
    add_dependencies(programs ${name})
    install(TARGETS ${name} DESTINATION .)
endfunction()

# suite_exports(TARGET symbol...): the shared library shows these and nothing else; what it links inside is a copy of its own
function(suite_exports name)
    set(exports ${CMAKE_CURRENT_BINARY_DIR}/${name}.exports)
    file(CONFIGURE OUTPUT ${exports} CONTENT "{ global: ${ARGN}; local: *; };\n")
    target_link_options(${name} PRIVATE -Wl,--version-script=${exports})
    set_target_properties(${name} PROPERTIES LINK_DEPENDS ${exports})
endfunction()

# suite_library(NAME [SHARED] [QT] [TOPICS folder...] [PRIVATE_LINKS lib...] [LINKS lib...])
#   NAME    every .h and .cpp of the folder belongs to it
#   TOPICS  folders that divide its files by subject; their headers are included by name alone, like the folder's own
#   LINKS   libraries of the suite or from outside; their headers are seen here and by everybody above
#   QT      has classes with signals and slots, or uses Qt Widgets
function(suite_library name)
    cmake_parse_arguments(A "SHARED;QT" "" "TOPICS;LINKS;PRIVATE_LINKS" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    foreach(topic ${A_TOPICS})
        file(GLOB files CONFIGURE_DEPENDS ${topic}/*.cpp ${topic}/*.h)
        list(APPEND sources ${files})
    endforeach()
    if(NOT sources MATCHES "\\.cpp")
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${CMAKE_CURRENT_SOURCE_DIR})
        target_link_libraries(${name} INTERFACE ${A_LINKS})
        return()
    endif()
    if(A_SHARED)
        add_library(${name} SHARED ${sources})
        suite_deliverable(${name})
    else()
        add_library(${name} STATIC ${sources})
    endif()
    target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR} ${A_TOPICS})
    target_link_libraries(${name} PUBLIC ${A_LINKS} PRIVATE suite_warnings ${A_PRIVATE_LINKS})
    if(A_QT)
        # moc runs when a file that it knows has changed. A new one it doesn't know, so there is a list that changes with it.
        set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}_files.h)
        file(CONFIGURE OUTPUT ${list} CONTENT "// ${sources}\n")
        target_sources(${name} PRIVATE ${list})
        set_target_properties(${name} PROPERTIES AUTOMOC ON AUTORCC ON)
        target_link_libraries(${name} PUBLIC Qt6::Widgets)
        use_precompiled_header(${name} windows)
    else()
        use_precompiled_header(${name} standard)
    endif()
endfunction()

# suite_program(NAME source lib...): a program that a user gets; all its work is done by its libraries
function(suite_program name source)
    add_executable(${name} ${source})
    target_link_libraries(${name} PRIVATE ${ARGN} suite_warnings)
    suite_deliverable(${name})
endfunction()

# suite_ships(TARGET FOLDER file...): files that a user finds in FOLDER beside the programs, and may change there
function(suite_ships name folder)
    string(MAKE_C_IDENTIFIER "ship_${name}_${folder}" shipping)
    set(script ${CMAKE_SOURCE_DIR}/cmake/ShipFiles.cmake)
    add_custom_command(OUTPUT ${shipping}.stamp DEPENDS ${ARGN} ${script} VERBATIM
        COMMAND ${CMAKE_COMMAND} -DPROGRAMS=${SUITE_PROGRAM_FOLDER} -DFOLDER=${folder} "-DFILES=${ARGN}" -P ${script}
        COMMAND ${CMAKE_COMMAND} -E touch ${shipping}.stamp)
    add_custom_target(${shipping} DEPENDS ${shipping}.stamp)
    add_dependencies(${name} ${shipping})
    install(CODE "
        set(PROGRAMS \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}\")
        set(FOLDER \"${folder}\")
        set(FILES \"${ARGN}\")
        include(\"${script}\")")
endfunction()

# suite_data(TARGET FOLDER pattern...): the same for files of resources/
function(suite_data name folder)
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/resources/ OUTPUT_VARIABLE patterns)
    file(GLOB files CONFIGURE_DEPENDS ${patterns})
    suite_ships(${name} ${folder} ${files})
endfunction()

# suite_resources(TARGET NAME pattern...): files of resources/ that travel inside the programs, as ":/NAME/FILE"; whoever reads
# them calls Q_INIT_RESOURCE(NAME) first
function(suite_resources target name)
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/resources/ OUTPUT_VARIABLE patterns)
    file(GLOB files CONFIGURE_DEPENDS ${patterns})
    set(list "<RCC><qresource prefix=\"/${name}\">\n")
    foreach(file ${files})
        cmake_path(GET file FILENAME alias)
        string(APPEND list "<file alias=\"${alias}\">${file}</file>\n")
    endforeach()
    set(qrc ${CMAKE_CURRENT_BINARY_DIR}/${name}.qrc)
    file(CONFIGURE OUTPUT ${qrc} CONTENT "${list}</qresource></RCC>\n" @ONLY)
    target_sources(${target} PRIVATE ${qrc})
endfunction()

# suite_tests(NAME lib...): the folder's .cpp files as one test program of GoogleTest; they run under the sanitisers, the
# optimised build makes them only when asked for one by name
function(suite_tests name)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ARGN} suite_warnings GTest::gtest GTest::gmock suite_test_main)
    use_precompiled_header(${name} tests)
    if(NOT SUITE_SANITIZE)
        set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ON)
        return()
    endif()
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 TEST_PREFIX "${name}/"
        PROPERTIES ENVIRONMENT "QT_QPA_PLATFORM=offscreen")
endfunction()

# suite_benchmark(NAME lib...): NAME.cpp of the folder as a program of Google Benchmark; built only when optimised
function(suite_benchmark name)
    if(SUITE_SANITIZE)
        return()
    endif()
    add_executable(${name} ${name}.cpp)
    target_link_libraries(${name} PRIVATE ${ARGN} suite_warnings benchmark::benchmark_main)
endfunction()

# install_pages(): the pages on files and interfaces; below docs/code the headers beside each file of code that they name
function(install_pages)
    file(GLOB pages CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/docs/*.md)
    list(FILTER pages EXCLUDE REGEX "/(architecture|style|words)\\.md$") # for those who change the code
    install(FILES ${pages} DESTINATION docs)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${pages})
    foreach(page ${pages})
        file(READ ${page} text)
        string(REGEX MATCHALL "[a-z0-9_]+/[A-Za-z0-9_/]+\\.(h|cpp)" named "${text}")
        foreach(file ${named})
            get_filename_component(folder ${file} DIRECTORY)
            if(EXISTS ${CMAKE_SOURCE_DIR}/${file})
                install(FILES ${CMAKE_SOURCE_DIR}/${file} DESTINATION docs/code/${folder})
                install(DIRECTORY ${CMAKE_SOURCE_DIR}/${folder}/ DESTINATION docs/code/${folder} FILES_MATCHING PATTERN *.h)
            endif()
        endforeach()
    endforeach()
endfunction()
