/*
 * Passes XMP to and from a helper process: putXmpIntoCopy() saves the packet as a sidecar beside
 * the copy and asks the helper to write it, and takeXmpBeside() reads it from there. An empty
 * reply counts as failure.
 */
#include "metadata/writing/toolkitwriting.h"

#include "core/files/fileengine.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperpicture.h"
#include "metadata/xmp/xmpfile.h"
#include "metadata/xmp/xmpsidecar.h"

Result putXmpIntoCopy(const QString &copy, QByteArrayView packet)
{
    const QString beside = sidecarFilePathAppend(copy);
    if (const Result error = feSaveFileItself(beside, packet, false))
        return error;
    QByteArray reply;
    withIdleHelper({}, [&](crashGuardBlock &helper) {
        reply = crashGuardGetInfo(helper, HelperCommand::WriteXmp, copy, 0);
    });
    // The sidecar goes whether or not the helper has answered. A failed removal is logged, but
    // doesn't change the result.
    feDeleteFileAtPath(beside).logFailure("removing the XMP for a copy");
    return reply.isEmpty() ? Result::ToolFailed : Result::Ok;
}

Result readXmpOfToolkit(const QString &path, XmpMeta &meta)
{
    QByteArray packet;
    withIdleHelper({}, [&](crashGuardBlock &helper) {
        packet = crashGuardGetInfo(helper, HelperCommand::ReadXmp, path, 0);
    });
    return packet.isEmpty() || meta.parse(packet) != 0 ? Result::ToolFailed : Result::Ok;
}

bool takeXmpBeside(const QString &copy)
{
    XmpMeta meta;
    if (meta.parse(readSidecar(sidecarFilePathAppend(copy))) != 0)
        return false;
    XmpFile file(copy, XmpFile::Writing);
    return file.canWrite(meta) && file.write(meta) == 0;
}
