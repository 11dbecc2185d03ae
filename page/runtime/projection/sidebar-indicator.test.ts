/*
 * Puts four states through the mark function, each as unread and then as read, and compares the
 * resulting pairs in one table.
 */
import { expect, it } from "vitest";
import { sidebarThreadIndicator } from "./sidebar-indicator.ts";

it("marks work and requests always, and an outcome only until it was read", () => {
  const marks = (["verifying", "awaiting_approval", "failed", "paused"] as const).map((state) => [
    sidebarThreadIndicator(state, true),
    sidebarThreadIndicator(state, false),
  ]);
  expect(marks).toEqual([
    ["running", "running"],
    ["approval", "approval"],
    ["warning", null],
    ["unread", null],
  ]);
});
