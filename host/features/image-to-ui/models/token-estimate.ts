/*
 * Works out a lower and an upper bound for the tokens a job may use, by rule of thumb. A job
 * request first has the length of its single recording read through ffprobe; then the text, the
 * media and the expected output are added up without any I/O. A length that can't be read stays
 * undefined, and a video job then gets no estimate instead of a wrong one.
 */
import { isAbsolute } from "node:path";
import type { ImageToUiInputMode } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiTokenEstimate } from "../../../../shared/image-to-ui/operations.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { estimateTokenCount } from "../../../context/history/token-estimates.ts";
import { runProgram } from "../../../core/programs/run-program.ts";
import type { ImageToUiRunRequest } from "../run-request.ts";

export interface TokenEstimateInput {
  operation: ImageToUiRunRequest["operation"];
  prompt: string;
  instruction?: string;
  initialHtml?: string;
  inputMode: ImageToUiInputMode;
  mediaCount: number;
  /** Of a recording, once it is known. */
  durationSeconds?: number;
  stack: string;
}

interface Range {
  lower: number;
  upper: number;
}

const mostSeconds = 60;
const componentStacks = ["react_tailwind", "vue_tailwind", "ionic_tailwind"];

/** The engine sends short marks in place of the pictures that a stored page carries. */
const dataAddress = /data:[a-z]+\/[\w.+-]+;base64,[A-Za-z0-9+/=]{64,}/gi;

/** Undefined for inputs that no job can have. */
export function estimateImageToUiTokens(input: TokenEstimateInput): ImageToUiTokenEstimate | undefined {
  const { operation, prompt, instruction, initialHtml, stack } = input;
  // Missing and empty texts drop out here, so they add no blank lines to the count.
  const texts = [prompt, instruction, initialHtml?.replace(dataAddress, "")].filter(Boolean);
  const text = estimateTokenCount(texts.join("\n")) + 3_000;
  // Returns before the media are looked at, so a revision of the prompt gets an estimate even with
  // a media count or length that mediaTokens would refuse.
  if (operation === "revise-prompt") return estimate(text + 512, text + 2_048);
  const media = mediaTokens(input);
  if (!media) return undefined;
  const output = outputTokens(Boolean(initialHtml), stack);
  // With 1,000 tokens of text, no media and the stack "html_css", text is 4,000, and the bounds
  // are 2 * (4,000 + 8,000) = 24,000 and 3 * (4,000 + 24,000) = 84,000.
  return estimate(2 * (text + media.lower + output.lower), 3 * (text + media.upper + output.upper));
}

const estimate = (lower: number, upper: number): ImageToUiTokenEstimate => ({
  lower: Math.ceil(lower),
  upper: Math.ceil(upper),
  basis: "heuristic",
  includesImageAssets: false,
});

function mediaTokens({ inputMode, mediaCount, durationSeconds = 0 }: TokenEstimateInput): Range | undefined {
  if (inputMode === "text") return { lower: 0, upper: 0 };
  if (inputMode === "image") {
    return mediaCount >= 1 && mediaCount <= 5 ? { lower: 800 * mediaCount, upper: 2_400 * mediaCount } : undefined;
  }
  // An unknown length counts as 0 and is refused here. A recording of 10.5 seconds gives 2,100 to
  // 4,200 tokens.
  const isUsable = mediaCount === 1 && durationSeconds > 0 && durationSeconds <= mostSeconds;
  return isUsable ? { lower: Math.ceil(200 * durationSeconds), upper: Math.ceil(400 * durationSeconds) } : undefined;
}

function outputTokens(isRevision: boolean, stack: string): Range {
  if (isRevision) return { lower: 2_000, upper: 12_000 };
  return componentStacks.includes(stack) ? { lower: 12_000, upper: 32_000 } : { lower: 8_000, upper: 24_000 };
}

/** The estimate of a job; the length of a recording is read first. */
export async function readImageToUiTokenEstimate(
  { operation, prompt, instruction, initialHtml, inputMode, media, stack }: ImageToUiRunRequest,
  ffprobePath?: string,
): Promise<ImageToUiTokenEstimate | undefined> {
  const recording = inputMode === "video" && media.length === 1 ? media[0]?.path : undefined;
  // Both paths must be absolute: a bare program name would be searched for in PATH, and a
  // recording whose name begins with a dash would be read as an option.
  const canProbe = recording && ffprobePath && isAbsolute(recording) && isAbsolute(ffprobePath);
  const durationSeconds = canProbe ? await readDuration(ffprobePath, recording) : undefined;
  const mediaCount = media.length;
  return estimateImageToUiTokens({
    operation,
    prompt,
    instruction,
    initialHtml,
    inputMode,
    mediaCount,
    durationSeconds,
    stack,
  });
}

/**
 * The whitelist keeps ffprobe to local files, even if the recording refers to other addresses.
 */
const probeArguments = ["-v", "error", "-protocol_whitelist", "file", "-f", "mov", "-show_entries", "format=duration"];

async function readDuration(ffprobePath: string, path: string): Promise<number | undefined> {
  const { stdout, exitCode } = await runProgram(ffprobePath, [...probeArguments, "-of", "json", longPath(path)], {
    timeoutMs: 5_000,
    outputLimit: 64 * 1024,
  });
  if (exitCode !== 0) return undefined;
  try {
    const { format }: { format?: unknown } = JSON.parse(stdout);
    // ffprobe writes the duration as a string, such as "12.5". A missing one becomes NaN and ends
    // as undefined.
    const duration = isRecord(format) ? Number(format.duration) : Number.NaN;
    return Number.isFinite(duration) ? duration : undefined;
  } catch {
    return undefined;
  }
}

/** Windows opens a path of this length only with the prefix. */
function longPath(path: string): string {
  const prefix = "\\\\?\\";
  return process.platform === "win32" && path.length >= 240 && !path.startsWith(prefix) ? prefix + path : path;
}
