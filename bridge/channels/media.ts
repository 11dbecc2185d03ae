import type {
  PreparedVideoHandoff,
  SavedMedia,
  SaveMediaRequest,
  VideoHandoffRequest,
} from "../../shared/media/feed-media.ts";
import { plannedRequests, request } from "../members.ts";

const plannedMediaMembers = plannedRequests("media", [
  "getPromptCorvantaCreditStatus",
  "redeemPromptCorvantaCode",
  "getPromptCorvantaVideoCreditStatus",
  "redeemPromptCorvantaVideoCode",
  "getPromptCorvantaMediaCatalog",
  "getPromptCorvantaMediaTasks",
  "readPromptCorvantaMediaSessions",
  "recoverPromptCorvantaImageTask",
  "runPromptCorvantaImageGen",
  "proposePromptCorvantaRevision",
  "persistPromptCorvantaRevisionDraft",
  "dismissPromptCorvantaRevisionDraft",
  "rememberPromptCorvantaDirection",
  "downloadPromptCorvantaVideo",
  "prepareCompatibleLocalVideoPreview",
]);

export const mediaMembers = {
  ...plannedMediaMembers,
  savePromptCorvantaImage: request<[image: SaveMediaRequest], SavedMedia>("media:save-prompt-corvanta-image"),
  savePromptCorvantaVideo: request<[video: SaveMediaRequest], SavedMedia>("media:save-prompt-corvanta-video"),
  preparePromptCorvantaVideoHandoff: request<[reply: VideoHandoffRequest], PreparedVideoHandoff>(
    "media:prepare-prompt-corvanta-video-handoff",
  ),
  prepareLocalVideoPreview: request<[path: string], string>("media:prepare-local-video-preview"),
};
