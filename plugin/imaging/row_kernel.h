#pragma once

/// Marks a function that works on a whole row: it is compiled for newer processors as well, and the program
/// picks the version when it starts. All versions give the same result.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)
#define BL_ROW_KERNEL __attribute__((target_clones("default", "arch=x86-64-v3")))
#else
#define BL_ROW_KERNEL
#endif
