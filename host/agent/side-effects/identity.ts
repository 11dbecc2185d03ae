import { hash } from "node:crypto";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";

export interface SideEffectIdentity {
  /** The action within its scope: the same plans in another turn are another action. */
  actionId: string;
  /** What the action does, whoever does it. */
  fingerprint: string;
}

/** `contextId` names the scope within which equal plans count as one action, such as "turn:" and the turn's id. */
export function durableSideEffectIdentity(
  sessionId: string,
  contextId: string,
  plans: readonly FilesystemActionPlan[],
): SideEffectIdentity {
  const fingerprint = hash("sha256", canonicalJson(plans));
  const digest = hash("sha256", [sessionId, contextId, fingerprint].join("\0"));
  return { actionId: `side-effect-${digest.slice(0, 24)}`, fingerprint };
}
