import { hash } from "node:crypto";
import { join } from "node:path";

const MAX_TITLE_CHARACTERS = 40;
const fileIdentifier = /^[A-Za-z0-9][A-Za-z0-9_-]*$/;

/** The name of a session's log in a folder of logs; a title makes it easier to find. */
export function sessionLogFileName(sessionId: string, title?: string): string {
  if (!fileIdentifier.test(sessionId)) throw new Error("Invalid log identifier");
  const label = logTitle(title ?? "");
  return `${sessionLogPrefix(sessionId)}${label && `-${label}`}.jsonl`;
}

export function sessionLogPath(root: string, sessionId: string, title?: string): string {
  return join(root, sessionLogFileName(sessionId, title));
}

export function sessionLogPrefix(sessionId: string): string {
  return `session-${sessionId}`;
}

/** The session's id as log files are named: older sessions have a path for an id, which gives way to its digest. */
export function logIdentifier(sessionId: string): string {
  return fileIdentifier.test(sessionId) ? sessionId : hash("sha256", sessionId);
}

/** The title as it stands in file names: letters, digits and single hyphens. Such a title comes back unchanged. */
export function logTitle(title: string): string {
  const words = title.replace(/[^\p{L}\p{M}\p{N}_]+/gu, "-").replace(/^-/, "");
  return [...words].slice(0, MAX_TITLE_CHARACTERS).join("").replace(/-$/, "");
}

/** Where the full outputs of a session's commands lie, below the folder of its log. */
export const retainedOutputFolder = (root: string, sessionId: string): string =>
  join(root, "command-outputs", hash("sha256", sessionId));
