import { basename } from "node:path";
import { assessFileTargets } from "../../permissions/security/assess-file-targets.ts";
import { redactSensitiveText } from "../results/redact.ts";
import { unifiedDiff } from "./unified-diff.ts";

const secretNames = /^\.(?:env|netrc|npmrc|pypirc)|credential|secret|\.(?:env|key|pem)$/i;

/** A diff is stored with the thread and holds lines that the model never saw, so a file of secrets gets none. */
export function shownDiff(path: string, before: string, after: string): { diff?: string } {
  const { reason, targets } = assessFileTargets([{ path }], { allow: [], ask: [] });
  // A link of any name can lead to one.
  const names = [path, ...targets.map(({ canonicalPath }) => canonicalPath)].map((named) => basename(named));
  if (reason === "sensitive_path" || names.some((name) => secretNames.test(name)) || before.includes("\0")) return {};
  const diff = redactSensitiveText(unifiedDiff(before, after));
  return diff ? { diff } : {};
}
