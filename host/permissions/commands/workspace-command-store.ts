import { realpathSync, statSync } from "node:fs";
import { isAbsolute } from "node:path";
import type {
  CommandPermissionRules,
  WorkspaceCommandPermissionPolicy,
} from "../../../shared/approvals/permission-access.ts";
import { isNonBlank, isRecord, isSafeInteger } from "../../../shared/rules.ts";
import { folderIdentity } from "../../core/path-identity.ts";
import { assertRevisionIsCurrent, nextRevision } from "../revisions.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { emptyCommandRules, normalizeCommandPermissionRules } from "./rule-lists.ts";

export interface WorkspaceCommandPermissionUpdate {
  workspacePath: string;
  expectedRevision: number;
  mode?: WorkspaceCommandPermissionPolicy["mode"];
  /** Back to the default mode and empty lists. */
  reset?: boolean;
  confirmFullAccess?: boolean;
  rules?: CommandPermissionRules;
}

/** A grant is found only while all of these are what they were when the user gave it. */
type GrantTerms = [
  workspacePath: string,
  sessionId: string,
  revision: number,
  fingerprint: string,
  globalSecurityRevision?: number,
];

const storeName = "Workspace command permissions";

export function canonicalCommandWorkspace(path: unknown): string {
  if (!isNonBlank(path) || !isAbsolute(path)) throw new Error("An absolute existing workspace directory is required.");
  const realPath = realpathSync.native(path);
  if (!statSync(realPath).isDirectory()) throw new Error("The workspace must be a directory.");
  return realPath;
}

/** The command rules of each workspace, and the commands that the user allowed for the rest of a session. */
export class WorkspaceCommandPermissionStore {
  #policies = new Map<string, WorkspaceCommandPermissionPolicy>();
  #grants = new Map<string, { workspaceKey: string; sessionId: string }>();

  get(path: string): WorkspaceCommandPermissionPolicy {
    const workspacePath = canonicalCommandWorkspace(path);
    const stored = this.#policies.get(canonicalSecurityPath(workspacePath));
    return stored
      ? structuredClone(stored)
      : { workspacePath, revision: 0, mode: "default", rules: emptyCommandRules() };
  }

  update(request: WorkspaceCommandPermissionUpdate, persist: () => void): WorkspaceCommandPermissionPolicy {
    const policy = updatedPolicy(this.get(request.workspacePath), request);
    const key = canonicalSecurityPath(policy.workspacePath);
    const [policies, grants] = [this.#policies, this.#grants];
    this.#policies = new Map(policies).set(key, policy);
    this.#grants = new Map([...grants].filter(([, grant]) => grant.workspaceKey !== key));
    try {
      persist();
    } catch (error) {
      [this.#policies, this.#grants] = [policies, grants];
      throw error;
    }
    return structuredClone(policy);
  }

  hydrate(entries: unknown): void {
    this.#policies.clear();
    this.#grants.clear();
    const met = new Set<string>();
    for (const entry of Array.isArray(entries) ? entries.filter(isRecord) : []) {
      try {
        const workspacePath = canonicalCommandWorkspace(entry.workspacePath);
        const key = canonicalSecurityPath(workspacePath);
        const { revision, rules } = entry;
        // Of two policies for one folder neither can be trusted to be the user's.
        const isDuplicate = met.has(key);
        met.add(key);
        if (isDuplicate) this.#policies.delete(key);
        if (isDuplicate || !isSafeInteger(revision) || revision < 1) continue;
        this.#policies.set(key, {
          workspacePath,
          revision,
          mode: "default",
          rules: normalizeCommandPermissionRules(rules),
        });
      } catch {
        // A folder that is gone or a damaged rule costs only this entry.
      }
    }
  }

  persisted(): Omit<WorkspaceCommandPermissionPolicy, "mode">[] {
    const policies = structuredClone([...this.#policies.values()]);
    return policies.map(({ workspacePath, revision, rules }) => ({ workspacePath, revision, rules }));
  }

  grant(...terms: GrantTerms): void {
    const [workspacePath, sessionId] = terms;
    this.#grants.set(grantKey(terms), { workspaceKey: canonicalSecurityPath(workspacePath), sessionId });
  }

  hasGrant(...terms: GrantTerms): boolean {
    return this.#grants.has(grantKey(terms));
  }

  revokeSession(sessionId: string): void {
    this.#grants = new Map([...this.#grants].filter(([, grant]) => grant.sessionId !== sessionId));
  }
}

function grantKey([workspacePath, sessionId, revision, fingerprint, globalSecurityRevision = 0]: GrantTerms): string {
  return JSON.stringify([
    canonicalSecurityPath(workspacePath),
    folderIdentity(workspacePath),
    sessionId,
    revision,
    fingerprint,
    globalSecurityRevision,
  ]);
}

function updatedPolicy(
  current: WorkspaceCommandPermissionPolicy,
  { expectedRevision, mode, reset = false, confirmFullAccess = false, rules }: WorkspaceCommandPermissionUpdate,
): WorkspaceCommandPermissionPolicy {
  assertRevisionIsCurrent(storeName, expectedRevision, current.revision);
  const revision = nextRevision(storeName, current.revision);
  if (mode !== undefined && mode !== "default" && mode !== "full") throw new Error("Invalid command permission mode.");
  if (typeof reset !== "boolean") throw new Error("Invalid permission reset request.");
  if (typeof confirmFullAccess !== "boolean") throw new Error("Invalid full access confirmation.");
  if (mode === "full" && !confirmFullAccess) throw new Error("Full access requires explicit confirmation.");
  const requestedRules = rules === undefined ? current.rules : normalizeCommandPermissionRules(rules);

  if (reset) return { ...current, revision, mode: "default", rules: emptyCommandRules() };
  return { ...current, revision, mode: mode ?? current.mode, rules: requestedRules };
}
