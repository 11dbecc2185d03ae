/*
 * Stands between the desktop's request channels and the handlers. `answer` walks a table of
 * members, pairs each with the handler of the same name and opens its channel; each call then has
 * to pass the trust check before its handler runs. `opened` remembers the channels, so that
 * `expectAnswered` can compare a table with what has been answered so far.
 */
import type { Member } from "../../../bridge/members.ts";
import type { DesktopRuntime, RequestSender } from "../../../desktop/desktop-runtime.ts";
import { executionOwnerContext } from "../../core/call-contexts.ts";
import { failWith, type Refusal, type RequestDoor } from "../../core/request-door.ts";

const unauthorized = failWith("Unauthorized renderer");

/** `explain` puts a failure into words for the user, and passes any other answer on. */
export function createRequestDoor(
  requests: DesktopRuntime["requests"],
  isTrusted: (sender: RequestSender) => boolean,
  explain = (outcome: unknown) => outcome,
): RequestDoor {
  const opened = new Set<string>();
  function open(member: Member, handler: (...args: unknown[]) => unknown, refuse: Refusal): void {
    opened.add(member.channel);
    // Each request is a piece of work of its own, which may not write into the turn of another.
    const act = (...args: unknown[]) => executionOwnerContext.run({}, handler, ...args);
    if (member.kind === "request") {
      requests.handle(member.channel, async (sender, ...args) => {
        // A refusal stays outside the `try`, so its words don't go through `explain`.
        if (!isTrusted(sender)) return refuse();
        try {
          // Awaited here so that a handler's rejected promise lands in the `catch` too.
          return explain(await act(...args));
        } catch (error) {
          throw explain(error);
        }
      });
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
        // The handler is taken off its table and called on its own, so it can't count on `this`.
        const act = (handlers as Record<string, (...args: unknown[]) => unknown>)[name];
        // A push member may go without a handler; anything else throws, with members earlier in
        // the table already open.
        if (act) open(member, act, refuse);
        else if (member.kind !== "push") throw new Error(`Nothing answers the bridge member ${name}`);
      }
    },
    expectAnswered(table) {
      for (const [name, { kind, channel }] of Object.entries(table)) {
        if (kind !== "push" && !opened.has(channel)) throw new Error(`Nothing answers the bridge member ${name}`);
      }
    },
  };
}
