/*
 * Grants, saved rules and the global mode live in one state value that is replaced as a whole, so
 * a change that can't be saved is undone by putting the former value back. Issuing a grant, saving
 * a rule and updating access share one transaction, which raises the revision and calls the
 * caller's persist. The end of a task or session drops grants without persisting. Reads filter the
 * state by owner, and snapshots hand out clones. The receipts for generated files are kept beside
 * the state: they are not in the persisted data and start empty after hydrate.
 */
import { randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import {
  type PermissionAccessSnapshot,
  type PermissionAccessUpdate,
  type PermissionGrant,
  type PermissionOwner,
  type PermissionResource,
  PermissionScope,
  type SavedPermissionRule,
} from "../../../shared/approvals/permission-access.ts";
import { nowIso } from "../../core/clock.ts";
import { assertRevisionIsCurrent, nextRevision } from "../revisions.ts";
import {
  type AccessState,
  emptyAccessState,
  folderIdOf,
  grantsVisibleTo,
  restoredAccessState,
  rulesVisibleTo,
  withoutGrants,
  withSavedRule,
} from "./access-state.ts";
import { applyAccessUpdate, assertIsAccessUpdate, type ResourceValidator } from "./access-updates.ts";
import { GeneratedFileReceipts } from "./generated-file-receipts.ts";
import { resourceCovers, validatedResource } from "./permission-resource.ts";

const storeName = "Permission";

/** What the user allowed beyond a single action: grants, saved rules and the access mode. */
export class PermissionAccessStore {
  #state = emptyAccessState;
  #receipts = new GeneratedFileReceipts();

  get revision(): number {
    return this.#state.revision;
  }

  /** The mode is global, so the owner plays no part. */
  isFullAccess(_owner?: PermissionOwner | null): boolean {
    return this.#state.globalMode === "auto";
  }

  /**
   * One resource has to cover the request by itself; several that each cover a part don't add up.
   */
  permits(owner: PermissionOwner, resource: PermissionResource): boolean {
    return this.resourcesOf(owner).some((given) => resourceCovers(given, resource));
  }

  /** All that grants and rules open to the owner now. */
  resourcesOf(owner: PermissionOwner): PermissionResource[] {
    // The snapshot lists visible grants without this filter, but here a task grant counts only
    // while the owner is in that very task: one issued for task A opens nothing to task B of the
    // same workspace.
    const grants = grantsVisibleTo(this.#state, owner).filter(
      ({ scope, workspacePath, taskId }) =>
        workspacePath === owner.workspacePath && (scope !== "task" || taskId === owner.taskId),
    );
    return [...grants, ...rulesVisibleTo(this.#state, owner)].map(({ resource }) => resource);
  }

  snapshot(owner: PermissionOwner | null): PermissionAccessSnapshot {
    const { revision, globalMode } = this.#state;
    // Without an owner the session and workspace are null. Their modes are constants, so the
    // effective mode is the global one.
    return {
      revision,
      sessionId: owner?.sessionId ?? null,
      workspacePath: owner?.workspacePath ?? null,
      globalMode,
      sessionMode: "default",
      workspaceMode: "default",
      effectiveMode: globalMode,
      sessionModeInherited: false,
      grants: structuredClone(grantsVisibleTo(this.#state, owner)),
      savedRules: structuredClone(rulesVisibleTo(this.#state, owner)),
    };
  }

  issue(
    { sessionId, workspacePath, taskId }: PermissionOwner,
    resource: PermissionResource,
    scope: PermissionScope,
    sourceApprovalId: string,
    persist: () => void,
    commandDefinition?: CommandSuggestion,
  ): PermissionGrant {
    // A task grant can't do without a taskId, since both its use in resourcesOf and its removal in
    // completeTask match on that id.
    if (!PermissionScope.safeParse(scope).success || (scope === "task" && !taskId)) {
      throw new Error("Invalid permission scope or missing task owner.");
    }
    // This throws for a resource that is malformed or has changed, before the state is touched.
    const given = { workspacePath, resource: validatedResource(resource) };
    const grant: PermissionGrant = {
      id: randomUUID(),
      scope,
      ...given,
      folderId: folderIdOf(given),
      sessionId,
      taskId,
      createdAt: nowIso(),
      sourceApprovalId,
    };
    this.#transaction(persist, (state) => {
      // The map is copied before it is added to, because the previous state must stay as it was in
      // case the transaction restores it.
      const commandDefinitions = new Map(state.commandDefinitions);
      if (resource.kind === "command" && commandDefinition) {
        commandDefinitions.set(grant.id, structuredClone(commandDefinition));
      }
      return { ...state, grants: [...state.grants, grant], commandDefinitions };
    });
    return structuredClone(grant);
  }

  save(owner: PermissionOwner, resource: PermissionResource, scope: SavedPermissionRule["scope"], persist: () => void) {
    this.#transaction(persist, (state) => withSavedRule(state, owner.workspacePath, resource, scope));
  }

  update(
    request: PermissionAccessUpdate,
    owner: PermissionOwner | null,
    persist: () => void,
    validate: ResourceValidator,
  ): void {
    assertIsAccessUpdate(request);
    // The request names the revision it was made against, which is compared before anything
    // changes.
    assertRevisionIsCurrent(storeName, request.expectedRevision, this.revision);
    this.#transaction(persist, (state) => applyAccessUpdate(state, request, owner, validate));
  }

  /** True when nothing is at the path, or a file that this task wrote and nobody changed since. */
  generatedTargetIsSafe(owner: PermissionOwner, path: string): boolean {
    return this.#receipts.isSafeToWrite(owner, path);
  }

  recordGenerated(owner: PermissionOwner, path: string, expectedContent: Uint8Array | string): void {
    this.#receipts.record(owner, path, expectedContent);
  }

  completeTask(sessionId: string, taskId: string): void {
    this.#expire(["task"], (owner) => owner.sessionId === sessionId && owner.taskId === taskId);
  }

  /**
   * Grants for a single task go too, whichever task of the session they belong to. Other scopes
   * outlast the session.
   */
  closeSession(sessionId: string): void {
    this.#expire(["task", "session"], (owner) => owner.sessionId === sessionId);
  }

  /**
   * Grants and command definitions are left out, so what gets saved holds only the revision, the
   * mode and the rules.
   */
  persisted(): Pick<AccessState, "revision" | "globalMode" | "savedRules"> {
    const { revision, globalMode, savedRules } = this.#state;
    return { revision, globalMode, savedRules: structuredClone(savedRules) };
  }

  hydrate(value: unknown): void {
    this.#state = restoredAccessState(value);
    this.#receipts = new GeneratedFileReceipts();
  }

  /**
   * The new state is in place before persist runs, because persist gets no argument and has to
   * read what it saves from the store. If it throws, the previous state returns, with its old
   * revision, and the caller gets the error. It must do its work synchronously: a promise that
   * rejects later would not be caught here.
   */
  #transaction(persist: () => void, change: (state: AccessState) => AccessState): void {
    const previous = this.#state;
    const revision = nextRevision(storeName, previous.revision);
    // The revision comes last in the spread, so it wins over whatever revision the change
    // returned.
    this.#state = { ...change(previous), revision };
    try {
      persist();
    } catch (error) {
      this.#state = previous;
      throw error;
    }
  }

  /**
   * The revision rises only if a grant was dropped, so the end of a task that had none doesn't
   * make a prepared update out of date. Receipts are forgotten in either case.
   */
  #expire(scopes: PermissionScope[], hasEnded: (owner: Pick<PermissionOwner, "sessionId" | "taskId">) => boolean) {
    const state = withoutGrants(this.#state, (grant) => scopes.includes(grant.scope) && hasEnded(grant));
    if (state.grants.length < this.#state.grants.length) this.#state = { ...state, revision: state.revision + 1 };
    this.#receipts.forget(hasEnded);
  }
}
