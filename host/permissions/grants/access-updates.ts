// The changes that the page can make to grants, saved rules and the access mode.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type {
  PermissionAccessUpdate,
  PermissionOwner,
  PermissionResource,
} from "../../../shared/approvals/permission-access.ts";
import { hasExactKeys, isRecord } from "../../../shared/rules.ts";
import { type AccessState, grantsVisibleTo, rulesVisibleTo, withoutGrants, withSavedRule } from "./access-state.ts";

/** Throws for a resource that must not receive wider or saved access. */
export type ResourceValidator = (
  resource: PermissionResource,
  grantOwner: PermissionOwner,
  commandDefinition: CommandSuggestion | undefined,
) => void;

/**
 * What each action may carry. These members are permitted rather than demanded: a `set_mode`
 * without `confirm` passes here and is refused when it is applied.
 */
const membersByAction = new Map<unknown, string[]>([
  ["set_mode", ["scope", "mode", "confirm"]],
  ["revoke", ["grantId"]],
  ["expand", ["grantId", "confirm"]],
  ["save_rule", ["grantId", "scope", "confirm"]],
  ["remove_rule", ["ruleId"]],
]);

/**
 * Looks at the member names and not at their values, which `applyAccessUpdate` has to check. A
 * member of another action, such as `ruleId` in an `expand`, is refused.
 */
export function assertIsAccessUpdate(request: unknown): void {
  if (isRecord(request)) {
    const members = membersByAction.get(request.action);
    if (members && hasExactKeys(request, ["action", "expectedRevision"], ["sessionId", ...members])) return;
  }
  throw new Error("Invalid permission update.");
}

/**
 * Returns the next state and leaves the given one alone, so a throw at any point has changed
 * nothing. The revision is carried over as it was.
 */
export function applyAccessUpdate(
  state: AccessState,
  request: PermissionAccessUpdate,
  owner: PermissionOwner | null,
  validate: ResourceValidator,
): AccessState {
  if (request.action === "set_mode") {
    const { scope, mode, confirm } = request;
    if (scope !== "global" || (mode !== "default" && mode !== "auto")) {
      throw new Error("Invalid permission mode scope or value.");
    }
    if (mode === "auto" && confirm !== true) throw new Error("Automatic access requires explicit confirmation.");
    return { ...state, globalMode: mode };
  }
  if (request.action === "remove_rule") {
    // Searching only the visible rules keeps an owner from removing those of another workspace.
    const rule = rulesVisibleTo(state, owner).find(({ id }) => id === request.ruleId);
    if (!rule) throw new Error("Permission rule is unavailable.");
    return { ...state, savedRules: state.savedRules.filter((other) => other !== rule) };
  }

  const grant = grantsVisibleTo(state, owner).find(({ id }) => id === request.grantId);
  if (!grant) throw new Error("Permission grant is unavailable.");
  // Revoking only narrows access, so it needs neither the confirmation nor the validator below.
  if (request.action === "revoke") return withoutGrants(state, (other) => other === grant);

  if (request.confirm !== true) throw new Error("Wider or saved access requires explicit confirmation.");
  const { resource, sessionId, workspacePath, taskId } = grant;
  // The validator judges the grant's own owner, as the `owner` of the request may be null or of
  // another session. It gets a clone of the definition, so it can't alter the state through it.
  validate(resource, { sessionId, workspacePath, taskId }, structuredClone(state.commandDefinitions.get(grant.id)));
  if (request.action === "save_rule") return withSavedRule(state, workspacePath, resource, request.scope);
  // What remains is `expand`: the grant keeps its id and is raised to the workspace in place,
  // whereas `save_rule` adds a rule and leaves the grant as it is.
  return {
    ...state,
    grants: state.grants.map((other) => (other === grant ? { ...grant, scope: "workspace" } : other)),
  };
}
