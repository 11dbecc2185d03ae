/*
 * Checks in a real browser how summaries take turns, when a corrected one may be replaced, and
 * that an unsaved text survives. The host is faked with just the calls that each test reaches, so
 * a new call in the code under test needs its counterpart here. Two tests drive `summarizeInTurn`
 * directly, one the mounted panel and one the review dialog alone. Buttons and fields are found by
 * their Chinese labels.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { PanelServices } from "../../panel.ts";
import { Assistant } from "../assistant.ts";
import { mount } from "../panel.ts";
import { reviewMeetingSummary } from "./review-dialog.ts";
import { summarizeInTurn } from "./run-summary.ts";

// Two tests end with the review still open. Its field would otherwise be found by the next test's
// query as well.
afterEach(() => document.body.replaceChildren());

// "one" takes the turn at once; "two" and "three" wait on the same promise and wake together.
// "two" then takes the turn, and "three" must check again and wait once more, which is why
// `summarizeInTurn` loops.
test("a meeting that ends while another one is being summarised gets its summary after that", async () => {
  const first = Promise.withResolvers<{ ok: boolean; error: string }>();
  const asked: string[] = [];
  const api = {
    meetingSummarize: ({ meetingDir }: { meetingDir: string }) => {
      asked.push(meetingDir);
      // All three calls share this promise, so once it is resolved the later ones are answered
      // immediately.
      return first.promise;
    },
    meetingLibraryList: async () => ({ ok: true, entries: [] }),
  };
  const assistant = new Assistant({ api, preflights: {} } as unknown as PanelServices, () => {});
  const all = ["one", "two", "three"].map((meetingDir) => summarizeInTurn(assistant, meetingDir));
  // Polled because the host is asked only after some awaited steps.
  await expect.poll(() => asked).toEqual(["one"]);
  expect(assistant.library.isBusy("three")).toBe(true);
  // A failure has to pass the turn on just as a success does.
  first.resolve({ ok: false, error: "offline" });
  await Promise.all(all);
  expect(asked).toEqual(["one", "two", "three"]);
});

test("a meeting whose turn comes when nobody can be asked about its corrected summary keeps it, and is free", async () => {
  const first = Promise.withResolvers<{ ok: boolean; error: string }>();
  const api = {
    meetingSummarize: vi.fn(() => first.promise),
    // The list is read again after "one" has ended. From it "two" gets its `sourceId`, without
    // which no saved summary would be looked up and no consent needed.
    meetingLibraryList: async () => ({
      ok: true,
      entries: [{ meetingDir: "two", name: "two", startedAt: "2026-03-14T09:00:00.000Z", sourceId: "s" }],
    }),
    meetingSummaryRead: async () => ({ ok: true, sourceId: "s", content: "Corrected", isEdited: true }),
  };
  // The signal is aborted from the start, so the question can't be answered and counts as a
  // refusal.
  const services = { api, preflights: {}, whileShown: () => AbortSignal.abort() } as unknown as PanelServices;
  const assistant = new Assistant(services, () => {});
  const both = ["one", "two"].map((meetingDir) => summarizeInTurn(assistant, meetingDir));
  await expect.poll(() => assistant.library.isBusy("two")).toBe(true);
  first.resolve({ ok: false, error: "offline" });
  await Promise.all(both);
  // The single call is the one for "one". "two" was never sent, and its waiting note is gone.
  expect([api.meetingSummarize.mock.calls.length, assistant.library.isBusy("two")]).toEqual([1, false]);
});

test("a summary that the user has corrected is written anew only with their consent", async () => {
  const root = document.body.appendChild(document.createElement("div"));
  const entry = { meetingDir: "/meetings/weekly", name: "weekly", startedAt: "2026-03-14T09:00:00.000Z" };
  const facts = { durationMs: 0, sizeBytes: 1, mimeType: "audio/wav", segmentFiles: [], kbImported: false };
  const meetingSummarize = vi.fn(async () => ({ ok: true, sourceId: "s", content: "New" }));
  const panel = mount(root, {
    api: {
      onMeetingTranscribeProgress() {},
      onMeetingSaveAndStop() {},
      onLlmWikiPromotionEnd() {},
      getMeetingMediaPermissions: async () => ({ microphone: "granted", screen: "granted" }),
      meetingLibraryList: async () => ({
        ok: true,
        entries: [{ ...entry, ...facts, hasTranscript: true, summarized: true, sourceId: "s" }],
      }),
      meetingSummaryRead: async () => ({ ok: true, sourceId: "s", content: "Corrected", isEdited: true }),
      meetingSummarize,
    },
    addWindowBarPlace: () => document.createElement("div"),
    accountChanged: { on() {} },
    preflights: {},
    // This signal is never aborted, so the question stays until a button is clicked.
    whileShown: () => new AbortController().signal,
  } as unknown as PanelServices);
  // Opening the panel loads the list, which brings the button clicked below.
  panel.show?.();

  // Names match by substring unless `exact` is set, and this one is also part of the label of the
  // replace button in the question.
  const again = page.getByRole("button", { name: "重新总结", exact: true });
  await again.click();
  await page.getByRole("button", { name: "保留现有总结" }).click();
  expect(meetingSummarize).not.toHaveBeenCalled();
  await again.click();
  await page.getByRole("button", { name: "替换并重新总结" }).click();
  await expect.element(page.getByLabelText("会议总结", { exact: true })).toHaveValue("New");
});

test("a summary that can't be saved can be left, and its text comes back", async () => {
  const api = { meetingSummarySave: async () => ({ ok: false, error: "disk full" }) } as unknown as CorvantaApi;
  const open = () => reviewMeetingSummary(api, { sourceId: "s", content: "Model's" }, "weekly");
  const field = page.getByLabelText("会议总结", { exact: true });
  const later = page.getByRole("button", { name: "稍后处理" });
  // Not awaited yet: the promise settles only when the dialog has been left.
  const left = open();
  await field.fill("Mine");
  await later.click();
  await expect.element(page.getByText(/disk full/)).toBeVisible();
  // The first click failed to save and kept the dialog open. The second leaves without a save,
  // although the host would still refuse one.
  await later.click();
  expect((await left).action).toBe("later");
  void open();
  // `open` passes "Model's" again, so "Mine" can only come from the kept edit under the same
  // `sourceId`.
  await expect.element(field).toHaveValue("Mine");
});
