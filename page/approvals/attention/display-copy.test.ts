/*
 * Checks that a message which repeats one name on both sides of the dot is shortened to that name,
 * while one with differing parts stays whole.
 */
import { expect, test } from "vitest";
import type { TaskAttentionRecord } from "../../../shared/attention/records.ts";
import { displayCopy } from "./display-copy.ts";

test("a film whose one episode has its name is named once", () => {
  const target = { kind: "prompt-drama-result", projectId: "p", episodeId: "e", productionId: "f" };
  // The cast allows a record with only the fields this test needs.
  const record = { target, status: "completed", message: "One Ember · One Ember" } as unknown as TaskAttentionRecord;
  expect(displayCopy(record)).toMatchObject({ message: "One Ember" });
  expect(displayCopy({ ...record, message: "One Ember · 本集 · 镜头 2" }).message).toBe("One Ember · 本集 · 镜头 2");
});
