// Why the relay would refuse a video. The order of the checks decides the message, and the page knows several by their words.
import type { VideoMode } from "../account/media-models.ts";
import { isRecord } from "../rules.ts";
import { isFrameRole, isSemanticRole } from "./reference-limits.ts";
import {
  DEFAULT_VIDEO_PROVIDER,
  isPromptCorvantaVideoRatio,
  isVideoMode,
  isVideoProviderId,
  promptCorvantaVideoPromptCharacterCount,
  promptCorvantaVideoPromptCharacterLimit,
  SMART_DURATION,
  supportsVideoDuration,
  supportsVideoSettings,
  type VideoProviderId,
  type VideoRatio,
  videoProvider,
} from "./video-providers.ts";
import { countOfRole, FRAMES_WITH_REFERENCES } from "./video-reference-roles.ts";

/** As the page sent it: nothing is trusted yet. */
export interface UncheckedVideoSettings {
  providerId?: unknown;
  ratio?: unknown;
  mode?: unknown;
  resolution?: unknown;
  durationSeconds?: unknown;
  generateAudio?: unknown;
  references?: unknown;
  /** Older requests have one reference without a role, and no list. */
  hasReference?: unknown;
}

/**
 * The settings once provider, mode and ratio have passed their guards. Duration and sound are
 * still unknown here because their own checks run last, and a role may still be undefined.
 */
interface VideoOrder {
  providerId: VideoProviderId;
  mode: VideoMode;
  ratio: VideoRatio;
  durationSeconds: unknown;
  generateAudio: unknown;
  roles: readonly unknown[];
  isLegacy: boolean;
}

/**
 * The prompt is judged first, so its message hides any problem in the settings. The provider is
 * handed on as it came, before it is known to be valid.
 */
export function promptCorvantaVideoRequestError(request: UncheckedVideoSettings & { prompt: string }): string | null {
  return promptError(request.prompt, request.providerId) ?? videoSettingsError(request);
}

/** All checks but those of the prompt. */
export function videoSettingsError(request: UncheckedVideoSettings): string | null {
  const { ratio, durationSeconds, generateAudio, references, hasReference } = request;
  if (!isPromptCorvantaVideoRatio(ratio)) return "视频比例不受支持。";

  // Defaults replace only null and undefined. An empty string stays as it is and has to pass the
  // guards like any other value.
  const providerId = request.providerId ?? DEFAULT_VIDEO_PROVIDER;
  const mode = request.mode ?? (hasReference ? "reference" : "text");
  // Both guards must hold before supportsVideoSettings is asked, since it takes the provider and
  // mode as known values; the early return also narrows them for the order below.
  const isKnown = isVideoProviderId(providerId) && isVideoMode(mode);
  if (!isKnown || !supportsVideoSettings(providerId, mode, request.resolution ?? "2K")) {
    return "所选视频生成设置不受支持。";
  }

  // An entry that isn't a record stays in the list as undefined instead of being dropped, so
  // modeReferencesError can still refuse it. Anything but an array counts as no references.
  const roles = Array.isArray(references) ? references.map((entry) => (isRecord(entry) ? entry.role : undefined)) : [];
  // Only a list that is absent makes a request legacy; null or an empty array does not.
  const isLegacy = Boolean(hasReference) && references === undefined;
  const order = { providerId, mode, ratio, durationSeconds, generateAudio, roles, isLegacy };
  // A legacy request has no roles to show, so reference mode would refuse it for having none. Its
  // other modes are still checked: a legacy "edit" finds no source video and fails.
  const mismatch = isLegacy && mode === "reference" ? null : modeReferencesError(mode, roles);
  // The chain stops at the first message. The mode's own rules come before the provider's, so an
  // edit with a fixed duration hears about the source video's length, not about the range allowed.
  return mismatch ?? modeError(order) ?? ratioError(order) ?? durationError(order) ?? soundError(order);
}

/** Why the references are not those that the mode works from, or null. */
export function modeReferencesError(mode: VideoMode, roles: readonly unknown[]): string | null {
  // An entry without a role counts as both, so it never passes.
  const frames = roles.filter((role) => !isSemanticRole(role)).length;
  // Taking what is not a frame, instead of what is semantic, makes an unknown role count on both
  // sides: [undefined] gives 1 and 1 and is refused as a mixture.
  const semantic = roles.filter((role) => !isFrameRole(role)).length;
  if (frames > 0 && semantic > 0) return FRAMES_WITH_REFERENCES;

  // Order doesn't matter. Equal length plus the presence of each wanted role rules out duplicates:
  // two first frames have the right length for "first-last-frame" but lack the last one. Without
  // arguments it accepts only an empty list.
  const isExactly = (...wanted: string[]) =>
    roles.length === wanted.length && wanted.every((role) => roles.includes(role));
  switch (mode) {
    case "first-frame":
      return isExactly("first_frame") ? null : "首帧模式需要且只能使用 1 张首帧图片。";
    case "first-last-frame":
      return isExactly("first_frame", "last_frame") ? null : "首尾帧模式需要且只能使用 1 张首帧和 1 张尾帧图片。";
    case "reference":
      return semantic > 0 ? null : "参考素材模式至少需要 1 个参考素材。";
    case "edit":
      // Counts the source video alone, so references of other semantic roles may come with it,
      // whereas "extend" takes the video and nothing else.
      return countOfRole(roles, "reference_video") === 1 ? null : "编辑视频模式需要且只能使用 1 段源视频。";
    case "extend":
      return isExactly("reference_video") ? null : "延长视频模式需要且只能使用 1 段源视频。";
    case "text":
      return isExactly() ? null : "文生视频不能附带参考素材。";
  }
}

function promptError(prompt: string, providerId: unknown): string | null {
  if (prompt.trim() === "") return "Prompt 不能为空，请从灵感库带入或手动输入 Prompt。";
  const limit = promptCorvantaVideoPromptCharacterLimit(providerId);
  const count = promptCorvantaVideoPromptCharacterCount(prompt);
  // A null limit means that the length is not checked. The count is taken from the prompt as sent,
  // including outer blanks that the emptiness test ignores.
  if (limit === null || count <= limit) return null;
  return `视频 Prompt 当前 ${count} 个字符，超过 ${limit === 7000 ? "7K" : limit} 输入上限。`;
}

function modeError({ mode, ratio, durationSeconds, isLegacy }: VideoOrder): string | null {
  const isAdaptive = ratio === "adaptive";
  if (mode === "edit" && !isAdaptive) return "编辑视频模式必须使用自适应比例。";
  // SMART_DURATION is the only value accepted here; a number is refused even if it equals the
  // length of the source.
  if (mode === "edit" && durationSeconds !== SMART_DURATION) return "编辑视频模式必须继承源视频时长。";
  if (mode === "extend" && !isAdaptive) return "延长视频模式必须使用自适应比例。";
  if (mode === "text" && isAdaptive) return "纯文本生成请选择明确比例；“自适应”仅用于带参考素材的任务。";
  // Legacy requests may keep the adaptive ratio in this mode; those with a list of references must
  // name one.
  if (mode === "reference" && isAdaptive && !isLegacy) return "参考素材模式请选择明确比例。";
  return null;
}

function ratioError({ providerId, mode, ratio }: VideoOrder): string | null {
  // Both branches return, so none of the later rules apply to this provider: text needs 16:9,
  // everything else adaptive.
  if (providerId === "tokenhub") {
    if (mode === "text") return ratio === "16:9" ? null : "TokenHub 文生视频比例固定为 16:9。";
    return ratio === "adaptive" ? null : "TokenHub 首帧视频必须使用自适应比例。";
  }
  if (providerId === "blueapi-seedance-20") {
    // Returning here also skips the frame rule below, so a video from a first frame takes one of
    // these three ratios with this provider, and adaptive is refused.
    return ["16:9", "9:16", "1:1"].includes(ratio) ? null : "所选渠道仅支持 16:9、9:16 或 1:1 比例。";
  }
  const startsFromFrame = mode === "first-frame" || mode === "first-last-frame";
  if (startsFromFrame && ratio !== "adaptive") return "首尾帧模式必须使用自适应比例。";
  if (providerId === "wan-international" && ratio === "21:9") return "所选渠道不支持 21:9 比例。";
  return null;
}

/** Their messages carry the model's name. */
const SEEDANCE_25: readonly VideoProviderId[] = ["seedance-official", "blueapi-seedance-25", "tokendance-seedance-25"];

/**
 * The provider's table decides whether the duration is allowed; the rest only picks the words. The
 * named cases must come before the general message, which would otherwise answer for them too.
 */
function durationError({ providerId, durationSeconds }: VideoOrder): string | null {
  if (supportsVideoDuration(providerId, durationSeconds)) return null;
  if (providerId === "tokenhub") return "TokenHub 视频时长仅支持 4 或 15 秒。";
  if (SEEDANCE_25.includes(providerId)) return "Seedance 视频时长必须为智能或 4–30 秒的整数。";
  const { duration, hasSoundSwitch } = videoProvider(providerId);
  if (!hasSoundSwitch) return "H3 视频时长必须为 4–15 秒的整数。";
  return `视频时长必须为 ${duration.min}–${duration.max} 秒的整数${duration.smart ? "或智能" : ""}。`;
}

function soundError({ providerId, generateAudio }: VideoOrder): string | null {
  if (!videoProvider(providerId).hasSoundSwitch) {
    // Without a switch even false is refused, because sending any value counts as using it. Null
    // is treated like an absent member.
    return generateAudio === undefined || generateAudio === null ? null : "H3 视频不支持声音开关。";
  }
  // With a switch, false is a valid choice but a missing value is not: there is no default for
  // sound.
  if (typeof generateAudio === "boolean") return null;
  return SEEDANCE_25.includes(providerId) ? "Seedance 请明确选择是否生成声音。" : "请明确选择是否生成声音。";
}
