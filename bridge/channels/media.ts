import type {
  CreditBalance,
  CreditFailure,
  PromptCorvantaVoucherRedemption,
  RedemptionRequest,
} from "../../shared/media/credits.ts";
import type { PromptCorvantaRememberDirectionRequest } from "../../shared/media/directions.ts";
import type {
  PromptCorvantaVideoHandoff,
  SavedMedia,
  SaveMediaRequest,
  VideoHandoffRequest,
} from "../../shared/media/feed-media.ts";
import type { GameUiRequest, OrderingPanel, SpriteAnimateRequest } from "../../shared/media/panel-images.ts";
import type {
  PromptCorvantaRevisionRequest,
  PromptCorvantaRevisionResponse,
} from "../../shared/media/revision/records.ts";
import type {
  DismissDraftRequest,
  DismissedDraft,
  SaveDraftRequest,
  SavedDraft,
} from "../../shared/media/targets/records.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import { request } from "../members.ts";

const balance = request<[], CreditBalance | CreditFailure>;
const redemption = request<[voucher: RedemptionRequest], PromptCorvantaVoucherRedemption | CreditFailure>;

export const mediaCreditMembers = {
  getPromptCorvantaCreditStatus: balance("media:get-prompt-corvanta-credit-status"),
  redeemPromptCorvantaCode: redemption("media:redeem-prompt-corvanta-code"),
  getPromptCorvantaVideoCreditStatus: balance("media:get-prompt-corvanta-video-credit-status"),
  redeemPromptCorvantaVideoCode: redemption("media:redeem-prompt-corvanta-video-code"),
};

/** Each order runs in a new thread, which is the answer. */
export const panelImageMembers = {
  runFigmaImageGen: request<[order: GameUiRequest], SessionResponse>("plugin:run-figma-image-gen"),
  runSpriteAnimate: request<[order: SpriteAnimateRequest], SessionResponse>("plugin:run-sprite-animate"),
  /** The thread of the panel's last order, as it is now. Null if there is none. */
  getPanelOrder: request<[panel: OrderingPanel], SessionResponse | null>("plugin:get-panel-order"),
};

export const mediaLibraryMembers = {
  /** Where the page reads the public prompt library; empty if there is none. */
  getPromptLibraryOrigin: request<[], string>("media:get-prompt-library-origin"),
};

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
  persistPromptCorvantaRevisionDraft: request<[draft: SaveDraftRequest], SavedDraft>(
    "media:persist-prompt-corvanta-revision-draft",
  ),
  dismissPromptCorvantaRevisionDraft: request<[draft: DismissDraftRequest], DismissedDraft>(
    "media:dismiss-prompt-corvanta-revision-draft",
  ),
  /** The answer has the approval that the user has yet to give. */
  rememberPromptCorvantaDirection: request<[request: PromptCorvantaRememberDirectionRequest], SessionResponse>(
    "media:remember-prompt-corvanta-direction",
  ),
};
