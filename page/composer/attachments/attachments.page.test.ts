/*
 * Runs the attachment code in a real browser page against a faked host, from drops, pastes and the
 * file picker to the draft and its chips. Each test opens a composer first, replacing just the
 * host calls that it cares about. The results are read from the shared page state and from the
 * DOM, so tests that look at chips have to render before.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { el } from "../../shell/elements.ts";
import { storedSession } from "../../shell/fake-bridge.fixture.ts";
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { applySessionView } from "../../shell/threads/session-view.ts";
import { attachment, openComposer } from "../composer.fixture.ts";
import { getComposerText } from "../editing/composer-text.ts";
import {
  handlePickComposerAttachments,
  mergeComposerAttachments,
  receiveComposerAttachments,
} from "./attachment-list.ts";
import { attachmentsFromDataTransfer } from "./attachment-records.ts";

const paths = () => state.composerAttachments.map(({ path }) => path);

/**
 * The files hold three bytes each and have no type; a test that needs an empty one adds it itself.
 */
function transfer(files: string[], text?: string): DataTransfer {
  const data = new DataTransfer();
  for (const name of files) data.items.add(new File(["abc"], name));
  if (text) data.setData("text/plain", text);
  return data;
}

test("a file is attached once, and the draft counts as changed only when something did", () => {
  openComposer();
  // The blank path is there to be dropped.
  mergeComposerAttachments([attachment("C:/a.txt"), attachment("C:/b.txt"), attachment(" ")]);
  // Differs from the first path in letter case and slashes, which on Windows still means the same
  // file. The later spelling wins, in the earlier one's place.
  mergeComposerAttachments([attachment("c:\\A.txt")]);
  expect(paths()).toEqual(["c:\\A.txt", "C:\\b.txt"]);
  const revision = generations.composerDraftRevision;
  mergeComposerAttachments([attachment("c:\\A.txt")]);
  expect(generations.composerDraftRevision).toBe(revision);
});

test("files of one name are told apart by their folders", () => {
  openComposer();
  mergeComposerAttachments(["/shop/march/report.xlsx", "/shop/april/report.xlsx"].map(attachment));
  render();
  const names = [...el.composerAttachmentList.querySelectorAll(".attachment-name")].map((name) => name.textContent);
  expect(names).toEqual(["march/report.xlsx", "april/report.xlsx"]);
});

test("a mixed drop keeps the files without a path, and one that the host can't resolve", async () => {
  const materializeComposerAttachments = vi.fn(async () => [attachment("/uploads/pathless.txt")]);
  openComposer({
    // An empty path is the host's answer for a file that isn't on disk, which sends it to the
    // upload.
    getPathForFile: async ({ name }) => (name === "on-disk.txt" ? "/disk/on-disk.txt" : ""),
    // The rejection forces the fallback that makes a record from the path alone.
    resolveComposerAttachments: () => Promise.reject(new Error("no access")),
    materializeComposerAttachments,
  });
  const dataTransfer = transfer(["on-disk.txt", "pathless.txt"]);
  el.conversationBody.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
  await eventually(() => expect(paths()).toEqual(["/disk/on-disk.txt", "/uploads/pathless.txt"]));
  // The bytes are the "abc" that transfer() wrote, and the file's empty type has become null.
  const upload = { name: "pathless.txt", mimeType: null, bytes: new Uint8Array([97, 98, 99]) };
  expect(materializeComposerAttachments).toHaveBeenCalledWith([upload], "drop");
});

test("writing goes on after files were chosen", async () => {
  openComposer({ pickComposerAttachments: async () => [attachment("/disk/a.txt")] });
  el.composerAttachButton.focus();
  await handlePickComposerAttachments();
  // These are real key presses, which go to whatever has the focus. The text can reach the
  // composer only if the focus has left the button.
  await userEvent.keyboard("Sum it up");
  expect([getComposerText(), ...paths()]).toEqual(["Sum it up", "/disk/a.txt"]);
});

test("an empty file that can't be uploaded is named", async () => {
  // Both files are without a path, so both take the way of the upload, where the check for empty
  // ones is made.
  openComposer({ getPathForFile: async () => "", materializeComposerAttachments: async () => [] });
  const data = transfer(["full.txt"]);
  data.items.add(new File([], "empty.txt"));
  await attachmentsFromDataTransfer(data, "drop");
  // The name must follow the colon directly, so the test also fails if full.txt is listed. Either
  // form of colon is accepted, as the page's language may be either.
  expect(document.querySelector(".toast:last-child")?.textContent).toMatch(/[:：] ?empty\.txt\s*$/);
});

test("only a drop that offers nothing at all falls back on the clipboard's files", async () => {
  openComposer({ readClipboardFileAttachments: async () => [attachment("/copied/secret.txt")] });
  // The sentence is no path, yet it is something offered, so the clipboard must not be asked.
  expect(await attachmentsFromDataTransfer(transfer([], "just a sentence"), "drop")).toEqual([]);
  expect(await attachmentsFromDataTransfer(transfer([]), "drop")).toHaveLength(1);
});

test("a pasted path is text when the clipboard holds no file", async () => {
  openComposer();
  // The same text in a drop would become an attachment; a paste has to leave it as writing.
  el.composer.dispatchEvent(
    new ClipboardEvent("paste", { clipboardData: transfer([], "C:\\a.txt"), cancelable: true }),
  );
  await eventually(() => expect(getComposerText()).toBe("C:\\a.txt"));
});

test("what arrives after a thread switch waits in the thread it was meant for, and so does a failure", async () => {
  openComposer();
  const [thread, other] = ["thread", "other"].map((id) => storedSession(id, { lifecycleState: "completed" }));
  applySessionView(thread!);
  mergeComposerAttachments([attachment("/early.txt")]);
  // Both start while the first thread is viewed and take its session as their own. Neither can
  // finish before the switch below, because that follows without an await.
  const transfers = [
    receiveComposerAttachments(async () => [attachment("/late.txt")], "late"),
    receiveComposerAttachments(() => Promise.reject(new Error("disk full")), "broken"),
  ];
  applySessionView(other!);
  await Promise.all(transfers);
  // The failure is not reported here, since its thread is out of view, and its chip doesn't keep
  // the list visible.
  expect([paths(), state.lastError, el.composerAttachmentList.hidden]).toEqual([[], null, true]);
  applySessionView(thread!);
  // Redraws the chips for the thread that is back in view.
  render();
  expect(paths()).toEqual(["/early.txt", "/late.txt"]);
  // The failed transfer was kept while the thread was away, so its chip returns under the label it
  // was given.
  expect(el.composerAttachmentList.querySelector(".is-error")?.textContent).toContain("broken");
});
