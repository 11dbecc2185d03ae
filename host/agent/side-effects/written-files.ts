import { readFileSync, statSync } from "node:fs";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";

/** True when the file holds exactly this; a file that can't be read holds something else. */
export function fileHolds(path: string, content: Uint8Array | string): boolean {
  const expected = typeof content === "string" ? Buffer.from(content) : content;
  try {
    // The size first: nobody wants to load a large file for a short text.
    return statSync(path).size === expected.length && readFileSync(path).equals(expected);
  } catch {
    return false;
  }
}

/** True when all the plans are writes whose files hold what they were to write. */
export function filesystemPlansMatchCurrentOutputs(plans: readonly FilesystemActionPlan[]): boolean {
  return (
    plans.length > 0 &&
    plans.every(
      (plan) => plan.kind === "write_file" && fileHolds(plan.destinationPath, Buffer.from(plan.content, plan.encoding)),
    )
  );
}
