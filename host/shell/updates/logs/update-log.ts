/*
 * Turns an update event into one line of JSON with the phase, the versions and the sanitized
 * details, and passes it to `writeLine`.
 */
import type { DesktopUpdateSnapshot } from "../../../../shared/window/desktop-update.ts";
import { nowIso } from "../../../core/clock.ts";
import { sanitizeDesktopUpdateValue } from "./log-sanitizers.ts";

export interface DesktopUpdateLogger {
  log(event: string, snapshot: DesktopUpdateSnapshot, details?: object): void;
}

export function createDesktopUpdateLogger(writeLine: (line: string) => void, now = nowIso): DesktopUpdateLogger {
  return {
    log(event, snapshot, details = {}) {
      // Only these fields are taken from the snapshot; progress and release notes have to come
      // through `details` to be logged.
      const { phase, currentVersion, currentInternalVersion, availableVersion, availableInternalVersion } = snapshot;
      const versions = { currentVersion, currentInternalVersion, availableVersion, availableInternalVersion };
      const safeDetails = sanitizeDesktopUpdateValue("details", details);
      writeLine(JSON.stringify({ event, at: now(), phase, ...versions, details: safeDetails }));
    },
  };
}
