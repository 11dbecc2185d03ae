import type { Member, MemberHandlers, MemberTable } from "../../../bridge/members.ts";
import type { DesktopRuntime, RequestSender } from "../../../desktop/desktop-runtime.ts";

/** What the sender of a refused request hears. */
export type Refusal = () => unknown;

export function failWith(message: string): Refusal {
  return () => {
    throw new Error(message);
  };
}

const unauthorized = failWith("Unauthorized renderer");

/** The one door for what the main window's page asks: every channel gets its handler here, behind a check of the sender. */
export interface RequestDoor {
  /** Answers the requests and hears the signals of a bridge table. Some features have a refusal of their own form. */
  answer<Table extends MemberTable>(table: Table, handlers: MemberHandlers<Table>, refuse?: Refusal): void;
  /** Says of every request of a table that its feature isn't built yet. */
  decline(table: MemberTable, refuse?: Refusal): void;
}

export function createRequestDoor(
  requests: DesktopRuntime["requests"],
  isTrusted: (sender: RequestSender) => boolean,
): RequestDoor {
  function open(member: Member, act: (...args: unknown[]) => unknown, refuse: Refusal): void {
    if (member.kind === "request") {
      requests.handle(member.channel, (sender, ...args) => (isTrusted(sender) ? act(...args) : refuse()));
    }
    if (member.kind === "signal") {
      requests.listen(member.channel, (sender, ...args) => {
        if (isTrusted(sender)) act(...args);
      });
    }
  }
  return {
    answer(table, handlers, refuse = unauthorized) {
      for (const [name, member] of Object.entries<Member>(table)) {
        const act = (handlers as Record<string, (...args: unknown[]) => unknown>)[name];
        if (act) open(member, act, refuse);
        else if (member.kind !== "push") throw new Error(`Nothing answers the bridge member ${name}`);
      }
    },
    decline(table, refuse = unauthorized) {
      for (const [name, member] of Object.entries(table)) open(member, failWith(`${name} is not built yet.`), refuse);
    },
  };
}
