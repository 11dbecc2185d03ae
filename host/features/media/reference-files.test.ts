/*
 * Runs the check of video references on real files in a test folder. Each rule gets a file or a
 * pair of files that passes the earlier checks and fails at that rule. The last cases combine
 * files that are valid alone, to reach the limits on the whole list.
 */
import { truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { validatePromptCorvantaVideoReferences } from "./reference-files.ts";

test("reference files are checked one by one, then together", () => {
  const folder = folderWith({
    "a.PNG": "x",
    "empty.png": "",
    "full.png": "",
    "long.mov": "",
    "a.gif": "x",
    "in.png/a": "",
  });
  // Grows the empty file to exactly 30 MiB without writing its content. The limit itself is
  // already too much.
  truncateSync(join(folder, "full.png"), 30 * 1024 * 1024);
  truncateSync(join(folder, "long.mov"), 40 * 1024 * 1024);
  // The blanks around the path must be trimmed, or the first check below would not find its file.
  const check = (role: string, ...names: string[]) =>
    validatePromptCorvantaVideoReferences(
      "seedance-official",
      names.map((name) => ({ path: ` ${join(folder, name)} `, role })),
    );

  expect(check("first_frame", "a.PNG").references).toEqual([
    { path: join(folder, "a.PNG"), name: "a.PNG", kind: "image", role: "first_frame", mimeType: "image/png", size: 1 },
  ]);
  // `long.mov` passes its own size limit and fails as a first frame only by its kind. Twice 40 MB
  // then exceeds the 64 MB for all.
  for (const [result, error] of [
    [check("smart", "a.PNG"), "角色不受支持"],
    [check("first_frame", "gone.png"), "不存在"],
    [check("first_frame", "in.png"), "必须是文件"],
    [check("first_frame", "a.gif"), "仅支持 PNG"],
    [check("first_frame", "empty.png"), "参考图片必须小于 30 MB。"],
    [check("first_frame", "full.png"), "参考图片必须小于 30 MB。"],
    [check("first_frame", "long.mov"), "类型与角色不匹配"],
    [check("reference_video", "long.mov", "long.mov"), "总大小不能超过 64 MB"],
    [check("first_frame", "a.PNG", "a.PNG"), "各最多 1 个"],
  ] as const) {
    expect(result).toEqual({ references: [], error: expect.stringContaining(error) });
  }
});
