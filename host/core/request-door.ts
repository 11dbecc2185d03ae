import type { MemberHandlers, MemberTable } from "../../bridge/members.ts";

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
  /** Makes every request of the table that nobody has answered say that it isn't built yet. */
  decline(table: MemberTable, refuse?: Refusal): void;
}
