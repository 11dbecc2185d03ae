// The user's rules for commands, files and the network, which hold in every workspace.
import type { CommandPermissionRules } from "./permission-access.ts";

export const SECURITY_CENTER_LIMITS = { rulesPerList: 100, commandLength: 200, pathLength: 1024, domainLength: 253 };

export type PermissionDecision = "allow" | "ask" | "deny";

/** Absolute paths, or paths below the home folder; a final separator names a folder. */
export interface FileRules {
  allow: string[];
  ask: string[];
  deny: string[];
}

export interface SecurityCenterSettings {
  revision: number;
  commands: CommandPermissionRules;
  files: FileRules;
  network: { blockAll: boolean; allow: string[]; deny: string[] };
}

export type SecuritySection = "commands" | "files" | "network";

/** Replaces or resets exactly one section. */
export interface SecurityCenterUpdate {
  expectedRevision: number;
  resetSection?: SecuritySection;
  commands?: CommandPermissionRules;
  /** Without `deny` the current list stays. */
  files?: Omit<FileRules, "deny"> & Partial<FileRules>;
  network?: SecurityCenterSettings["network"];
}

export interface SecurityCenterSnapshot extends SecurityCenterSettings {
  /** The sensitive paths, which ask every time. */
  builtInFileAskRules: string[];
  /** The workspaces that have command rules of their own. */
  legacyWorkspaceCommands: { workspacePath: string; rules: CommandPermissionRules }[];
}
