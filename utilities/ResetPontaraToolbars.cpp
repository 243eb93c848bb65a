// For when the main program's ribbon has become unusable: it starts the next time with its built-in
// layout.
#include "Errors.h"
#include "Folders.h"
#include <iostream>

int main() {
    try {
        // what can't be deleted is passed over
        for (const char* section : {"Ribbon", "Toolbar"})
            if (Settings().Exists()) Settings().DeleteTree(section);
    } catch (const TPonError& error) {
        std::cout << error.ClassName() << ": " << error.Message << '\n';
    } catch (const std::exception& error) { std::cout << "Exception: " << error.what() << '\n'; }
    return 0;
}
