// What may become a grant for a whole workspace or a saved rule. Full access never counts here.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { PermissionOwner, PermissionResource } from "../../../shared/approvals/permission-access.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { commandPermissionFingerprint } from "../commands/command-fingerprint.ts";
import { evaluateGlobalWorkspaceCommandPermission } from "../commands/command-rules.ts";
import { commandRequiresApproval } from "../commands/guarded-commands.ts";
import { commandPermissionDisplay } from "../gate/commands/command-display.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { fileRulesOf } from "../security/file-rules.ts";

/**
 * Turns the refusal below into an error, for callers that need to stop rather than show the
 * reason.
 */
export function validateScopedPermissionResource(
  host: CorvantaBackendHost,
  resource: PermissionResource,
  owner: PermissionOwner | null,
  definition?: CommandSuggestion,
): void {
  const refusal = widerAccessRefusal(host, resource, owner, definition);
  if (refusal) throw new Error(refusal);
}

/**
 * Null means that wider access may be given; otherwise the result is the reason to show. A file is
 * judged by its path alone, while a command also needs its owner and its full definition.
 */
export function widerAccessRefusal(
  host: CorvantaBackendHost,
  resource: PermissionResource,
  owner: PermissionOwner | null,
  definition: CommandSuggestion | undefined,
): string | null {
  const { commands } = host.securityCenterSettings.get();
  if (resource.kind === "file") {
    // The path is assessed as a recursive target because a grant covers all that lies beneath it.
    // A preflight that didn't get through everything refuses as well, since what it left out might
    // be denied.
    const { decision, reason, recursivePreflight } = assessFileTargets(
      [{ path: resource.path, recursive: true }],
      fileRulesOf(host),
    );
    if (decision !== "deny" && reason !== "sensitive_path" && recursivePreflight.complete) return null;
    return "A denied, sensitive, or incompletely assessed path cannot receive saved or broader access.";
  }

  // The rules below judge the definition, but access is given to the resource. These comparisons
  // tie the two together: fingerprint, displayed command and working directory must all agree. A
  // definition without a working directory stands for the workspace itself.
  if (
    !owner ||
    !definition ||
    commandPermissionFingerprint(definition, owner.workspacePath) !== resource.fingerprint ||
    commandPermissionDisplay(definition) !== resource.command ||
    canonicalSecurityPath(definition.workingDirectory || owner.workspacePath) !== resource.workingDirectory
  ) {
    return "The original Host command definition or canonical working directory is unavailable or changed.";
  }
  const { rules } = host.workspaceCommandPermissions.get(owner.workspacePath);
  const { decision, allowSession } = evaluateGlobalWorkspaceCommandPermission(
    { suggestion: definition, rules, mode: "default", legacyRequiresApproval: true, platform: hostPlatform() },
    commands,
  );
  // A command that isn't allowed outright still passes if the rules let it be allowed for a
  // session. A guarded command is refused in both cases.
  if ((decision === "allow" || allowSession) && !commandRequiresApproval(definition.command)) return null;
  return "A denied, uncertain, or separately guarded command cannot receive saved or broader access.";
}
