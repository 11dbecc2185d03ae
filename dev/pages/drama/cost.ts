// The boards of the drama studio, filled, to measure what dragging and typing cost on them.

import { createAssetImages } from "../../../page/features/drama/asset-image.ts";
import { openDramaImageCanvas } from "../../../page/features/drama/image-canvas/image-canvas.ts";
import { newImageNode } from "../../../page/features/drama/image-canvas/new-node.ts";
import { dramaOf, shotOf } from "../../../page/features/drama/professional/drama.fixture.ts";
import { InnerCanvas } from "../../../page/features/drama/professional/inner-canvas.ts";
import type { DramaCanvasNode } from "../../../shared/drama/canvas-records.ts";

/** Opens an episode of so many shots, each of which refers to all the assets. */
async function open(shotCount: number, assetCount: number): Promise<void> {
  // Every shot gets this same list, so the references grow as the product of both counts: 50 shots
  // and 20 assets make 1,000.
  const assets = Array.from({ length: assetCount }, (_, index) => `asset-${index}`);
  const shotIds = Array.from({ length: shotCount }, (_, index) => `shot-${index}`);
  // The sentence of 13 characters is repeated six times, which gives each shot a prompt of 78. An
  // asset's id also serves as its name and `uri`; the pictures come from the `images` callback
  // below.
  const project = dramaOf(
    "film",
    { "episode-1": shotIds },
    {
      shots: shotIds.map((id) =>
        shotOf(id, { assetRevisionIds: assets, prompt: "雨水顺着站台的铁棚滴下来。".repeat(6) }),
      ),
      assetRevisions: assets.map((id) => ({
        ...{ id, assetId: id, revision: 1, kind: "scene", name: id, uri: id, mimeType: "image/png", createdAt: "" },
      })),
    },
  );
  // Saving, refining and creating all resolve at once with the unchanged project, so no storage or
  // service adds to what is measured.
  const answer = async () => project;
  new InnerCanvas({
    container: document.querySelector("main")!,
    projects: [project],
    project,
    images: createAssetImages(async () => picture()),
    onSave: answer,
    onRefine: answer,
    onCreateProject: answer,
  });
  // A caller that awaits `open` starts measuring with the fonts in place, and no late font changes
  // the layout meanwhile.
  await document.fonts.ready;
}

/** Opens an image canvas of so many described pictures, each of which is finished. What it covers isn't painted. */
async function openImages(count: number): Promise<void> {
  // Whatever board an earlier call left in the container is removed, so the function can be called
  // again with another count.
  document.querySelector("main")!.replaceChildren();
  const asset = { assetId: "a", revision: 1, kind: "scene" as const, uri: "a", mimeType: "image/png", createdAt: "" };
  const nodes = Array.from({ length: count }, (_, index): DramaCanvasNode => {
    const described = { index, title: `图 ${index}`, role: "scene", prompt: "雨水顺着站台的铁棚滴下来。".repeat(6) };
    const node = newImageNode(described, { preferredModel: null });
    // The spread comes first, so these fields win over those of the new node. Fixed ids tie node 3
    // to `asset-3`, and the status makes it a finished picture.
    return { ...node, id: `node-${index}`, status: "succeeded", assetRevisionId: `asset-${index}` };
  });
  // Each node needs a revision whose id is its `assetRevisionId`; both are derived from the same
  // nodes, so they can't drift apart.
  const project = dramaOf("film", undefined, {
    assetRevisions: nodes.map(({ assetRevisionId, title }) => ({ ...asset, id: assetRevisionId!, name: title })),
    canvas: { schemaVersion: 1, nodes, viewport: { x: 0, y: 0, zoom: 1 } },
  });
  const nothing = () => {};
  // The calls of `api` answer with the same project, and the quote allows every request at an
  // amount of 0, so neither saving nor billing holds the canvas up.
  openDramaImageCanvas({
    container: document.querySelector("main")!,
    project,
    api: {
      savePromptCorvantaDramaCanvas: async () => project,
      getPromptCorvantaDramaVersion: async () => 1,
      listPromptCorvantaDramaProjects: async () => ({ projects: [project], templates: [] }),
      generatePromptCorvantaDramaCanvasNode: async () => project,
      cancelPromptCorvantaDramaCanvasNode: async () => project,
    },
    images: createAssetImages(async () => picture()),
    billing: {
      billingMode: "velmora",
      load: async () => {},
      refresh: async () => {},
      renew: async () => {},
      balanceLabel: () => "",
      preferredModel: () => null,
      models: () => [],
      quote: () => ({ allowed: true, amount: 0, amountLabel: "", message: "", requiresAcknowledgement: false }),
    },
    returnLabel: "",
    onProject: nothing,
    onSettlement: nothing,
    onClose: nothing,
  });
}

function picture(): string {
  const canvas = Object.assign(document.createElement("canvas"), { width: 480, height: 270 });
  const context = canvas.getContext("2d")!;
  // The multipliers scatter the rectangles, and the remainder brings them back onto the canvas:
  // number 5 starts at 485 % 480 = 5 across and 305 % 270 = 35 down. Equal calls draw equal
  // pictures.
  for (let at = 0; at < 200; at++) {
    context.fillStyle = `hsl(${at * 7} 60% 50%)`;
    context.fillRect((at * 97) % 480, (at * 61) % 270, 60, 40);
  }
  return canvas.toDataURL();
}

declare global {
  var storyboard: { open: typeof open; openImages: typeof openImages };
}
// A module's functions can't be reached from outside it, so the script that drives the page finds
// them on `globalThis`.
globalThis.storyboard = { open, openImages };
