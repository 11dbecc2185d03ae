/*
 * Drives the whole overview in a browser, with only the save call of the host faked. The tests
 * type a note, leave by different ways (Escape, the dialog, a button that leads on, removal by the
 * studio) and check which callbacks ran and whether the note was saved, kept or given up.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { DramaSettlementSave } from "../../../../shared/drama/requests.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { openDramaSettlement, type SettlementApi } from "./overview.ts";

beforeEach(() => {
  // find takes the first match in the document, so an overview left by an earlier test would be
  // found instead of the new one.
  document.body.replaceChildren();
  localStorage.clear();
});

/**
 * A mark may carry a value, as in "module=lighting". Despite the type the result is null when
 * nothing matches, which the test of Escape relies on.
 */
const find = (mark: string) => document.querySelector<HTMLElement>(`[data-drama-settlement-${mark}]`)!;

function open() {
  const project = quickFilm();
  const save = vi.fn(async ({ notes }: DramaSettlementSave) => ({
    project: { ...project, settlement: { schemaVersion: 1 as const, savedAt: "", notes } },
  }));
  const calls = { onProject: vi.fn(), onContinue: vi.fn(), onEditShot: vi.fn(), onClose: vi.fn() };
  const remove = openDramaSettlement({
    container: document.body,
    project,
    episodeId: "episode-1",
    api: { savePromptCorvantaDramaSettlement: save } as Partial<SettlementApi> as SettlementApi,
    images: { address: async () => "", drop() {} },
    ...calls,
  });
  return { save, remove, ...calls };
}

/**
 * Leaves the drawer open, so the first Escape afterwards only closes the drawer.
 */
async function typeNote(section: string, text: string): Promise<void> {
  await userEvent.click(find(`module=${section}`));
  await userEvent.type(find(`note=${section}`), text);
}

test("Escape leads back layer by layer, and nobody loses a note on the way out", async () => {
  const { save, onClose } = open();
  await typeNote("lighting", "逆光");
  await userEvent.keyboard("{Escape}");
  expect([find("drawer"), document.activeElement]).toEqual([null, find("module=lighting")]);
  expect(find("placeholder=lighting").hidden).toBe(true);
  // With the drawer closed this one leaves the overview, and the unsaved note brings up the dialog
  // first.
  await userEvent.keyboard("{Escape}");
  await userEvent.click(find("confirm"));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(save.mock.calls).toEqual([[{ projectId: "film", episodeId: "episode-1", notes: { lighting: "逆光" } }]]);
});

test("a note that the end of the application has cut off is there again, until it is saved or given up", async () => {
  open();
  await typeNote("lighting", "逆光");
  // Takes the elements away without calling remove, so nothing is saved and only the kept text can
  // bring the note back.
  document.body.replaceChildren();
  const { onClose } = open();
  await userEvent.click(find("module=lighting"));
  expect((find("note=lighting") as HTMLTextAreaElement).value).toBe("逆光");
  await userEvent.keyboard("{Escape}{Escape}");
  await userEvent.click(find("discard"));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  open();
  await userEvent.click(find("module=lighting"));
  expect((find("note=lighting") as HTMLTextAreaElement).value).toBe("");
});

test("one save leads on at a time; a refused one keeps the notes and says why", async () => {
  const { save, onContinue, onEditShot, onClose } = open();
  await typeNote("lighting", "逆光");
  await userEvent.keyboard("{Escape}");
  save.mockRejectedValueOnce(new Error("短剧项目不存在"));
  find("generate").click();
  // Comes while the first save is still under way, when the overview is busy, so it neither saves
  // nor leads on.
  find("edit-shot=shot-2").click();
  await vi.waitFor(() => expect(document.body.textContent).toContain("短剧项目不存在"));
  expect([save.mock.calls.length, find("module=lighting").textContent]).toEqual([1, expect.stringContaining("逆光")]);
  find("edit-shot=shot-2").click();
  await vi.waitFor(() => expect(onEditShot).toHaveBeenCalledWith(expect.anything(), "shot-2"));
  // Leading on removes the overview without onClose, which is for a user who leaves it.
  expect([onContinue.mock.calls.length, onClose.mock.calls.length, document.body.childElementCount]).toEqual([0, 0, 0]);
});

test("notes outlast a studio that shows something else, unless the user gave them up", async () => {
  const { save, remove, onProject, onClose } = open();
  await typeNote("lighting", "逆光");
  remove();
  // The second call finds the overview already removed and does nothing, so the note is saved
  // once.
  remove();
  await vi.waitFor(() => expect(onProject).toHaveBeenCalledOnce());
  expect([save.mock.lastCall![0].notes, onClose.mock.calls.length]).toEqual([{ lighting: "逆光" }, 0]);

  const next = open();
  await typeNote("lighting", "逆光");
  await userEvent.keyboard("{Escape}{Escape}");
  await userEvent.click(find("discard"));
  await vi.waitFor(() => expect(next.onClose).toHaveBeenCalledOnce());
  // Discarding has already removed the overview, so there is nothing left for this call to save.
  next.remove();
  expect(next.save).not.toHaveBeenCalled();
});
