// Who may take part in the graph, and what a sub-agent may be given. The same rules admit a new agent and a stored one.
import path from "node:path";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import type { AgentIdentity, MainAgentRegistration, SubagentResource } from "./graph-records.ts";
import type { StructuredArtifactReference } from "./terminal-receipt.ts";

/** The sessions that may take part; a part that is not given is not tested. */
export interface LiveSessions {
  readonly ids?: ReadonlySet<string>;
  readonly workspaces?: ReadonlyMap<string, string>;
}

const identityMembers = ["agentId", "kind", "sessionId", "executionId", "operationId"] as const;

// A sub-agent gets its task, never the conversation it came from or what opens an account.
const forbiddenKeys = new Set(["apiKey", "token", "secret", "password", "credentials", "transcript", "messages"]);

/** The registration with its canonical workspace; throws when the main agent may not take part. */
export function admittedMainAgent<Registration extends MainAgentRegistration>(
  registration: Registration,
  live: LiveSessions,
): Registration {
  const { identity } = registration;
  if (identity?.kind !== "main_agent") throw new TypeError("Main Agent identity required");
  for (const member of identityMembers) requiredText(identity[member], `identity.${member}`);
  if (live.ids && !live.ids.has(identity.sessionId)) throw new Error("Main Agent live Session is missing");
  const workspacePath = canonicalWorkspace(registration.workspacePath);
  if (!isLiveWorkspace(live, identity.sessionId, workspacePath)) {
    throw new Error("Main Agent workspace does not match live Session");
  }
  return { ...registration, workspacePath };
}

/** The resource with its canonical paths; throws when the sub-agent may not work with it, or not in that session. */
export function admittedResource(
  subagent: { sessionId: string; contextPacket: Record<string, unknown>; resource: SubagentResource },
  main: MainAgentRegistration,
  live: LiveSessions,
): SubagentResource {
  const { sessionId, contextPacket, resource } = subagent;
  if (sessionId === main.identity.sessionId) throw new Error("Subagent session must differ from parent session");
  if (containsForbiddenKey(contextPacket)) throw new TypeError("context packet contains forbidden field");
  const workspacePath = canonicalWorkspace(resource.workspacePath);
  if (live.ids && !live.ids.has(sessionId)) throw new Error("Subagent live Session is missing");
  if (!isLiveWorkspace(live, sessionId, workspacePath)) {
    throw new Error("Subagent workspace does not match live Session");
  }
  if (!sameWorkspacePath(workspacePath, main.workspacePath) && resource.declaredBy !== "host_policy") {
    throw new Error("resource workspace must match Main Agent workspace");
  }
  const ownedPaths = resource.ownedPaths.map((owned) => canonicalOwnedPath(workspacePath, owned));
  return { ...resource, workspacePath, ownedPaths };
}

export function isAgentIdentity(value: unknown, kind: AgentIdentity["kind"]): value is AgentIdentity {
  return isRecord(value) && value.kind === kind && identityMembers.every((member) => isNonBlank(value[member]));
}

export function canonicalOwnedPath(workspace: string, value: string): string {
  const root = canonicalWorkspace(workspace);
  const owned = path.resolve(root, requiredText(value, "owned path"));
  const inside = path.relative(root, owned);
  if (path.isAbsolute(inside) || inside === ".." || inside.startsWith(`..${path.sep}`)) {
    throw new TypeError("owned path must stay within workspace");
  }
  return owned;
}

export function artifactsStayWithinWorkspace(
  artifacts: readonly StructuredArtifactReference[],
  workspace: string,
): boolean {
  try {
    for (const artifact of artifacts) canonicalOwnedPath(workspace, artifact.path);
    return true;
  } catch {
    return false;
  }
}

export function requiredText(value: unknown, label: string): string {
  if (!isNonBlank(value)) throw new Error(`${label} is required`);
  return value;
}

function canonicalWorkspace(workspace: string): string {
  return path.resolve(requiredText(workspace, "workspace path"));
}

function isLiveWorkspace({ workspaces }: LiveSessions, sessionId: string, workspacePath: string): boolean {
  if (!workspaces) return true;
  const live = workspaces.get(sessionId);
  return isNonBlank(live) && sameWorkspacePath(canonicalWorkspace(live), workspacePath);
}

function containsForbiddenKey(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(containsForbiddenKey);
  if (!isRecord(value)) return false;
  return Object.entries(value).some(([key, member]) => forbiddenKeys.has(key) || containsForbiddenKey(member));
}
