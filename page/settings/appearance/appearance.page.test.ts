/*
 * Runs the appearance section in a browser against a mocked host call. A font size is checked
 * where it surfaces: in the field, in the call to the host and in the custom properties on the
 * root element. Controls are found by their Chinese labels, so the tests rely on the section being
 * drawn in Chinese.
 */
import { expect, test, vi } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import {
  createDefaultDesktopPreferences,
  type DesktopPreferencesChange,
  mergeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import { mountSection } from "../settings-page.fixture.ts";
import { createAppearanceSettings } from "./appearance-controls.ts";

const shownSize = (name: string) => document.documentElement.style.getPropertyValue(`--${name}-font-size`);
const sizeField = () => screen.getByRole("spinbutton", { name: "界面字号" });
/**
 * Merges each change into fresh defaults, so an answer holds nothing of earlier changes.
 */
const store = async (change: DesktopPreferencesChange) =>
  mergeDesktopPreferences(createDefaultDesktopPreferences(), change);

// 20 is cut to 16 and 5 is raised to 11. The code size stays 2 below, so 12 gives 10px.
test.each([
  ["12", 12],
  ["20", 16],
  ["5", 11],
])("typing %s saves the size %i, and the code size follows", async (typed, size) => {
  const updateDesktopPreferences = vi.fn(store);
  mountSection(createAppearanceSettings, { updateDesktopPreferences });
  // The triple click selects the old number, so that typing replaces it. Enter ends the edit, and
  // only that may reach the host: the keystrokes before it just preview.
  await userEvent.tripleClick(sizeField());
  await userEvent.keyboard(`${typed}{Enter}`);
  await expect.element(sizeField()).toHaveValue(size);
  expect(updateDesktopPreferences).toHaveBeenCalledExactlyOnceWith({ uiFontSize: size });
  expect([shownSize("ui"), shownSize("code")]).toEqual([`${size}px`, `${size - 2}px`]);
});

test("a refused change springs back without taking the next one along", async () => {
  const refusal = Promise.withResolvers<never>();
  // Only the first call gets the pending promise; later ones fall through to `store`.
  const updateDesktopPreferences = vi.fn(store).mockReturnValueOnce(refusal.promise);
  const { state } = mountSection(createAppearanceSettings, { updateDesktopPreferences });
  await screen.getByRole("button", { name: "增大界面字号" }).click();
  await screen.getByRole("radio", { name: "浅色" }).click();
  // The preview already shows 15 while the stored size is still 14. The theme change has been
  // clicked too, yet the host has had one call: the second write waits for the first to settle.
  expect([shownSize("ui"), state.preferences.uiFontSize]).toEqual(["15px", 14]);
  expect(updateDesktopPreferences).toHaveBeenCalledOnce();

  refusal.reject(new Error("disk full"));
  await expect.element(sizeField()).toHaveValue(14);
  expect([shownSize("ui"), document.documentElement.dataset.theme]).toEqual(["14px", "light"]);
});
