import { basename } from "node:path";
import { structuredPatch } from "diff";
import { assessFileTargets } from "../../permissions/security/assess-file-targets.ts";
import { redactSensitiveText } from "../results/redact.ts";
import { withoutMark } from "./changed-lines.ts";
import { changedStretch } from "./changed-stretch.ts";
import { unifiedDiff } from "./unified-diff.ts";

const secretNames = /^\.(?:env|netrc|npmrc|pypirc)|credential|secret|\.(?:env|key|pem)$/i;

const CONTEXT_LINES = 3;
const MAX_EXACT_LENGTH = 32 * 1024;

/** A diff is stored with the thread and holds lines that the model never saw, so a file of secrets gets none. */
export function shownDiff(path: string, before: string, after: string): { diff?: string } {
  const diff = holdsSecrets(path, before) ? "" : redactSensitiveText(unifiedDiff(before, after));
  return diff ? { diff } : {};
}

/** Every changed line whole, its end included, or no diff at all: the user answers for an edit by this alone. */
export function exactDiff(path: string, before: string, after: string): { diff?: string } {
  if (holdsSecrets(path, before)) return {};
  const changed = changedStretch(withoutMark(before), withoutMark(after), CONTEXT_LINES);
  if (changed.before.length + changed.after.length > 4 * MAX_EXACT_LENGTH) return {};
  const patchWith = (context: number) =>
    structuredPatch("", "", changed.before, changed.after, undefined, undefined, { context, maxEditLength: 1_000 });
  const whole = patchWith(CONTEXT_LINES);
  // Where several places change, what lies around one must not push the next out of sight.
  const patch = whole && whole.hunks.length > 1 ? patchWith(1) : whole;
  const range = (start: number, count: number) => `${changed.linesBefore + start},${count}`;
  const hunks = patch?.hunks.map(({ oldStart, oldLines, newStart, newLines, lines }) =>
    [`@@ -${range(oldStart, oldLines)} +${range(newStart, newLines)} @@`, ...lines].join("\n"),
  );
  const diff = hunks?.join("\n") ?? "";
  return diff && diff.length <= MAX_EXACT_LENGTH && diff === redactSensitiveText(diff) ? { diff } : {};
}

function holdsSecrets(path: string, text: string): boolean {
  const { reason, targets } = assessFileTargets([{ path }], { allow: [], ask: [] });
  // A link of any name can lead to one.
  const names = [path, ...targets.map(({ canonicalPath }) => canonicalPath)].map((named) => basename(named));
  return reason === "sensitive_path" || names.some((name) => secretNames.test(name)) || text.includes("\0");
}
