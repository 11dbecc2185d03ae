/*
 * Holds the access state as a value that is never changed in place, with the functions that filter
 * it, derive the next one and read it back from storage. Grants and rules carry the identity of
 * the folder they were given for, and both visibility filters leave out those whose folder has
 * another identity now. Stored data passes a strict schema and is then resolved and validated
 * again, so a single bad rule yields the empty state.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type {
  PermissionAccessMode,
  PermissionGrant,
  PermissionOwner,
  PermissionResource,
  SavedPermissionRule,
} from "../../../shared/approvals/permission-access.ts";
import { count, timestamp } from "../../../shared/schemas.ts";
import { nowIso } from "../../core/clock.ts";
import { folderIdentity } from "../../core/path-identity.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { validatedResource } from "./permission-resource.ts";

/** All that a transaction can change. It is replaced whole, so undoing a change is putting the old one back. */
export interface AccessState {
  /**
   * `withoutGrants` and `withSavedRule` carry it over unchanged, so raising it is left to their
   * caller. An update that names another revision than the current one is refused as stale.
   */
  readonly revision: number;
  readonly globalMode: PermissionAccessMode;
  readonly grants: readonly PermissionGrant[];
  readonly savedRules: readonly SavedPermissionRule[];
  /** The command for which each command grant was issued, by the grant's id. */
  readonly commandDefinitions: ReadonlyMap<string, CommandSuggestion>;
}

/**
 * Returned and spread as it is wherever there is nothing to start from, so its arrays and its map
 * must not be changed in place.
 */
export const emptyAccessState: AccessState = {
  revision: 0,
  globalMode: "default",
  grants: [],
  savedRules: [],
  commandDefinitions: new Map(),
};

type Given = Pick<SavedPermissionRule, "resource" | "workspacePath">;

/** Of the folder in which the permission holds; a file of a global rule has none. */
export function folderIdOf({ resource, workspacePath }: Given): string | undefined {
  // A command's permission belongs to the folder it runs in, even under a global rule; a file's
  // belongs to its workspace.
  const folder = resource.kind === "command" ? resource.workingDirectory : workspacePath;
  return folder === null ? undefined : folderIdentity(folder);
}

/**
 * Compares the identity noted when the permission was given with that of the folder now at the
 * path, so another folder under the same name doesn't inherit it. For a global file rule both
 * sides are undefined, which counts as equal.
 */
const isOfSameFolder = (given: Given & { folderId?: string | undefined }) => given.folderId === folderIdOf(given);

/**
 * Without an owner the session and workspace are not compared. With one, a workspace grant needs
 * the same workspace and any other grant the same session. The task is not looked at, so a task
 * grant shows up for the session's later tasks too.
 */
export function grantsVisibleTo({ grants }: AccessState, owner: PermissionOwner | null): PermissionGrant[] {
  return grants
    .filter(isOfSameFolder)
    .filter(
      ({ scope, workspacePath, sessionId }) =>
        !owner || (scope === "workspace" ? workspacePath === owner.workspacePath : sessionId === owner.sessionId),
    );
}

export function rulesVisibleTo({ savedRules }: AccessState, owner: PermissionOwner | null): SavedPermissionRule[] {
  return savedRules
    .filter(isOfSameFolder)
    .filter((rule) => !owner || rule.scope === "global" || rule.workspacePath === owner.workspacePath);
}

/**
 * A command definition goes with its grant, or it would stay in the map under an id that nothing
 * refers to. The map is copied first, because the old state may be put back. `isDropped` is asked
 * twice about each grant and must answer the same both times.
 */
export function withoutGrants(state: AccessState, isDropped: (grant: PermissionGrant) => boolean): AccessState {
  const commandDefinitions = new Map(state.commandDefinitions);
  for (const { id } of state.grants.filter(isDropped)) commandDefinitions.delete(id);
  return { ...state, grants: state.grants.filter((grant) => !isDropped(grant)), commandDefinitions };
}

export function withSavedRule(
  state: AccessState,
  workspacePath: string,
  resource: PermissionResource,
  scope: SavedPermissionRule["scope"],
): AccessState {
  // The type alone doesn't ensure this: the scope can come from a page request, of which only the
  // member names have been checked.
  if (scope !== "workspace" && scope !== "global") throw new Error("Invalid saved permission scope.");
  // A global rule gives up its workspace path. The schema below demands the same on restoring: the
  // path is null exactly when the scope is global.
  const given = { workspacePath: scope === "global" ? null : workspacePath, resource: validatedResource(resource) };
  const rule = { id: randomUUID(), scope, ...given, folderId: folderIdOf(given), createdAt: nowIso() };
  return { ...state, savedRules: [...state.savedRules, rule] };
}

const StoredRule = z
  .strictObject({
    id: z.string().min(1),
    scope: z.enum(["workspace", "global"]),
    workspacePath: z.string().nullable(),
    folderId: z.string().optional(),
    resource: z.unknown(),
    createdAt: timestamp,
  })
  .refine(({ scope, workspacePath }) => (scope === "global") === (workspacePath === null));

/**
 * An unknown member or two rules with one id fail the parse. Only the mode may be absent, which
 * counts as `default`.
 */
const StoredAccess = z.strictObject({
  revision: count,
  globalMode: z.enum(["default", "auto"]).default("default"),
  savedRules: z.array(StoredRule).refine((rules) => new Set(rules.map(({ id }) => id)).size === rules.length),
});

/** The stored mode and rules, all or nothing. Grants end with the process. */
export function restoredAccessState(value: unknown): AccessState {
  try {
    const stored = StoredAccess.parse(value);
    // Paths are resolved and resources validated anew, since a link may lead elsewhere by now. A
    // rule that throws here takes the other rules and the mode with it.
    const savedRules = stored.savedRules.map((rule) => {
      const workspacePath = rule.workspacePath === null ? null : canonicalSecurityPath(rule.workspacePath);
      const given = { workspacePath, resource: validatedResource(rule.resource) };
      // Earlier versions stored none.
      return { ...rule, ...given, folderId: rule.folderId ?? folderIdOf(given) };
    });
    // The strict schema admits neither grants nor command definitions, so both stay empty, while
    // the revision goes on from the stored number.
    return { ...emptyAccessState, ...stored, savedRules };
  } catch {
    // With nothing allowed the user is asked again, which is the safe side.
    return emptyAccessState;
  }
}
