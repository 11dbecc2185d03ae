// What the user allowed beyond a single action, as the page reads it.
import { z } from "zod";
import { count, nonEmptyText } from "../schemas.ts";

export const PermissionScope = z.enum(["task", "session", "workspace"]);
export type PermissionScope = z.infer<typeof PermissionScope>;

/** A file resource covers its canonical path and everything beneath it. */
export const PermissionResource = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("file"),
    path: nonEmptyText,
    canonicalPath: nonEmptyText,
    access: z.enum(["read", "write_generated"]),
  }),
  z.strictObject({
    kind: z.literal("command"),
    command: nonEmptyText,
    fingerprint: nonEmptyText,
    workingDirectory: nonEmptyText,
  }),
]);
export type PermissionResource = z.infer<typeof PermissionResource>;

/** A way in which the user may widen an approval; `canSave` allows a lasting rule. */
export const PermissionOption = z.strictObject({
  id: nonEmptyText,
  resource: PermissionResource,
  scopes: z
    .array(PermissionScope)
    .min(1)
    .refine((scopes) => new Set(scopes).size === scopes.length, "a scope must not stand twice"),
  canSave: z.boolean(),
});
export type PermissionOption = z.infer<typeof PermissionOption>;

/** The offer of reusable permissions on an approval. */
export const PermissionApproval = z.object({
  /** The revision of the grant store when the offer was made. */
  revision: count,
  /** A code such as "sensitive_path" or "uncertain_command". */
  reason: z.string(),
  options: z.array(PermissionOption),
});
export type PermissionApproval = z.infer<typeof PermissionApproval>;

export interface PermissionGrant {
  id: string;
  scope: PermissionScope;
  resource: PermissionResource;
  sessionId: string;
  workspacePath: string;
  /** The permission ends with the folder for which it was given, even if another then stands at its path. */
  folderId?: string | undefined;
  taskId: string;
  createdAt: string;
  sourceApprovalId: string;
}

export interface SavedPermissionRule {
  id: string;
  scope: "workspace" | "global";
  /** Null for a global rule. */
  workspacePath: string | null;
  folderId?: string | undefined;
  resource: PermissionResource;
  createdAt: string;
}

/** "auto" is full access: routine local work goes on without asking. */
export type PermissionAccessMode = "default" | "auto";

export interface PermissionAccessSnapshot {
  revision: number;
  /** Null in the snapshot of all sessions. */
  sessionId: string | null;
  workspacePath: string | null;
  globalMode: PermissionAccessMode;
  sessionMode: "default";
  workspaceMode: "default";
  effectiveMode: PermissionAccessMode;
  sessionModeInherited: false;
  grants: PermissionGrant[];
  savedRules: SavedPermissionRule[];
}

export interface CommandPermissionRules {
  deny: string[];
  ask: string[];
  allow: string[];
}

/** The command rules of one workspace. */
export interface WorkspaceCommandPermissionPolicy {
  workspacePath: string;
  /** 0 for a workspace whose rules were never changed. */
  revision: number;
  mode: "default" | "full";
  rules: CommandPermissionRules;
}

export type PermissionAccessUpdate = { expectedRevision: number; sessionId?: string | null } & (
  | { action: "set_mode"; scope: "global"; mode: PermissionAccessMode; confirm?: boolean }
  | { action: "revoke"; grantId: string }
  | { action: "expand"; grantId: string; confirm: boolean }
  | { action: "save_rule"; grantId: string; scope: SavedPermissionRule["scope"]; confirm: boolean }
  | { action: "remove_rule"; ruleId: string }
);

/** To whom a grant belongs, and for whom a permission is checked. */
export interface PermissionOwner {
  sessionId: string;
  /** Canonical. */
  workspacePath: string;
  /** The turn that started the task; empty in a session without turns. */
  taskId: string;
}
