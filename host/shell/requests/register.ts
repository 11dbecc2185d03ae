import type { MemberTable, RequestHandlers } from "../../../bridge/members.ts";
import type { DesktopRuntime, RequestSender } from "../../../desktop/desktop-runtime.ts";

/** Tells whether a request comes from the page that the bridge was made for. */
export type SenderCheck = (sender: RequestSender) => boolean;

/**
 * The one door for requests of the main window's page: every request member of a table gets its handler here, behind
 * the check of the sender.
 */
export function handleRequests<Table extends MemberTable>(
  desktop: Pick<DesktopRuntime, "requests">,
  isTrusted: SenderCheck,
  table: Table,
  handlers: RequestHandlers<Table>,
): void {
  for (const [name, member] of Object.entries(table)) {
    if (member.kind !== "request") continue;
    const answer = (handlers as Record<string, (...args: unknown[]) => unknown>)[name];
    if (!answer) throw new Error(`Nothing answers the bridge member ${name}`);
    desktop.requests.handle(member.channel, (sender, ...args) => {
      if (!isTrusted(sender)) throw new Error("Unauthorized renderer");
      return answer(...args);
    });
  }
}
