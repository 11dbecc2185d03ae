/*
 * Draws the project picker on a fake page and reads the order of its rows. The search ignores
 * letter case, so both folders match, and listing "site" first lets the test tell a real
 * reordering from the given order.
 */
import { expect, test } from "vitest";
import { el } from "../../shell/elements.ts";
import { bootstrapData, openPage } from "../../shell/fake-bridge.fixture.ts";
import { state } from "../../shell/state.ts";
import { renderWelcomeProjectPicker } from "./project-picker.ts";

test("of two folders whose names differ in letter case, the one that was typed comes first", () => {
  openPage({});
  const recentProjects = ["site", "Site"].map((name) => ({ name, path: `/${name}` }));
  // Rows exist only for a pending thread with its menu open, so both flags are needed.
  Object.assign(state, {
    bootstrap: bootstrapData({ recentProjects }),
    welcomeThreadPending: true,
    welcomeProjectPickerOpen: true,
    welcomeProjectPickerQuery: "Site",
  });
  renderWelcomeProjectPicker();
  const names = [...el.welcomeProjectPicker.querySelectorAll("[role=group] > button")].map((row) =>
    row.textContent.trim(),
  );
  expect(names).toEqual(["Site", "site"]);
});
