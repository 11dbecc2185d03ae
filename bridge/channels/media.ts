import type {
  PromptCorvantaVideoHandoff,
  SavedMedia,
  SaveMediaRequest,
  VideoHandoffRequest,
} from "../../shared/media/feed-media.ts";
import type {
  PromptCorvantaRevisionRequest,
  PromptCorvantaRevisionResponse,
} from "../../shared/media/revision/records.ts";
import { plannedRequests, request } from "../members.ts";

export const plannedMediaMembers = plannedRequests("media", [
  "getPromptCorvantaCreditStatus",
  "redeemPromptCorvantaCode",
  "getPromptCorvantaVideoCreditStatus",
  "redeemPromptCorvantaVideoCode",
  "persistPromptCorvantaRevisionDraft",
  "dismissPromptCorvantaRevisionDraft",
  "rememberPromptCorvantaDirection",
  "downloadPromptCorvantaVideo",
]);

export const mediaFileMembers = {
  savePromptCorvantaImage: request<[image: SaveMediaRequest], SavedMedia>("media:save-prompt-corvanta-image"),
  savePromptCorvantaVideo: request<[video: SaveMediaRequest], SavedMedia>("media:save-prompt-corvanta-video"),
  /** Returns an address that a video element can play. */
  prepareLocalVideoPreview: request<[path: string], string>("media:prepare-local-video-preview"),
  /** The same for a converted copy, when the element can't decode the file itself. */
  prepareCompatibleLocalVideoPreview: request<[path: string], string>("media:prepare-compatible-local-video-preview"),
};

export const mediaPromptMembers = {
  preparePromptCorvantaVideoHandoff: request<[reply: VideoHandoffRequest], PromptCorvantaVideoHandoff>(
    "media:prepare-prompt-corvanta-video-handoff",
  ),
  /** Of a draft that has been saved. */
  proposePromptCorvantaRevision: request<[request: PromptCorvantaRevisionRequest], PromptCorvantaRevisionResponse>(
    "media:propose-prompt-corvanta-revision",
  ),
};
