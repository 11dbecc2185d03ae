import { readFileSync, statSync } from "node:fs";
import type { Overwrite } from "../../../shared/approvals/approval-request.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { assessFileTargets } from "../../permissions/security/assess-file-targets.ts";
import type { FileRulesInForce } from "../../permissions/security/file-rules.ts";
import { shownDiff } from "./shown-diff.ts";

/** For all files of an approval together, since staging it holds the host. */
const MAX_COMPARED_SIZE = 256 * 1024;

/** The existing files that the plans would replace whole. An edit isn't among them: it names both of its sides. */
export function overwritesOf(plans: readonly FilesystemActionPlan[], rules: FileRulesInForce): Overwrite[] {
  let room = MAX_COMPARED_SIZE;
  return plans.flatMap((plan) => {
    if (plan.kind !== "write_file" || plan.replaces !== undefined) return [];
    const { destinationPath: path, content, encoding } = plan;
    const size = fileSize(path);
    if (size === null) return [];
    if (encoding !== "utf8" || size + content.length > room) return { path };
    // The user hasn't answered yet, so a file that the rules guard isn't read.
    if (assessFileTargets([{ path }], rules).decision !== "allow") return { path };
    room -= size + content.length;
    try {
      return { path, ...shownDiff(path, readFileSync(path, "utf8"), content) };
    } catch {
      // A file that can't be read is replaced all the same.
      return { path };
    }
  });
}

function fileSize(path: string): number | null {
  try {
    const found = statSync(path);
    return found.isFile() ? found.size : null;
  } catch {
    // No file is there to be replaced.
    return null;
  }
}
