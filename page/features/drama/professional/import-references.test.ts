/*
 * Checks importReferences against a small fake host that records each asset it is asked to create.
 * The cases cover refusal before any import, the order and metadata of imported files, and an
 * empty choice.
 */
import { beforeEach, expect, test } from "vitest";
import type { DramaReferenceRole } from "../../../../shared/drama/project-records.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";
import { dramaOf } from "./drama.fixture.ts";
import { importReferences } from "./import-references.ts";

const film = dramaOf("film");
let created: { mimeType: string; roles?: string[] }[];
// Asset ids are made from the length of this list, so a leftover entry would shift the ids of the
// next test.
beforeEach(() => {
  created = [];
});

/** Imports what the user picks, with a host that keeps all. */
function importFiles(role: DramaReferenceRole, picked: string[]) {
  const api = {
    pickPromptCorvantaDramaAssets: async () => picked,
    createPromptCorvantaDramaAsset: async (asset: (typeof created)[number]) => ({
      id: `asset-${created.push(asset)}@1`,
    }),
    // The title carries the number of assets created so far, which shows whose answer was
    // returned: "Attached 2" can only come from the second file.
    attachPromptCorvantaDramaAsset: async () => ({ ...film, title: `Attached ${created.length}` }),
  };
  return importReferences({ api, projects: [film] } as unknown as DramaWorkspace, film, role);
}

test.each<[DramaReferenceRole, string[], string]>([
  ["first_frame", ["/a.png", "/b.png"], "每个帧位置请选择一张图片"],
  ["reference_video", ["/a.mp4", "/b.png"], "请选择 MP4 或 MOV 视频"],
  ["reference_image", ["/a.png", "/b.gif"], "请选择 PNG、JPG 或 WebP 图片"],
])("%s: nothing is imported unless all files fit", async (role, picked, reason) => {
  // In the two mixed cases the fitting file comes first, so a check made file by file would
  // already have created one asset.
  await expect(importFiles(role, picked)).rejects.toThrow(reason);
  expect(created).toEqual([]);
});

test("the files become assets of the project, in the order in which they were picked", async () => {
  // A Windows path with an upper-case extension and a POSIX path cover both the name and the type
  // lookup.
  const { project, assetIds } = await importFiles("reference_video", ["C:\\films\\Wind.MOV", "/films/rain.mp4"]);
  expect(assetIds).toEqual(["asset-1@1", "asset-2@1"]);
  expect(project.title).toBe("Attached 2");
  expect(created).toMatchObject([
    { name: "Wind.MOV", mimeType: "video/quicktime", roles: ["reference-video"] },
    { name: "rain.mp4", mimeType: "video/mp4" },
  ]);
});

test("picking nothing changes nothing", async () => {
  expect(await importFiles("first_frame", [])).toEqual({ project: film, assetIds: [] });
});
