import type { Member, MemberHandlers, MemberTable } from "../../../bridge/members.ts";
import type { DesktopRuntime, RequestSender } from "../../../desktop/desktop-runtime.ts";

/** The one door for what the main window's page asks: every channel gets its handler here, behind a check of the sender. */
export interface RequestDoor {
  /** Answers the requests and hears the signals of a bridge table. */
  answer<Table extends MemberTable>(table: Table, handlers: MemberHandlers<Table>): void;
  /** Says of every request of a table that its feature isn't built yet. */
  decline(table: MemberTable): void;
}

export function createRequestDoor(
  requests: DesktopRuntime["requests"],
  isTrusted: (sender: RequestSender) => boolean,
): RequestDoor {
  function open(member: Member, act: (...args: unknown[]) => unknown): void {
    if (member.kind === "request") {
      requests.handle(member.channel, (sender, ...args) => {
        if (!isTrusted(sender)) throw new Error("Unauthorized renderer");
        return act(...args);
      });
    }
    if (member.kind === "signal") {
      requests.listen(member.channel, (sender, ...args) => {
        if (isTrusted(sender)) act(...args);
      });
    }
  }
  return {
    answer(table, handlers) {
      for (const [name, member] of Object.entries<Member>(table)) {
        const act = (handlers as Record<string, (...args: unknown[]) => unknown>)[name];
        if (act) open(member, act);
        else if (member.kind !== "push") throw new Error(`Nothing answers the bridge member ${name}`);
      }
    },
    decline(table) {
      for (const [name, member] of Object.entries(table)) {
        open(member, () => {
          throw new Error(`${name} is not built yet.`);
        });
      }
    },
  };
}
