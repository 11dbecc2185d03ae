import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { bindManagedPythonInsidePosixShell } from "../../../actions/platform/python-commands.ts";
import type { CommandPermissionDecision } from "./command-permission.ts";

/**
 * Whether a command must be approved again after the host bound it to an interpreter. An approval survives a change of
 * the executable alone, never one of arguments, environment, folder or rule, but for the host's own search-path line.
 */
export function boundCommandNeedsApproval(
  unbound: CommandSuggestion,
  unboundPermission: CommandPermissionDecision,
  bound: CommandSuggestion,
  boundPermission: CommandPermissionDecision | null,
  approved: boolean,
): boolean {
  if (boundPermission?.decision !== "ask") return false;
  if (boundPermission.matchedRule === null && boundPermission.allowSession) return false;
  if (isShellBindingOf(bound, unbound)) return false;
  if (!approved) return true;
  if (boundPermission.fingerprint === unboundPermission.fingerprint) return false;

  const terms = ({ args, environment = {} }: CommandSuggestion, permission: CommandPermissionDecision) =>
    canonicalJson([args, environment, permission.matchedRule, permission.canonicalWorkingDirectory]);
  return unboundPermission.matchedRule === null || terms(unbound, unboundPermission) !== terms(bound, boundPermission);
}

function isShellBindingOf(bound: CommandSuggestion, unbound: CommandSuggestion): boolean {
  const binding = bindManagedPythonInsidePosixShell(unbound);
  return binding !== unbound && canonicalJson(binding) === canonicalJson(bound);
}
