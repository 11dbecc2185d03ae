/*
 * Checks which prompts the shortened queues keep, on a queue built by a real inbox with ended,
 * steered, waiting and cancelled prompts.
 */
import { expect, test } from "vitest";
import { sanitizeSessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { DurableSessionInbox } from "./session-inbox.ts";
import { queueAround, queueForPage } from "./shorter-queues.ts";

/** The inbox of a thread with a prompt for each given text; those that begin with "done" have ended. */
function inboxWith(...prompts: string[]) {
  const inbox = new DurableSessionInbox({ sessionId: "thread", now: () => new Date().toISOString() });
  const ids = prompts.map((prompt) => {
    // The text doubles as the mutation id, so the texts must differ; a repeated one would add
    // nothing.
    const added = inbox.enqueue({ mutationId: prompt, prompt, attachments: [] });
    const { submissionId } = added.snapshot.items.at(-1)!;
    const turn = { mutationId: `${prompt} begins`, operationId: prompt, turnMessageId: prompt };
    // Has to be tested before the plain "done", which these texts begin with as well.
    if (prompt.startsWith("done steering")) {
      const anchor = { turnMessageId: "turn", afterSequence: 0, submittedAt: new Date().toISOString() };
      inbox.steer(submissionId, `${prompt} steers`, anchor);
      inbox.consumeSteer(submissionId, turn);
    } else if (prompt.startsWith("done")) {
      // The inbox refuses a second claim while one is running, so each turn is ended before the
      // next prompt is added.
      inbox.claim(submissionId, turn);
      inbox.markRunning(submissionId, `${prompt} runs`);
      inbox.settle(submissionId, "completed", `${prompt} ends`);
    }
    return submissionId;
  });
  return { inbox, ids };
}

const promptsOf = ({ items }: ReturnType<typeof queueAround>) => items.map(({ prompt }) => prompt);

test("what is repeated of a queue doesn't grow with its thread", () => {
  const ended = Array.from({ length: 20 }, (_, number) => `done ${number}`);
  const { inbox, ids } = inboxWith("done steering", ...ended, "waiting", "taken back");
  inbox.cancel(ids.at(-1)!, "cancel");
  const queue = inbox.snapshot();
  const around = queueAround(queue, ids[1]!);
  expect(promptsOf(around)).toEqual(["done 0", "waiting"]);
  const forPage = queueForPage(queue, ids[1]!);
  // The cancelled prompt is one of the last three ended, beside 18 and 19. The steered one stays
  // for its anchor, and "done 0" because it is the one asked for.
  expect(promptsOf(forPage)).toEqual(["done steering", "done 0", "done 18", "done 19", "waiting", "taken back"]);
  for (const shorter of [around, forPage]) expect(sanitizeSessionQueueSnapshot(shorter, "thread")).toEqual(shorter);
});
