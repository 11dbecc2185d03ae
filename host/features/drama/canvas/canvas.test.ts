/*
 * Drives the canvas through a host with a scripted media gateway and checks what a node ends as
 * and how many orders were sent. The count of submissions stands for payments: most scenarios
 * interrupt a generation by a cancel, an edit, a failed download or a restart, and then click
 * again. The last tests cover what a save accepts from a page and how pictures are imported.
 */
import { randomBytes } from "node:crypto";
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { json } from "../../../../dev/gateway/answer.ts";
import { drawPicture } from "../../../../dev/gateway/media/drawing.ts";
import {
  type DramaCanvasDocument,
  type DramaCanvasNode,
  UNCONFIRMED_IMAGE,
} from "../../../../shared/drama/canvas-records.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { PROMPT_CORVANTA_REFERENCE_MAX_BYTES } from "../../../../shared/media/reference-limits.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { startMediaHost } from "../../media/gateway/media-host.fixture.ts";

const generations = "/v1/images/generations";

/**
 * A draft image node. The given members come last, so they replace the defaults.
 */
const nodeOf = (id: string, members: Partial<DramaCanvasNode> = {}): DramaCanvasNode => ({
  id,
  title: `节点${id}`,
  kind: "image",
  role: "subject",
  prompt: "一个女孩",
  x: 0,
  y: 0,
  referenceAssetRevisionIds: [],
  referenceNodeIds: [],
  model: "H3",
  status: "draft",
  ...members,
});

const canvasOf = (...nodes: DramaCanvasNode[]): DramaCanvasDocument => ({
  schemaVersion: 1,
  nodes,
  viewport: { x: 0, y: 0, zoom: 1 },
});

/**
 * Creates a project, saves the nodes as its canvas and returns the project's id.
 */
function openCanvas(host: CorvantaBackendHost, ...nodes: DramaCanvasNode[]): string {
  const { id: projectId } = host.createPromptCorvantaDramaProject({ brief: "雨夜", mode: "professional" });
  host.savePromptCorvantaDramaCanvas({ projectId, canvas: canvasOf(...nodes) });
  return projectId;
}

/**
 * Reads the records anew at each call, because a save replaces them and a kept node would go
 * stale. It takes the first project, so a test should have just one.
 */
const projectIn = (host: CorvantaBackendHost) => host.listPromptCorvantaDramaProjects().projects[0]!;
const nodeIn = (host: CorvantaBackendHost, id: string) => projectIn(host).canvas!.nodes.find((node) => node.id === id)!;
const generate = (host: CorvantaBackendHost, nodeId: string) =>
  host.generatePromptCorvantaDramaCanvasNode({ projectId: projectIn(host).id, nodeId, confirmed: true });
/**
 * Waits for the run as well as the status: the status is set before the run has cleaned up, and a
 * check in between could still see the task of a failed order.
 */
const ended = (host: CorvantaBackendHost, id: string) =>
  eventually(() => {
    expect(nodeIn(host, id).status).not.toMatch(/queued|running/);
    expect(host.dramaCanvasRuns.size).toBe(0);
  });

// Node b uses the picture of node a, so it can be generated only after a has succeeded.
test("a finished picture is the reference of the next, however large it is", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const sharp = await loadImageLibrary();
  const side = 1600;
  // Random noise hardly compresses: 1600 × 1600 × 3 is 7,680,000 bytes, and the PNG stays near
  // that size, above the limit for references.
  const noise = randomBytes(side * side * 3);
  const large = await sharp(noise, { raw: { width: side, height: side, channels: 3 } })
    .png()
    .toBuffer();
  expect(large.length).toBeGreaterThan(PROMPT_CORVANTA_REFERENCE_MAX_BYTES);
  gateway.scriptAnswers(generations, json({ data: [{ b64_json: large.toString("base64") }] }));
  openCanvas(host, nodeOf("a", { role: "background" }), nodeOf("b", { referenceNodeIds: ["a"] }));

  await expect(generate(host, "b")).rejects.toThrow("参考节点“节点a”尚未完成");
  // Two clicks at once. Both pass the first checks, but after the wait for the owner the second
  // finds the node under way and returns without an order.
  await Promise.all([generate(host, "a"), generate(host, "a")]);
  await ended(host, "a");
  expect(nodeIn(host, "a")).toMatchObject({ status: "succeeded", assetRevisionId: expect.stringMatching(/@1$/) });
  const [asset] = projectIn(host).assetRevisions;
  // The role "background" makes the asset a scene; another role would make it a subject.
  expect(asset).toMatchObject({ kind: "scene", roles: ["background"], name: "节点a" });
  expect(asset!.uri.startsWith(join(host.storageRoot, "prompt-corvanta-assets"))).toBe(true);

  await generate(host, "b");
  await ended(host, "b");
  expect(nodeIn(host, "b")).toMatchObject({ status: "succeeded" });
  // One order for a, despite its two clicks, and one for b.
  expect(submissions()).toHaveLength(2);
  // The picture was sent smaller than it is stored, since the stored one is above the limit.
  const reference = (submissions()[1]!.body as FormData).get("image[]") as File;
  expect(reference.size).toBeLessThan(PROMPT_CORVANTA_REFERENCE_MAX_BYTES);
});

test("an order that failed before it was paid for can be placed again", async () => {
  const { host, submissions } = await startMediaHost();
  // Nine references are more than one order takes, so it fails before anything is sent.
  const tooMany = Array.from({ length: 9 }, (_, index) => `asset-${index}@1`);
  const projectId = openCanvas(host, nodeOf("a"));
  const picture = join(host.storageRoot, "picture.png");
  writeFileSync(picture, await drawPicture("reference", { width: 64, height: 64 }, ""));
  for (const id of tooMany) {
    const [assetId] = id.split("@");
    host.createPromptCorvantaAsset({ assetId: assetId!, name: id, kind: "prop", uri: picture, mimeType: "image/png" });
    host.attachPromptCorvantaDramaAsset({ projectId, assetRevisionId: id });
  }
  const save = (referenceAssetRevisionIds: string[]) =>
    host.savePromptCorvantaDramaCanvas({ projectId, canvas: canvasOf(nodeOf("a", { referenceAssetRevisionIds })) });

  save(tooMany);
  await generate(host, "a");
  await ended(host, "a");
  expect(nodeIn(host, "a")).toMatchObject({ status: "failed", errorMessage: expect.any(String) });
  // With the task still on the node, another click on the same description would look for a
  // picture that was never ordered.
  expect(nodeIn(host, "a").velmoraImageTask).toBeUndefined();
  save([]);
  await generate(host, "a");
  await ended(host, "a");
  expect(nodeIn(host, "a").status).toBe("succeeded");
  // Only the second order reached the gateway.
  expect(submissions()).toHaveLength(1);
});

test("a picture that arrives after its node was cancelled is there at the next click, without a second payment", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const inline = json({
    data: [{ b64_json: (await drawPicture("x", { width: 64, height: 64 }, "")).toString("base64") }],
  });
  // Holds the gateway's answer until the node has been cancelled.
  const release = Promise.withResolvers<void>();
  gateway.scriptAnswers(generations, { ...inline, heldUntil: release.promise });
  const projectId = openCanvas(host, nodeOf("a"));
  await generate(host, "a");
  await eventually(() => expect(submissions()).toHaveLength(1));
  host.cancelPromptCorvantaDramaCanvasNode({ projectId, nodeId: "a" });
  release.resolve();
  // The run goes on after the cancel. This waits until it has received the picture and dropped it.
  await ended(host, "a");
  expect(nodeIn(host, "a")).toMatchObject({ status: "cancelled" });
  expect(projectIn(host).assetRevisions).toEqual([]);

  // This click recovers the earlier order, and generate answers only when that is done, so the
  // status can be checked without waiting for a run.
  await generate(host, "a");
  expect(nodeIn(host, "a")).toMatchObject({ status: "succeeded", assetRevisionId: expect.any(String) });
  expect(submissions()).toHaveLength(1);
});

// The new prompt changes the digest of the order, so the click places a new one instead of
// recovering the first.
test("a node that was described anew after it was cancelled gets the picture that it asks for", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const release = Promise.withResolvers<void>();
  gateway.scriptAnswers(generations, { ...json({ data: [] }), heldUntil: release.promise });
  const projectId = openCanvas(host, nodeOf("a"));
  await generate(host, "a");
  await eventually(() => expect(submissions()).toHaveLength(1));
  host.cancelPromptCorvantaDramaCanvasNode({ projectId, nodeId: "a" });
  host.savePromptCorvantaDramaCanvas({ projectId, canvas: canvasOf(nodeOf("a", { prompt: "一只猫" })) });
  await generate(host, "a");
  // The first run ends now, but the node carries the job id of the second, so the late result
  // can't touch it.
  release.resolve();
  await ended(host, "a");
  expect(nodeIn(host, "a").status).toBe("succeeded");
  expect(submissions().map(({ body }) => (body as { prompt: string }).prompt)).toEqual(["一个女孩", "一只猫"]);
});

// The gateway gives the address of the picture here, so payment and download can fail apart from
// each other.
test("a paid picture is fetched at the next click, also when its thread was deleted before its download", async () => {
  const { host, submissions } = await startMediaHost({ byAddress: true });
  const { fetchImpl } = host.options.mediaGateway!;
  // While this is true, downloads answer 503 and orders still go through.
  let isDown = true;
  host.options.mediaGateway!.fetchImpl = async (address, request) =>
    isDown && address.includes("/generated/") ? new Response(null, { status: 503 }) : fetchImpl!(address, request);
  openCanvas(host, nodeOf("a"));
  await generate(host, "a");
  await ended(host, "a");
  expect(nodeIn(host, "a").status).toBe("failed");
  // The picture must be found through the receipt, because the session that ordered it is gone.
  host.deleteSession({ sessionId: host.velmoraMediaReceipts.receipts[0]!.sessionId });
  isDown = false;
  await generate(host, "a");
  expect(nodeIn(host, "a")).toMatchObject({ status: "succeeded", assetRevisionId: expect.any(String) });
  expect(submissions()).toHaveLength(1);
});

// The restart comes while the gateway still holds its answer, so the host that placed the order
// never records a picture.
test("after a quit in the middle the paid picture is fetched or waited for, and never ordered again", async () => {
  const { host, gateway, submissions, restart } = await startMediaHost();
  const release = Promise.withResolvers<void>();
  gateway.scriptAnswers(generations, { ...json({ data: [] }), heldUntil: release.promise });
  openCanvas(host, nodeOf("a"));
  await generate(host, "a");
  await eventually(() => expect(submissions()).toHaveLength(1));
  // The order has to be on disk, or the next host would know nothing of it.
  await host.saved();
  const next = await restart();
  release.resolve();
  expect(nodeIn(next, "a")).toMatchObject({ status: "failed", errorMessage: UNCONFIRMED_IMAGE });
  // The click tries to recover the order and finds no picture. The node ends with the same message
  // as before, and still no second order is sent.
  await generate(next, "a");
  expect(nodeIn(next, "a")).toMatchObject({ status: "failed", errorMessage: UNCONFIRMED_IMAGE });
  expect(submissions()).toHaveLength(1);
});

// Each row names the fault, the nodes that have it and a part of the expected message.
test.each<[string, DramaCanvasNode[], string]>([
  ["two nodes of one id", [nodeOf("a"), nodeOf("a")], "Duplicate canvas node id a"],
  [
    "a film with picture settings",
    [nodeOf("a", { kind: "video", aspectRatio: "1:1" })],
    "only valid for canvas image nodes",
  ],
  ["a reference to itself", [nodeOf("a", { referenceNodeIds: ["a"] })], "Unknown canvas node reference a"],
  [
    "an asset that the project lacks",
    [nodeOf("a", { referenceAssetRevisionIds: ["x@1"] })],
    "Unknown canvas asset revision x@1",
  ],
  ["an unknown kind", [nodeOf("a", { kind: "sound" as never })], "canvas node is invalid"],
])("a canvas with %s is refused and changes nothing", (_, nodes, message) => {
  const host = createTestHost();
  const projectId = openCanvas(host, nodeOf("kept"));
  expect(() => host.savePromptCorvantaDramaCanvas({ projectId, canvas: canvasOf(...nodes) })).toThrow(message);
  // The canvas saved before is still whole, so a refused save leaves nothing half written.
  expect(projectIn(host).canvas!.nodes.map(({ id }) => id)).toEqual(["kept"]);
});

// Status, job and asset of a node belong to the host. A save takes the description from the page
// and the state of the run from the host's own record.
test("a page can't say how a node runs", () => {
  const host = createTestHost();
  const projectId = openCanvas(host, nodeOf("a", { status: "succeeded", jobId: "canvas-1", assetRevisionId: "x@1" }));
  // The claimed success is dropped and the node starts as a draft.
  expect(nodeIn(host, "a")).toEqual(nodeOf("a"));
  // Written straight into the host's record, as a run would do it. The next save must keep these
  // while it takes the new title.
  Object.assign(nodeIn(host, "a"), { status: "running", jobId: "canvas-2" });
  const canvas = canvasOf(nodeOf("a", { title: "新名字" }));
  host.savePromptCorvantaDramaCanvas({ projectId, canvas });
  expect(nodeIn(host, "a")).toMatchObject({ title: "新名字", status: "running", jobId: "canvas-2" });
});

// The second import has the same input and must add no further revision to the project.
test("a picture imported twice for one node is one asset, and stays out when it isn't what it claims to be", async () => {
  const host = createTestHost();
  const projectId = openCanvas(host);
  const bytes = await drawPicture("x", { width: 64, height: 64 }, "");
  const input = {
    ...{ projectId, assetId: "导入", name: "主角", canvasProjectId: "c", canvasNodeId: "n", nodeType: "image" },
    ...({ role: "subject", kind: "character", mimeType: "image/png" } as const),
    source: `data:image/png;base64,${bytes.toString("base64")}`,
  };
  const { asset } = await host.importPromptCorvantaDramaCanvasAsset(input);
  await host.importPromptCorvantaDramaCanvasAsset(input);
  expect(projectIn(host).assetRevisions).toEqual([asset]);
  expect(readFileSync(asset.uri).equals(bytes)).toBe(true);
  expect(statSync(asset.uri).isFile()).toBe(true);
  // The bytes are a PNG, but the input claims WebP.
  const false_ = { ...input, canvasNodeId: "other", mimeType: "image/webp" };
  await expect(host.importPromptCorvantaDramaCanvasAsset(false_)).rejects.toThrow("does not match image bytes");
});
