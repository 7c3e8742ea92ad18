// What a lock guards, in words that clang checks: Z48_GUARDED_BY(m_lock) behind a member, Z48_REQUIRES(m_lock)
// behind an operation that expects its caller to hold it.
#pragma once

#if defined(__clang__)
#define Z48_ANNOTATION(x) __attribute__((x))
#else
#define Z48_ANNOTATION(x)
#endif

#define Z48_CAPABILITY(name) Z48_ANNOTATION(capability(name))
#define Z48_SCOPED_CAPABILITY Z48_ANNOTATION(scoped_lockable)
#define Z48_GUARDED_BY(lock) Z48_ANNOTATION(guarded_by(lock))
#define Z48_PT_GUARDED_BY(lock) Z48_ANNOTATION(pt_guarded_by(lock))
#define Z48_REQUIRES(...) Z48_ANNOTATION(requires_capability(__VA_ARGS__))
#define Z48_EXCLUDES(...) Z48_ANNOTATION(locks_excluded(__VA_ARGS__))
#define Z48_ACQUIRE(...) Z48_ANNOTATION(acquire_capability(__VA_ARGS__))
#define Z48_TRY_ACQUIRE(...) Z48_ANNOTATION(try_acquire_capability(__VA_ARGS__))
#define Z48_RELEASE(...) Z48_ANNOTATION(release_capability(__VA_ARGS__))
#define Z48_RETURN_CAPABILITY(lock) Z48_ANNOTATION(lock_returned(lock))
#define Z48_NO_THREAD_SAFETY_ANALYSIS Z48_ANNOTATION(no_thread_safety_analysis)
