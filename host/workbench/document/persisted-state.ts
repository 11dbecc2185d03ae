import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type StoredMember, storedMembers } from "./members.ts";

/** The whole workbench as it is stored. */
export type PersistedWorkbenchState = Record<StoredMember, unknown>;

/** The document of the host as it is now, built afresh. It refers to the host's own records. */
export function buildPersistedState(host: CorvantaBackendHost): PersistedWorkbenchState {
  const whole = wholeMembers(host);
  const savers = threadSavers(host);
  const members = Object.entries(storedMembers).map(([name, form]) => {
    if (form === "whole") return [name, whole[name]];
    const entries = [...host.sessions.keys()].map((sessionId) => [sessionId, savers.get(name)?.(host, sessionId)]);
    return [name, form === "list by thread" ? entries.map(([, entry]) => entry) : Object.fromEntries(entries)];
  });
  return Object.fromEntries(members);
}

/** The members that have one value for the whole workbench. */
export function wholeMembers(host: CorvantaBackendHost): Record<string, unknown> {
  const savers = host.subjects.flatMap(({ save = {} }) => Object.entries(save));
  return Object.fromEntries(savers.map(([name, save]) => [name, save(host)]));
}

/** For each member that has an entry for each thread, the function that returns that entry. */
export function threadSavers(host: CorvantaBackendHost) {
  return new Map(host.subjects.flatMap(({ saveBySession = {} }) => Object.entries(saveBySession)));
}
