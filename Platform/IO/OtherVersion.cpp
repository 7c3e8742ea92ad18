/*
 * Recognises a wrong version by the type of the last error, and puts the version number between a
 * path's title and its extension.
 */
#include "Platform/IO/OtherVersion.h"

#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"

bool z48IsOfOtherVersion() {
    const z48PException* const error = z48PSystem::GetLastError();
    return error && error->type == z48PException::excWrongVersion;
}

z48PWString z48GetPathOfVersion(z48PWTextRef path, uint32_t version) {
    z48PWString title(path), extension(path), own;
    z48PFileUtils::RemoveExt(title);
    z48PFileUtils::GetFileExt(extension);
    own.Format(u"%s_%u.%s", title, version, extension);
    return own;
}
