import { readFileSync, statSync } from "node:fs";
import { encodeLike } from "../../core/encode-text.ts";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";

/** True when the file holds exactly this, a text in its own encoding; one that can't be read holds something else. */
export function fileHolds(path: string, content: Uint8Array | string): boolean {
  try {
    // The size first: nobody wants to load a large file for a short text.
    const { size } = statSync(path);
    if (typeof content !== "string") return size === content.length && readFileSync(path).equals(content);
    if (size > 4 * (content.length + 1)) return false;
    const held = readFileSync(path);
    return held.equals(encodeLike(content, held));
  } catch {
    return false;
  }
}

/** True when all the plans are writes whose files hold what they were to write. */
export function filesystemPlansMatchCurrentOutputs(plans: readonly FilesystemActionPlan[]): boolean {
  return (
    plans.length > 0 &&
    plans.every(
      (plan) =>
        plan.kind === "write_file" &&
        fileHolds(plan.destinationPath, plan.encoding === "utf8" ? plan.content : Buffer.from(plan.content, "base64")),
    )
  );
}
