import type { Language } from "../shared/preferences/desktop-preferences.ts";
import type { ServedPrefix } from "../shared/system/schemes.ts";
import type { RequestDoor } from "./core/request-door.ts";
import type { StoredRecords } from "./core/storage/stored-records.ts";
import type { CorvantaBackendHost as Host } from "./corvanta-backend-host.ts";
import type { ThreadMember, WorkbenchMember } from "./workbench/document/members.ts";
import type { DisposalStep, StartStep } from "./workbench/order.ts";

export type Step = (host: Host) => void;

/** A map or set whose keys are session ids, or anything else that can forget a session. */
export interface BySession {
  delete(sessionId: string): unknown;
}

/** All that one subject adds to the host. Annotate each with this type, so that no inference runs in a circle. */
export interface Subject<State = object, Table = object> {
  /** Functions whose first parameter is the host; each becomes a method of the host. */
  operations: Table;
  /** Its fields become fields of the host. May read only `storageRoot` and `options` while it runs. */
  createState?(host: Host): State;
  /** Their entries are removed when the thread is deleted. */
  bySession?(host: Host): BySession[];
  /** Its members of the stored document; undefined leaves a member out. Replace the entries of long lists and tables. */
  save?: Partial<Record<WorkbenchMember, (host: Host) => unknown>>;
  /**
   * Its members that have one entry for each thread. An entry is encoded again only when one of its fields, or an element
   * of one, is another value than before: replace what lies deeper instead of changing it in place.
   */
  saveBySession?: Partial<Record<ThreadMember, (host: Host, sessionId: string) => unknown>>;
  /** Runs when the threads, their queues and runtimes and the workbench's own records are in place. */
  restore?(host: Host, stored: StoredRecords): void;
  /** Answers its tables of the bridge. */
  answer?(door: RequestDoor, host: Host): void;
  /** Answers what the page loads from addresses with these beginnings, such as "corvanta-media://video/". */
  serve?: Record<ServedPrefix, (host: Host, request: Request) => Response | Promise<Response>>;
  /** Outside services that the page itself fetches from; its content policy lets it. Read when the page loads. */
  pageOrigins?(host: Host): string[];
  /** Names the long work that is running, or returns false. An update waits for it and shows the name. */
  busy?(host: Host): Record<Language, string> | false;
  start?: Partial<Record<StartStep, Step>>;
  dispose?: Partial<Record<DisposalStep, Step>>;
}
