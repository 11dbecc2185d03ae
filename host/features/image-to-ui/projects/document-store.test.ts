/*
 * Runs the document store against real temporary folders, so that the guards on paths, links and
 * damaged files meet an actual file system. The tests build a history through the public methods,
 * sometimes change the folder directly with Node's file functions, and then check what the store
 * returns or which error code it throws. Where a result must come from disk and not from memory, a
 * second store is opened on the same folder.
 */
import { readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ImageToUiGeneration } from "../../../../shared/image-to-ui/documents.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { ImageToUiStore } from "./document-store.ts";

const page = (text = "Hello") => `<!doctype html><html><body>${text}</body></html>`;
const missingId = "00000000-0000-4000-8000-000000000000";
const group = "11111111-1111-4111-8111-111111111111";
const generation: ImageToUiGeneration = { stack: "html_css", inputMode: "text", prompt: "A shop", inputIds: [] };
/**
 * Turns a call into one comparable value: the code of what it threw, or "done" if it threw
 * nothing. A test can so expect success and refusal in the same form.
 */
const codeOf = (act: () => unknown): unknown => {
  try {
    act();
  } catch (error) {
    return (error as { code: string }).code;
  }
  return "done";
};

test("a saved page keeps what its generation was asked for, and the next start finds the whole history", () => {
  const folder = createTestFolder();
  const store = new ImageToUiStore(folder);
  // The spaces around the title are deliberate: a new generation trims it, so the list below shows
  // "Shop".
  const made = store.recordGeneration(" Shop ", page(), generation);
  const saved = store.saveRevision({ documentId: made.id, parentRevisionId: made.revisions[0]!.id, html: page("New") });
  // The manual save passes no generation. The store takes it over from the parent revision.
  expect(saved.revisions[1]).toMatchObject({ source: "manual", generation });
  // What file managers leave behind, and the remnant of a killed write.
  for (const name of [".DS_Store", "Thumbs.db", `${made.id}.json.${group}.tmp`]) {
    writeFileSync(join(folder, "documents", name), "");
  }
  // A new store remembers nothing yet, so all that follows is read from the files.
  const next = new ImageToUiStore(folder);
  expect(next.read(made.id)).toEqual(saved);
  expect(next.list()).toMatchObject([{ id: made.id, title: "Shop", revisionCount: 2 }]);
  expect(readFileSync(next.materializeRevision(made.id, saved.revisions[1]!.id), "utf8")).toBe(page("New"));
});

test("the list follows files that change behind its back", () => {
  const folder = createTestFolder();
  const [store, other] = [new ImageToUiStore(folder), new ImageToUiStore(folder)];
  const { id, revisions } = store.importHtml("Page", page());
  // Fills what the store remembers of the file. Without this call the last list would read the
  // file for the first time and prove nothing about noticing a change.
  store.list();
  other.saveRevision({ documentId: id, parentRevisionId: revisions[0]!.id, html: page("Other") });
  expect(store.list()).toMatchObject([{ revisionCount: 2 }]);
});

test("a damaged project hides no other, and its uploads are kept", () => {
  const folder = createTestFolder();
  const store = new ImageToUiStore(folder);
  const { id } = store.importHtml("Whole", page());
  writeFileSync(join(folder, "documents", "notes.txt"), "");
  // The JSON breaks off in the middle, so parsing fails, but the quoted upload id can still be
  // found in the raw text.
  writeFileSync(join(folder, "documents", `${missingId}.json`), `{"inputIds":["${group}"],"html":"<!doc`);
  const listed = store.list();
  // The whole project and the damaged one; notes.txt doesn't count as a document.
  expect(listed).toHaveLength(2);
  expect(listed).toContainEqual(expect.objectContaining({ id, title: "Whole" }));
  expect(listed).toContainEqual(expect.objectContaining({ id: missingId, isDamaged: true }));
  expect(store.inputIds()).toContain(group);
  expect(codeOf(() => store.read(missingId))).toBe("storage_error");
});

test("two alternatives of a first generation are both roots, and a third is refused", () => {
  const store = new ImageToUiStore(createTestFolder());
  const alternative = (variant: "A" | "B") => ({ ...generation, variant, variantGroup: group });
  const { id } = store.recordGeneration("Shop", page("A"), alternative("A"));
  const root = { documentId: id, parentRevisionId: null };
  // With a parent given, the title isn't looked at, so it may be empty here.
  const record = (variant: "A" | "B") => store.recordGeneration("", page(variant), alternative(variant), root);
  // The existing root is already variant A of this group, so another A finds no place, while B
  // does.
  expect(codeOf(() => record("A"))).toBe("stale_revision");
  expect(record("B").revisions.map(({ parentId }) => parentId)).toEqual([null, null]);
  expect(store.read(id).revisionCount).toBe(2);
});

// Each row holds a name, the expected code and the act. In the row of the large page, "é" takes
// two bytes in UTF-8, so 5,000,000 characters make 10,000,000 bytes.
test.each([
  ["a title with spaces around it", "invalid_request", (store: ImageToUiStore) => store.importHtml(" a", page())],
  ["a text that is no page", "invalid_request", (store: ImageToUiStore) => store.importHtml("a", "hello")],
  [
    "a page that is too large",
    "limit_exceeded",
    (store: ImageToUiStore) => store.importHtml("a", page("é".repeat(5e6))),
  ],
  ["an unknown document", "not_found", (store: ImageToUiStore) => store.read(missingId)],
  ["a path for an id", "invalid_request", (store: ImageToUiStore) => store.read("../jobs")],
  [
    "a parent that isn't in the history",
    "stale_revision",
    (store: ImageToUiStore) => {
      const { id } = store.importHtml("a", page());
      store.saveRevision({ documentId: id, parentRevisionId: missingId, html: page() });
    },
  ],
])("refuses %s", (_, code, act) => {
  expect(codeOf(() => act(new ImageToUiStore(createTestFolder())))).toBe(code);
});

test("nothing is read or written through a link, or under another document's name", { tags: "posix" }, () => {
  const folder = createTestFolder();
  const store = new ImageToUiStore(folder);
  const { id } = store.importHtml("Page", page());
  const file = (name: string) => join(folder, "documents", `${name}.json`);
  // The content stays valid, but the id inside no longer matches the file name.
  renameSync(file(id), file(missingId));
  expect(codeOf(() => store.read(missingId))).toBe("storage_error");
  // The link leads to a document that does hold this id, so the comparison of ids would pass. Only
  // the check for links can refuse it.
  symlinkSync(file(missingId), file(id));
  expect(codeOf(() => store.read(id))).toBe("storage_error");
  renameSync(join(folder, "documents"), join(folder, "elsewhere"));
  symlinkSync(join(folder, "elsewhere"), join(folder, "documents"));
  expect(codeOf(() => store.importHtml("Page", page()))).toBe("storage_error");
  // The two entries are the moved file and the link from above. A third would mean that the import
  // wrote through the linked folder.
  expect(readdirSync(join(folder, "elsewhere"))).toHaveLength(2);
});

test("a full history is noticed before a generation is paid for", () => {
  const store = new ImageToUiStore(createTestFolder());
  let { id, revisions } = store.importHtml("Page", page());
  const parent = { documentId: id, parentRevisionId: revisions[0]!.id };
  // Every revision names the first as its parent, which is allowed: a parent must be in the
  // history, but needn't be its latest revision.
  while (revisions.length < 99) ({ id, revisions } = store.saveRevision({ ...parent, html: page() }));
  expect(codeOf(() => store.requireRoom(1, parent))).toBe("done");
  expect(codeOf(() => store.requireRoom(2, parent))).toBe("limit_exceeded");
});
