import { mediaFileMembers, mediaPromptMembers } from "../../../bridge/channels/media.ts";
import { promptCorvantaRevisionRecoverableError } from "../../../shared/media/revision/response.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function answerMediaRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(mediaFileMembers, {
    savePromptCorvantaImage: host.savePromptCorvantaImage,
    savePromptCorvantaVideo: host.savePromptCorvantaVideo,
    prepareLocalVideoPreview: host.prepareLocalVideoPreview,
    prepareCompatibleLocalVideoPreview: host.prepareCompatibleLocalVideoPreview,
  });
  door.answer(mediaPromptMembers, {
    preparePromptCorvantaVideoHandoff: host.preparePromptCorvantaVideoHandoff,
    // Not the host's operation of the same name: the page can only name a stored draft, never bring a context.
    proposePromptCorvantaRevision: (request) =>
      host.proposePersistedPromptCorvantaRevision(request).catch(() => promptCorvantaRevisionRecoverableError(request)),
  });
}
