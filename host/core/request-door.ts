import type { MemberHandlers, MemberTable, ProgressReport } from "../../bridge/members.ts";

/** What the sender of a refused request hears. */
export type Refusal = () => unknown;

export function failWith(message: string): Refusal {
  return () => {
    throw new Error(message);
  };
}

/** The one door for what the main window's page asks: every channel gets its handler here, behind a check of the sender. */
export interface RequestDoor {
  /** Handles the requests and signals of a bridge table. Some features have a refusal of their own form. */
  answer<Table extends MemberTable>(table: Table, handlers: MemberHandlers<Table>, refuse?: Refusal): void;
  /** Throws if nobody answers a member of the table, so that a missing handler shows at the start. */
  expectAnswered(table: MemberTable): void;
}

/** Returns the function that sends a request's progress to the page, if the page has passed a listener. */
export function progressReporter<Progress>(
  host: { options: { sendToPage?(channel: string, payload: ProgressReport<Progress>): void } },
  { progressChannel }: { progressChannel: string },
  callId: string | undefined,
): (progress: Progress) => void {
  return (progress) => {
    if (callId) host.options.sendToPage?.(progressChannel, { callId, progress });
  };
}
