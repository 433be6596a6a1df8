// What the sanitizers must know of the libraries that were built without them. They ask for it by these
// names.

#if defined(__SANITIZE_ADDRESS__)

extern "C" const char* __asan_default_options()
{
    return "strict_string_checks=1:detect_stack_use_after_return=1:allocator_may_return_null=1";
}

extern "C" const char* __ubsan_default_options()
{
    return "print_stacktrace=1";
}

// Kept by these libraries until the process ends.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n"
           "leak:libQt6DBus\n"
           "leak:libdbus-1\n"
           "leak:__argz_add_sep\n"; // the C library's copy of LOCPATH
}

#elif defined(__SANITIZE_THREAD__)

extern "C" const char* __tsan_default_options()
{
    return "halt_on_error=1:second_deadlock_stack=1";
}

// Their locks are invisible here, so what they guard looks unguarded.
extern "C" const char* __tsan_default_suppressions()
{
    return "called_from_lib:libdbus-1.so.3\n"
           "called_from_lib:libQt6Core.so.6\n"
           "called_from_lib:libQt6DBus.so.6\n"
           "called_from_lib:libQt6Gui.so.6\n"
           "called_from_lib:libQt6Network.so.6\n"
           "called_from_lib:libcpp-httplib.so\n"
           "called_from_lib:libcrypto.so.3\n"
           "called_from_lib:libglib-2.0.so.0\n"
           "called_from_lib:libharfbuzz.so.0\n"
           "called_from_lib:libproxy.so.1\n"
           "race:tzset_internal\n"
           "race:QEvent::type\n"; // an event filter looks at what another thread has posted through Qt's
                                  // queue
}

#endif
