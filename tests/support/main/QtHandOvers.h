#pragma once

// To be called once, at the start. It does nothing unless the build has the thread sanitizer.
#ifdef __SANITIZE_THREAD__
void explainQtToThreadSanitizer();
#else
inline void explainQtToThreadSanitizer() {}
#endif
