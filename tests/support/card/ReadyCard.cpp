/*
 * Forms card paths from the folder that SAMPLE_CARD names at build time.
 */
#include "tests/support/card/ReadyCard.h"

std::string GetSampleCardPath(const std::string& file) {
    return file.empty() ? SAMPLE_CARD : SAMPLE_CARD "/" + file;
}
