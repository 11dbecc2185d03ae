/*
 * Holds stored submissions and queues to their schemas, and prompts to their working order. One
 * valid submission and one valid queue are the bases, and table rows override a few members, so
 * the verdict hangs on the override. A single submission is only judged true or false, while a
 * queue comes back as a stripped copy or as null.
 */
import { expect, test } from "vitest";
import { isSessionSubmissionSnapshot, sanitizeSessionQueueSnapshot } from "./submission.ts";
import { compareSubmissionPriority } from "./submission-rules.ts";

const at = "2026-01-01T08:00:00.000Z";
const attachment = {
  id: "a",
  name: "plan.pdf",
  path: "/w/plan.pdf",
  kind: "file",
  source: "drop",
  mimeType: null,
  size: 0,
};
const review = { id: "r", sessionId: "thread", kind: "content_review", editableText: "Draft" };
const article = { proposalId: "p", articleId: "a" };

/**
 * The change is spread last and wins even with undefined: a turnMessageId of undefined replaces
 * the null, and the schema takes null there but no missing value.
 */
const submission = (change: object = {}) => ({
  submissionId: "one",
  sessionId: "thread",
  prompt: "Build it",
  displayPrompt: "",
  attachments: [],
  deliveryMode: "follow_up",
  status: "queued",
  revision: 1,
  enqueueSequence: 1,
  steerSequence: null,
  parentOperationId: null,
  operationId: null,
  turnMessageId: null,
  createdAt: at,
  updatedAt: at,
  undoExpiresAt: null,
  ...change,
});

// Another session's prompt passes the schema and fails at the guard's comparison of ids; another
// session's review already fails in the schema. The batch is an empty tuple, so [] passes and one
// article doesn't.
test.each([
  ["a plain prompt", {}, true],
  ["a blank prompt", { prompt: " \n" }, false],
  ["a blank prompt with an attachment", { prompt: " ", attachments: [attachment] }, true],
  ["an attachment of negative size", { attachments: [{ ...attachment, size: -1 }] }, false],
  ["another session's prompt", { sessionId: "other" }, false],
  ["a missing turn", { turnMessageId: undefined }, false],
  ["a member of a later version", { mood: "calm" }, true],
  ["an unknown status", { status: "lost" }, false],
  ["the answer to a review", { reviewContinuation: review }, true],
  ["the answer to another session's review", { reviewContinuation: { ...review, sessionId: "other" } }, false],
  ["a review text that is too long", { reviewContinuation: { ...review, editableText: "x".repeat(200_001) } }, false],
  [
    "the answer to an article's proposal",
    { reviewContinuation: { ...review, kind: "kb_write", knowledgeBase: { ...article, batch: [], title: "T" } } },
    true,
  ],
  [
    "the answer to a batch of articles",
    { reviewContinuation: { ...review, kind: "kb_write", knowledgeBase: { ...article, batch: [article] } } },
    false,
  ],
  ["a route without its protocol", { frozenRoute: { providerId: "p", model: "m" } }, false],
])("judges %s", (_, change, accepted) => {
  expect(isSessionSubmissionSnapshot(submission(change), "thread")).toBe(accepted);
});

const running = { submissionId: "two", status: "running", operationId: "o", turnMessageId: "t" };
/**
 * The count includes the prompt at work: queued and running make 2, completed adds nothing.
 */
const queue = (change: object = {}) => ({
  sessionId: "thread",
  revision: 4,
  items: [submission(), submission(running), submission({ submissionId: "three", status: "completed" })],
  activeSubmissionId: "two",
  queuedCount: 2,
  notice: null,
  ...change,
});

test("a stored queue comes back without members that aren't its own", () => {
  expect(sanitizeSessionQueueSnapshot({ ...queue(), colour: "red" }, "thread")).toEqual(queue());
});

// Rows that swap the items keep two active ones, so the count of 2 still holds and a different
// rule must refuse them. The doubled prompt is only queued, hence its null activeSubmissionId.
test.each([
  ["of another session", { sessionId: "other" }],
  ["with a wrong count", { queuedCount: 3 }],
  ["that names another active prompt", { activeSubmissionId: "one" }],
  ["that names no active prompt", { activeSubmissionId: null }],
  ["with one prompt twice", { items: [submission(), submission()], activeSubmissionId: null }],
  ["with two prompts at work", { items: [submission(running), submission({ ...running, submissionId: "four" })] }],
  ["with a broken prompt", { items: [submission({ revision: -1 }), submission(running)] }],
])("refuses a stored queue %s", (_, change) => {
  expect(sanitizeSessionQueueSnapshot(queue(change), "thread")).toBeNull();
});

test("orders by hand before steering before arrival", () => {
  // Without a queueOrder an item ranks behind those placed by hand.
  const item = (enqueueSequence: number, change: object = {}) =>
    ({ enqueueSequence, deliveryMode: "follow_up", steerSequence: null, ...change }) as const;
  const steered = { deliveryMode: "steer" } as const;
  const items = [
    item(1),
    item(2),
    item(3, steered),
    item(4, { ...steered, steerSequence: 2 }),
    item(5, { ...steered, steerSequence: 1 }),
    item(6, { queueOrder: 1 }),
    item(7, { queueOrder: 0 }),
  ];
  // Place 0 puts 7 before 6; steering rank 1 puts 5 before 4, and 3 has no rank, so it ends the
  // steering prompts; 1 and 2 keep their arrival order.
  expect(items.sort(compareSubmissionPriority).map((one) => one.enqueueSequence)).toEqual([7, 6, 5, 4, 3, 1, 2]);
});
