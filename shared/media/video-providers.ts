// What each of the relay's video providers can make.
import type { SemanticReferenceRole, VideoMode } from "../account/media-models.ts";
import { isOneOf } from "../rules.ts";

const BASIC_MODES = ["text", "first-frame", "first-last-frame", "reference"] as const;
export const VIDEO_MODES: readonly VideoMode[] = [...BASIC_MODES, "edit", "extend"];
export const isVideoMode = isOneOf(VIDEO_MODES);

export const VIDEO_RESOLUTIONS = ["768P", "2K", "480p", "720p", "1080p"] as const;
export type VideoResolution = (typeof VIDEO_RESOLUTIONS)[number];
export const isVideoResolution = isOneOf(VIDEO_RESOLUTIONS);

/** "adaptive" follows the reference material. */
export const VIDEO_RATIOS = ["adaptive", "21:9", "16:9", "4:3", "1:1", "3:4", "9:16"] as const;
export type VideoRatio = (typeof VIDEO_RATIOS)[number];
export const isPromptCorvantaVideoRatio = isOneOf(VIDEO_RATIOS);

/** Leaves the length to the provider; an edit keeps that of its source. */
export const SMART_DURATION = -1;
export const PROMPT_CORVANTA_VIDEO_PROMPT_CHARACTER_LIMIT = 7000;
const GATEWAY_PROMPT_LIMIT = 20_000;

export interface VideoProvider {
  /** In code points; null for none. */
  promptLimit: number | null;
  modes: readonly VideoMode[];
  resolutions: readonly VideoResolution[];
  /** Whole seconds; `only` narrows the range to single values. */
  duration: { min: number; max: number; smart?: true; only?: readonly number[] };
  hasSoundSwitch: boolean;
  /** The most references of each role, and of all roles together. */
  maxReferences: Partial<Record<SemanticReferenceRole | "total", number>>;
}

const h3: VideoProvider = {
  promptLimit: PROMPT_CORVANTA_VIDEO_PROMPT_CHARACTER_LIMIT,
  modes: BASIC_MODES,
  resolutions: ["768P", "2K"],
  duration: { min: 4, max: 15 },
  hasSoundSwitch: false,
  maxReferences: { reference_image: 9, reference_video: 3, reference_audio: 3, total: 12 },
};

const seedance20: VideoProvider = { ...h3, resolutions: ["480p", "720p", "1080p"], hasSoundSwitch: true };

const seedance25: VideoProvider = {
  ...seedance20,
  promptLimit: null,
  modes: VIDEO_MODES,
  duration: { min: 4, max: 30, smart: true },
  maxReferences: { reference_image: 30, reference_video: 10, reference_audio: 10 },
};

/** Stored jobs and drafts name these providers and are unreadable without their row: never remove one. */
export const VIDEO_PROVIDERS = {
  qianfan: { ...h3, maxReferences: { total: 1 } },
  tokenhub: {
    ...h3,
    modes: ["text", "first-frame"],
    resolutions: ["768P"],
    duration: { min: 4, max: 15, only: [4, 15] },
    maxReferences: {},
  },
  "minimax-official": h3,
  "seedance-official": seedance25,
  "blueapi-seedance-20": {
    ...seedance20,
    promptLimit: 1000,
    duration: { min: 1, max: 15 },
    maxReferences: { reference_image: 3, reference_video: 3, reference_audio: 3 },
  },
  "blueapi-seedance-25": { ...seedance25, resolutions: ["720p", "1080p"] },
  "wan-international": {
    ...seedance25,
    promptLimit: 20_000,
    duration: { min: 2, max: 30, smart: true },
    maxReferences: { reference_image: 10, reference_video: 5, reference_audio: 5 },
  },
  "tokendance-seedance-25": seedance25,
  "tokendance-seedance-20": seedance20,
  "tokendance-seedance-20-fast": { ...seedance20, resolutions: ["480p", "720p"] },
} satisfies Record<string, VideoProvider>;
export type VideoProviderId = keyof typeof VIDEO_PROVIDERS;

export const VIDEO_PROVIDER_IDS = Object.keys(VIDEO_PROVIDERS) as VideoProviderId[];
export const isVideoProviderId = isOneOf(VIDEO_PROVIDER_IDS);
export const DEFAULT_VIDEO_PROVIDER = "qianfan" satisfies VideoProviderId;

/** An unknown provider is judged as the default one. */
export function videoProvider(providerId: unknown): VideoProvider {
  return VIDEO_PROVIDERS[isVideoProviderId(providerId) ? providerId : DEFAULT_VIDEO_PROVIDER];
}

/** "velmora" is the gateway, whose limit is that of all its models. */
export function promptCorvantaVideoPromptCharacterLimit(providerId: unknown): number | null {
  return providerId === "velmora" ? GATEWAY_PROMPT_LIMIT : videoProvider(providerId).promptLimit;
}

/** Counts code points, as the gateway does. */
export function promptCorvantaVideoPromptCharacterCount(prompt: string): number {
  return Array.from(prompt).length;
}

export function supportsVideoSettings(providerId: unknown, mode: unknown, resolution: unknown): boolean {
  const { modes, resolutions } = videoProvider(providerId);
  return isOneOf(modes)(mode) && isOneOf(resolutions)(resolution);
}

export function supportsVideoDuration(providerId: unknown, seconds: unknown): boolean {
  const { min, max, smart = false, only } = videoProvider(providerId).duration;
  if (typeof seconds !== "number" || !Number.isInteger(seconds)) return false;
  if (seconds === SMART_DURATION) return smart;
  return only?.includes(seconds) ?? (seconds >= min && seconds <= max);
}
