import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { VELMORA_MEDIA_MODELS } from "../../../../shared/account/media-models.ts";
import type { MediaBillingPort } from "../billing/media-billing.ts";
import {
  createVideoStudio,
  type PromptCorvantaVideoState,
  type VideoStudio,
  type VideoStudioOptions,
} from "./studio.ts";
import type { PromptCorvantaVideoReference } from "./video-records.ts";

export const testVideoBilling: MediaBillingPort = {
  billingMode: "velmora",
  load: async () => {},
  refresh: async () => {},
  renew: async () => {},
  balanceLabel: () => "$1",
  models: () => VELMORA_MEDIA_MODELS.filter(({ kind }) => kind === "video"),
  preferredModel: () => "wan3.0-video",
  quote: () => ({ allowed: true, amount: 0.1, amountLabel: "$0.10", message: "", requiresAcknowledgement: false }),
};

/** A studio without a screen, and what it told the user. */
export function createTestVideoStudio(
  state: Partial<PromptCorvantaVideoState> = {},
  { api = {}, ...options }: Partial<Omit<VideoStudioOptions, "api">> & { api?: Partial<CorvantaApi> } = {},
): VideoStudio & { notices: string[] } {
  const notices: string[] = [];
  // Only the dataset of the reference input exists; code that touches another element needs the
  // mounted tab instead.
  const elements = { referenceInput: { dataset: {} } } as unknown as VideoStudio["elements"];
  const studio = createVideoStudio(
    elements,
    {
      api: api as CorvantaApi,
      videoBilling: testVideoBilling,
      notify: (message) => notices.push(message),
      // Agrees to every order by default. The caller's options are spread after it, so a test can
      // refuse; one that passes its own notify leaves notices empty.
      confirmGeneration: async () => true,
      ...options,
    },
    { render() {}, renderGallery() {}, showView() {} },
  );
  studio.state = { ...studio.state, ...state };
  // Extends the same object instead of copying it, because renderDraftControls is bound to that
  // object and would miss state set on a copy.
  return Object.assign(studio, { notices });
}

/** A usable picture; its id follows from its role. */
export const testReference = (changes: Partial<PromptCorvantaVideoReference> = {}): PromptCorvantaVideoReference => ({
  id: `a-${changes.role ?? "reference_image"}`,
  path: "/pictures/cat.png",
  name: "cat.png",
  kind: "image",
  role: "reference_image",
  ...changes,
});
