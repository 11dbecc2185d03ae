/*
 * Checks which prompts the queue card lists, in what order and with which actions, and then how
 * the host's notice is translated. Both tests go through buildSubmissionQueueView, with plain
 * snapshots as input.
 */
import { expect, it } from "vitest";
import { setLanguage } from "../../texts/texts.ts";
import { moment, submission } from "../session-records.fixture.ts";
import { buildSubmissionQueueView } from "./submission-queue-view.ts";

it("shows the prompts that wait, in the order in which they will be worked on", () => {
  const steeringMessage = { turnMessageId: "turn-a", afterSequence: 1, submittedAt: moment(0) };
  // "first" leads despite its enqueue sequence of 9, because it steers. "resumable" has an
  // operation but no turn and still waits, while "begun" has both and is left out. "steered" is
  // left out for its steering message.
  const items = [
    submission({ submissionId: "second", enqueueSequence: 2 }),
    submission({ submissionId: "resumable", enqueueSequence: 3, status: "paused", operationId: "operation-1" }),
    submission({ submissionId: "begun", status: "paused", operationId: "operation-1", turnMessageId: "turn-a" }),
    submission({ submissionId: "running", status: "running" }),
    submission({ submissionId: "steered", status: "steering", steeringMessage }),
    submission({ submissionId: "first", enqueueSequence: 9, deliveryMode: "steer", steerSequence: 1 }),
  ];
  const view = buildSubmissionQueueView({ items, activeSlotCount: 1, maxActiveSlots: 4, notice: null });
  // "resumable" is listed although it isn't mutable, so all its flags are false: being shown
  // doesn't imply that a prompt can be changed.
  expect(view.items.map((item) => [item.submissionId, item.canSteer, item.canUnsteer, item.canEdit])).toEqual([
    ["first", false, true, true],
    ["second", true, false, true],
    ["resumable", false, false, false],
  ]);
});

it("gives the notice in the page's language, and none beside an empty queue", () => {
  const noticeFor = (notice: string, items = [submission()]) =>
    buildSubmissionQueueView({ items, activeSlotCount: 0, maxActiveSlots: 4, notice }).notice;
  // The language is state shared by the whole page, so each expectation depends on the call before
  // it.
  setLanguage("en-US");
  expect(noticeFor("正在重试压缩上下文")).toBe("Compacting the context again");
  expect(noticeFor("Something new")).toBe("Something new");
  // The same notice that was translated above gives null once no prompt waits.
  expect(noticeFor("正在重试压缩上下文", [])).toBeNull();
  setLanguage("zh-CN");
  // Must equal the host's wording to the letter, or the notice would come back untranslated.
  const differentExpert =
    "A different expert is selected. This prompt stays queued as a separate follow-up after the current turn.";
  expect(noticeFor(differentExpert)).toMatch(/^已选择其他专家/);
});
