import { readFileSync } from "node:fs";
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";

/** What the host pushed for two prompts, with a scripted turn in place of the model; only the ids are shortened. */
export const recordedTurns: readonly RuntimeEvent[] = readFileSync(
  new URL("recorded-turns.jsonl", import.meta.url),
  "utf8",
)
  .trim()
  .split("\n")
  .map((line) => JSON.parse(line));
