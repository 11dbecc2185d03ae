import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { type StoredMember, storedMembers, type ThreadMember, type WorkbenchMember } from "./members.ts";

/** The whole workbench as it is stored. */
export type PersistedWorkbenchState = Record<StoredMember, unknown>;

/** What the document keeps about one thread. */
export interface ThreadEntry {
  sessionId: string;
  members: Partial<Record<ThreadMember, unknown>>;
}

/** The document of the host as it is now. It refers to the host's own records, so write or copy it at once. */
export function buildPersistedState(
  host: CorvantaBackendHost,
  threads: readonly ThreadEntry[] = [...host.sessions.keys()].map((sessionId) => threadEntry(host, sessionId)),
): PersistedWorkbenchState {
  const savers: NonNullable<Subject["save"]> = Object.assign({}, ...host.subjects.map(({ save }) => save));
  const build = {
    whole: (name: string) => (savers[name as WorkbenchMember] ?? (() => host.carriedMembers[name]))(host),
    "list by thread": (name: string) => threads.map(({ members }) => members[name as ThreadMember]),
    "table by thread": (name: string) =>
      Object.fromEntries(threads.map(({ sessionId, members }) => [sessionId, members[name as ThreadMember]])),
  };
  const members = Object.entries(storedMembers).map(([name, form]) => [name, build[form](name)]);
  return Object.fromEntries(members);
}

/** The thread's members, all of one moment. */
export function threadEntry(host: CorvantaBackendHost, sessionId: string): ThreadEntry {
  const savers = host.subjects.flatMap(({ saveBySession = {} }) => Object.entries(saveBySession));
  return { sessionId, members: Object.fromEntries(savers.map(([name, save]) => [name, save(host, sessionId)])) };
}

/** The members of a document that belong to no subject yet. */
export function unownedMembers(host: CorvantaBackendHost, document: Record<string, unknown>): Record<string, unknown> {
  const owned = new Set(host.subjects.flatMap(({ save, saveBySession }) => Object.keys({ ...save, ...saveBySession })));
  return Object.fromEntries(
    Object.keys(storedMembers).flatMap((name) => (owned.has(name) ? [] : [[name, document[name]]])),
  );
}
