/*
 * Turns streamed text into checked progress frames. `push` joins each chunk to the rest of the one
 * before, parses the lines that are now complete, and adds each frame to the caller's array before
 * publishing it. `finish` belongs after the last chunk and refuses an unfinished line. The first
 * bad line throws, but frames before it have already been delivered.
 */
import { hasExactKeys, isCount, isRecord } from "../../../../shared/rules.ts";

/** What each stage counts. */
const UNITS = {
  runtime_preparation: "bytes",
  project_preparation: "steps",
  preview: "steps",
  export: "frames",
  verification: "steps",
  completion: "steps",
} as const;

export interface VideoCorvantaRenderProgressFrame {
  stage: keyof typeof UNITS;
  completed: number;
  total: number;
  detail: (typeof UNITS)[keyof typeof UNITS];
}

/** For a whole run of the driver. */
const MAX_PROGRESS_BYTES = 65_536;
const MAX_TOTAL = 1_000_000_000;

/** Reads the driver's output, which is one frame of JSON a line. */
export class NdjsonProgress {
  readonly #frames: VideoCorvantaRenderProgressFrame[];
  readonly #publish: ((frame: VideoCorvantaRenderProgressFrame) => void) | undefined;
  #unfinished = "";
  #bytes = 0;

  constructor(frames: VideoCorvantaRenderProgressFrame[], publish?: (frame: VideoCorvantaRenderProgressFrame) => void) {
    this.#frames = frames;
    this.#publish = publish;
  }

  push(chunk: string): void {
    this.#bytes += Buffer.byteLength(chunk);
    if (this.#bytes > MAX_PROGRESS_BYTES) throw new Error("progress exceeds limit");
    const lines = (this.#unfinished + chunk).split("\n");
    // The last piece has no newline yet. A chunk `a\nb` yields the line `a` and keeps `b`; one
    // that ends in a newline keeps "".
    this.#unfinished = lines.pop()!;
    for (const line of lines) {
      if (line === "") throw new Error("progress frame is empty");
      const frame = parseProgress(line);
      this.#frames.push(frame);
      this.#publish?.(frame);
    }
  }

  finish(): void {
    // Even complete JSON is refused here if its newline is missing, since the output may have been
    // cut off.
    if (this.#unfinished !== "") throw new Error("progress frame is partial");
  }
}

function parseProgress(line: string): VideoCorvantaRenderProgressFrame {
  let frame: unknown;
  try {
    frame = JSON.parse(line);
  } catch {
    throw new Error("progress frame is malformed");
  }
  if (!isRecord(frame) || !hasExactKeys(frame, ["completed", "detail", "stage", "total"])) {
    throw new Error("progress frame schema is invalid");
  }
  const { stage, completed, total, detail } = frame;
  // Searches own entries instead of indexing with `stage`, because a name such as "constructor"
  // would find an inherited property.
  const unit = Object.entries(UNITS).find(([name]) => name === stage)?.[1];
  // `total` runs from 1 to 1,000,000,000 and `completed` up to `total`, so 1 of 1 passes and 0 of
  // 0 doesn't.
  const hasCounts = isCount(completed) && isCount(total) && completed <= total && total >= 1 && total <= MAX_TOTAL;
  if (!unit || !hasCounts || !Object.values<unknown>(UNITS).includes(detail))
    throw new Error("progress frame is invalid");
  // The unit is a known one by now but belongs to another stage, such as "steps" for `export`.
  if (detail !== unit) throw new Error("progress units are invalid");
  return { stage: stage as keyof typeof UNITS, completed, total, detail: unit };
}
