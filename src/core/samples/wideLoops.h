#pragma once

// For functions whose loops do the same to every number of an array: each is compiled twice, and machines
// with wide registers run the version that takes four numbers at a time. Both give the same digits. The
// choice is made while the program loads, before a sanitizer can watch it. Clang cannot do it for templates.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)                             \
    && !defined(__SANITIZE_THREAD__)
#define PK_WIDE_LOOPS __attribute__((target_clones("avx2", "default")))
#define PK_TARGET(name) __attribute__((target(name))) // for versions written by hand
#else
#define PK_WIDE_LOOPS
#endif
