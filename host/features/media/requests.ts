/*
 * Connects the page's media requests to the host. Each call of `door.answer` pairs the members of
 * one bridge channel with the functions that answer them. Nearly all are host operations handed
 * over as they are; the revision of a prompt is wrapped, so that a rejection becomes a response.
 */
import {
  mediaCreditMembers,
  mediaFileMembers,
  mediaLibraryMembers,
  mediaPromptMembers,
  panelImageMembers,
} from "../../../bridge/channels/media.ts";
import { mediaReferenceMembers, vidoraAccountMembers } from "../../../bridge/channels/vidora-account.ts";
import { promptCorvantaRevisionRecoverableError } from "../../../shared/media/revision/response.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * The operations are handed over as bare functions and later called without `host` in front, so
 * they must not rely on `this` being the host.
 */
export function answerMediaRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(mediaFileMembers, {
    savePromptCorvantaImage: host.savePromptCorvantaImage,
    savePromptCorvantaVideo: host.savePromptCorvantaVideo,
    prepareLocalVideoPreview: host.prepareLocalVideoPreview,
    prepareCompatibleLocalVideoPreview: host.prepareCompatibleLocalVideoPreview,
  });
  door.answer(mediaLibraryMembers, { getPromptLibraryOrigin: host.getPromptLibraryOrigin });
  // A revision that rejects reaches the page as a recoverable error built from its own request, so
  // the page handles one kind of result. The other members here pass their rejections on.
  door.answer(mediaPromptMembers, {
    preparePromptCorvantaVideoHandoff: host.preparePromptCorvantaVideoHandoff,
    // Not the host's operation of the same name: the page can only name a stored draft, never bring a context.
    proposePromptCorvantaRevision: (request) =>
      host.proposePersistedPromptCorvantaRevision(request).catch(() => promptCorvantaRevisionRecoverableError(request)),
    persistPromptCorvantaRevisionDraft: host.persistPromptCorvantaMediaDraft,
    dismissPromptCorvantaRevisionDraft: host.dismissPromptCorvantaRevisionDraft,
    rememberPromptCorvantaDirection: host.rememberPromptCorvantaDirection,
  });
  door.answer(mediaCreditMembers, {
    getPromptCorvantaCreditStatus: host.getPromptCorvantaCreditStatus,
    redeemPromptCorvantaCode: host.redeemPromptCorvantaCode,
    getPromptCorvantaVideoCreditStatus: host.getPromptCorvantaVideoCreditStatus,
    redeemPromptCorvantaVideoCode: host.redeemPromptCorvantaVideoCode,
  });
  door.answer(panelImageMembers, {
    runFigmaImageGen: host.runFigmaImageGen,
    runSpriteAnimate: host.runSpriteAnimate,
    getPanelOrder: host.getPanelOrder,
  });
  // The channel's names are longer than the host's, so a rename on either side has to be matched
  // here.
  door.answer(mediaReferenceMembers, {
    materializePromptCorvantaLibraryReference: host.materializeLibraryReference,
    materializePromptCorvantaCharacterReference: host.materializeCharacterReference,
  });
  // Here the host's own object is the table of handlers, so its members must carry the names of
  // the channel.
  door.answer(vidoraAccountMembers, host.vidoraAccountSync);
}
