import { DAY_MS } from "../../../shared/zoned-time.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * True if a thread's last write of this kind may have arrived at the service, so that the next could be its double.
 * Other threads count for a day: the user may have gone on in a new one.
 */
export function isOutcomeOpen(
  host: CorvantaBackendHost,
  sessionId: string,
  write: { label: string; command: string },
): boolean {
  return [...host.sessions.values()].some(({ id, executionHistory }) => {
    const last = executionHistory.find(({ label, command }) => label === write.label && command === write.command);
    const isRecent = () => Date.now() - Date.parse(last?.finishedAt ?? "") < DAY_MS;
    return last !== undefined && /_OUTCOME_UNKNOWN$/.test(last.stderr) && (id === sessionId || isRecent());
  });
}
