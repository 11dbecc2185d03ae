import { type VideoMode, wholeSeconds } from "../../../../../shared/account/media-models.ts";
import type { ReferenceKind } from "../../../../../shared/media/reference-limits.ts";
import {
  SMART_DURATION,
  VIDEO_MODES,
  VIDEO_PROVIDER_IDS,
  type VideoProviderId,
  videoProvider,
} from "../../../../../shared/media/video-providers.ts";

/** What one provider, or one model of the gateway, can make. */
export interface PromptCorvantaVideoProvider {
  id: VideoProviderId | "velmora";
  label: string;
  /** What one film costs from a wallet; the gateway bills by itself. */
  creditCost: number;
  /** In code points; null for none. */
  promptCharacterLimit: number | null;
  resolutions: readonly string[];
  defaultResolution: string;
  /** Whole seconds; -1 leaves the length to the provider, and in an edit to the source. */
  durations: readonly number[];
  defaultDuration: number;
  modes: readonly VideoMode[];
  /** True if the provider has a switch for sound, which begins switched on; null if it has none. */
  generateAudio: true | null;
  /** The most semantic references of each kind, and of all kinds together. */
  referenceLimits: Readonly<Record<ReferenceKind | "total", number>>;
  ratios?: readonly string[];
  /** A film that begins with a given frame has a ratio of its own all the same. */
  explicitFrameRatio?: true;
}

/** In the order of their buttons. */
export const PROMPT_CORVANTA_VIDEO_MODES = VIDEO_MODES;

/** For a provider without a list of its own. */
export const VIDEO_RATIOS: readonly string[] = ["16:9", "9:16", "1:1", "4:3", "3:4", "21:9"];

type Limits = [image: number, video: number, audio: number, total: number];

/** What the studio adds to the rules that it shares with the host. */
interface Row extends Pick<PromptCorvantaVideoProvider, "label" | "creditCost" | "ratios" | "explicitFrameRatio"> {
  resolution: string;
  seconds: number;
  references: Limits;
}

const H3 = { creditCost: 1, resolution: "2K", seconds: 10 };
const SEEDANCE_20 = { creditCost: 1, resolution: "720p", seconds: 4, references: [9, 3, 3, 12] as Limits };
const SEEDANCE_25 = { creditCost: 2, resolution: "720p", seconds: 4, references: [30, 10, 10, 50] as Limits };

const ROWS: Record<VideoProviderId, Row> = {
  qianfan: { ...H3, label: "Minimax H3-B16满血", references: [1, 1, 1, 1] },
  tokenhub: {
    label: "Minimax H3-B16高速",
    creditCost: 1,
    resolution: "768P",
    seconds: 4,
    references: [1, 0, 0, 1],
    ratios: ["16:9"],
  },
  "minimax-official": { ...H3, label: "Minimax H3-官方海外API", references: [9, 3, 3, 12] },
  "seedance-official": { ...SEEDANCE_25, label: "Seedance 2.5官方API", resolution: "1080p", seconds: 15 },
  "blueapi-seedance-20": {
    ...SEEDANCE_20,
    label: "Seedance2.0海外版API",
    references: [3, 3, 3, 9],
    ratios: ["16:9", "9:16", "1:1"],
    explicitFrameRatio: true,
  },
  "blueapi-seedance-25": { ...SEEDANCE_25, label: "Seedance2.5海外版API" },
  "wan-international": {
    label: "WAN3.0海外版API",
    creditCost: 1,
    resolution: "720p",
    seconds: 5,
    references: [10, 5, 5, 20],
    ratios: ["16:9", "4:3", "1:1", "3:4", "9:16"],
  },
  "tokendance-seedance-25": { ...SEEDANCE_25, label: "Seedance2.5海外版API" },
  "tokendance-seedance-20": { ...SEEDANCE_20, label: "Seedance2.0海外版API" },
  "tokendance-seedance-20-fast": { ...SEEDANCE_20, label: "Seedance2.0 Fast海外版API" },
};

/** They keep old drafts readable: the studio itself orders every film through the gateway. */
export const PROMPT_CORVANTA_VIDEO_PROVIDERS: readonly PromptCorvantaVideoProvider[] = VIDEO_PROVIDER_IDS.map((id) => {
  const { promptLimit, modes, resolutions, duration, hasSoundSwitch } = videoProvider(id);
  const { label, creditCost, resolution, seconds, references, ...ratios } = ROWS[id];
  const [image, video, audio, total] = references;
  return {
    id,
    label,
    creditCost,
    promptCharacterLimit: promptLimit,
    resolutions,
    defaultResolution: resolution,
    durations: [
      ...(duration.smart ? [SMART_DURATION] : []),
      ...(duration.only ?? wholeSeconds(duration.min, duration.max)),
    ],
    defaultDuration: seconds,
    modes,
    generateAudio: hasSoundSwitch || null,
    referenceLimits: { image, video, audio, total },
    ...ratios,
  };
});

/** What a draft may keep as its provider. */
export const PROMPT_CORVANTA_VIDEO_VISIBLE_PROVIDERS = PROMPT_CORVANTA_VIDEO_PROVIDERS.filter(
  ({ id }) => id !== "seedance-official",
);
