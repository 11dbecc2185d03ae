/*
 * Keeps the host's preferences in a JSON file under its storage root. What is read back passes
 * through normalization before it reaches the host.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { normalizeDesktopPreferences } from "../../../shared/preferences/desktop-preferences.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { writeFileAtomicSync } from "../storage/atomic-file.ts";

const stateFile = (host: CorvantaBackendHost) => join(host.storageRoot, "workbench-state.json");

export function persist(host: CorvantaBackendHost): void {
  writeFileAtomicSync(stateFile(host), JSON.stringify({ schemaVersion: 1, preferences: host.preferences }));
}

export function hydrate(host: CorvantaBackendHost): void {
  const document = readDocument(stateFile(host));
  // Without a file, the host keeps the preferences that it already has.
  if (document) host.preferences = normalizeDesktopPreferences(document.preferences, { existingPersistedUser: true });
}

function readDocument(file: string): Record<string, unknown> | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8")) as Record<string, unknown>;
  } catch (error) {
    // Only a missing file counts as nothing stored. Unreadable or malformed JSON throws, so that
    // it isn't mistaken for a first start.
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}
