/*
 * Has the platform try out a folder and then shows at most one message: that changes fail there,
 * or that the folder suits one computer only.
 */
#include "catalog/database/chosenfolder.h"

#include "catalog/database/database.texts.h"
#include "core/base/patientlook.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "platform/files/foldertrial.h"

#include <memory>

void checkChosenFolder(QObject *context, const QString &folder)
{
    // Shared by both callbacks, because the answer comes after this function has returned.
    const auto found = std::make_shared<platform::FolderAbilities>();
    const auto look = [found, path = fileSystemPath(folder)] {
        *found = platform::tryFolder(path);
        return found->creating == 0 && found->changing == 0;
    };
    lookPatiently(context, look, [found](bool keepsChanges) {
        if (!keepsChanges) {
            // If both attempts failed, the error from creating is the one shown.
            const int error = found->creating ? found->creating : found->changing;
            displayMessageAndInformation(Text::FolderKeepsNoChanges(), resultText(fileResult(error)));
        } else if (!found->exclusive) {
            displayMessageAndInformation(Text::FolderForOneComputer(), Text::FolderForOneComputerReason());
        }
    });
}
