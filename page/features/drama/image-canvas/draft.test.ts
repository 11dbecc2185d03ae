/*
 * Checks how new nodes are placed and how a CanvasDraft keeps the user's edits apart from what the
 * host answers. The drafts are built from a fixture project, and a one-method API stands for the
 * host, so each test decides when and how a save ends.
 */
import { expect, test } from "vitest";
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { CanvasDraft } from "./draft.ts";
import type { ImageCanvasApi } from "./image-canvas.ts";
import { newImageNode, templateNodes } from "./new-node.ts";

const projectWith = (...nodes: DramaCanvasNode[]): DramaProjectDocument =>
  quickFilm({ canvas: { schemaVersion: 1, nodes, viewport: { x: 0, y: 0, zoom: 1 } } });

/**
 * The fixed id replaces the generated one, so that two calls describe the same node; the changes
 * come last and win.
 */
const node = (changes: Partial<DramaCanvasNode> = {}): DramaCanvasNode => ({
  ...newImageNode({ index: 0, title: "主体", role: "subject", prompt: "旧" }, { preferredModel: null }),
  ...{ id: "a", ...changes },
});

const saving = (save: ImageCanvasApi["savePromptCorvantaDramaCanvas"]) =>
  ({ savePromptCorvantaDramaCanvas: save }) as ImageCanvasApi;

test("the templates and whatever follows them take their places in three columns", () => {
  const options = { ratio: "16:9", preferredModel: "gpt-image-2.5-flare" } as const;
  const nodes = [...templateNodes(), { index: 3, title: "", role: "subject", prompt: "" }].map((template) =>
    newImageNode(template, options),
  );
  // The fourth node, index 3, starts a second row: 28 + 770 = 798. The steps of 348 and 770 equal
  // the CARD size in board.ts.
  const places = [
    [28, 28],
    [376, 28],
    [724, 28],
    [28, 798],
  ];
  expect(nodes.map(({ x, y }) => [x, y])).toEqual(places);
  expect(nodes[0]).toMatchObject({ aspectRatio: "16:9", imageModel: "gpt-image-2.5-flare-c", resolution: "4K" });
  expect(new Set(nodes.map(({ id }) => id)).size).toBe(4);
});

test("what is typed during a save stays, and stays unsaved, while the node's run follows the host", async () => {
  const draft = new CanvasDraft(projectWith(node()));
  draft.edit("a", { prompt: "新" });
  // Holds the save open, so that an edit can fall between its request and its answer.
  const answer = Promise.withResolvers<DramaProjectDocument>();
  const isBefore = draft.beforeSaves();
  const save = draft.save(saving(() => answer.promise));
  // False at once, since save() counts itself before it first waits.
  expect(isBefore()).toBe(false);
  draft.edit("a", { prompt: "更新" });
  // The answer carries the prompt as it was sent. merge() takes only the run from it, and the edit
  // count, 1 when the save began and 2 by now, keeps the draft unsaved.
  answer.resolve(projectWith(node({ prompt: "新", status: "queued", jobId: "job" })));
  await save;
  expect([draft.node("a"), draft.isDirty]).toMatchObject([{ prompt: "更新", status: "queued", jobId: "job" }, true]);

  // No edit comes in between this time, so the save clears the mark, and the merge after it
  // doesn't set it again.
  await draft.save(saving(async ({ canvas }) => projectWith(...canvas.nodes)));
  draft.merge(projectWith(node({ status: "failed", errorMessage: "余额不足" })));
  expect([draft.node("a"), draft.isDirty]).toMatchObject([{ status: "failed", errorMessage: "余额不足" }, false]);
});

test("a refused save keeps the draft unsaved, and a removed node leaves the others' references", async () => {
  const draft = new CanvasDraft(projectWith(node(), node({ id: "b", referenceNodeIds: ["a"] })));
  draft.remove("a");
  // The rejection reaches the caller before anything is merged or marked as saved.
  await expect(draft.save(saving(() => Promise.reject(new Error("refused"))))).rejects.toThrow("refused");
  expect([draft.isDirty, draft.nodes]).toMatchObject([true, [{ id: "b", referenceNodeIds: [] }]]);
});

test("a node that is ordered anew has no earlier order, and those that refer to it follow", () => {
  const velmoraImageTask = { logicalTaskId: "", batchId: "", ownerId: "" };
  const failed = node({ status: "failed", jobId: "job", errorMessage: "?", velmoraImageTask });
  const draft = new CanvasDraft(projectWith(failed, node({ id: "b", referenceNodeIds: ["a"] })));
  const id = draft.renew("a");
  // The renewed node keeps its position in the list, but loses its job, task and error.
  expect(draft.nodes[0]).toEqual({ ...node({ id }), status: "draft" });
  expect([draft.node("a"), draft.node("b")?.referenceNodeIds]).toEqual([undefined, [id]]);
});
