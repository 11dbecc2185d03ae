/*
 * Checks how a project turns into the rows, the usage of assets and the facts of the overview.
 * Small builders make assets, shots and episodes with defaults, `quickFilm` puts them into a
 * project, and the results are compared with the Chinese texts. The cases cover an episode that
 * isn't the first, pictures that no character refers to, and a project without shots or structure.
 */
import { expect, test } from "vitest";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaShot } from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { assetUsage, projectFacts, sectionContents } from "./section-contents.ts";

const asset = (assetId: string, changes: Partial<DramaAssetRevision> = {}): DramaAssetRevision => ({
  ...{ id: `${assetId}@1`, assetId, revision: 1, kind: "subject", name: assetId, uri: `/${assetId}.png` },
  ...{ mimeType: "image/png", createdAt: "", ...changes },
});

/**
 * A shot lasts 4.5 seconds and has no `mode` unless a test gives one; the label of such a shot
 * then ends in "H3".
 */
const shot = (id: string, changes: Partial<DramaShot> = {}): DramaShot => ({
  ...{ id, durationMs: 4500, assetRevisionIds: [], generationAttemptIds: [], prompt: `${id}.` },
  ...changes,
});

/**
 * The duration is 0 on purpose for the facts: their seconds are summed from the shots, not read
 * from the episode.
 */
const episode = (id: string, ...shotIds: string[]) => ({ id, title: id, durationMs: 0, shotIds });

/**
 * The empty strings matter: the style without a name takes the general title, and the empty
 * wardrobe and scene mood must leave no blank line or stray separator. "温暖" is both the story's
 * tone and the style's mood, which tests that a keyword appears once.
 */
const structure = {
  story: { logline: "一把伞", genre: "剧情", tone: "温暖", continuityRules: ["伞一直是黄色"] },
  characters: [
    {
      name: "小雨",
      role: "主角",
      appearance: "短发",
      wardrobe: "",
      constraints: ["不笑"],
      referenceAssetIds: ["girl"],
    },
  ],
  locations: [],
  styles: [
    {
      name: "",
      visualStyle: "胶片",
      colorPalette: ["琥珀"],
      lighting: "逆光",
      mood: "温暖",
      referenceAssetIds: ["film"],
    },
  ],
  scenes: [{ title: "站台", storyBeat: "等车", mood: "" }],
} as unknown as PromptCorvantaDramaStructure;

test("a second episode shows its own shots, numbered from 01, with what each of them refers to", () => {
  // The second episode lists "c" before "b", against the order of `shots`, so the numbers 01 and
  // 02 show that the episode's order counts and that "a" is left out.
  const project = quickFilm({
    assetRevisions: [asset("girl", { kind: "character" }), asset("clip", { mimeType: "video/mp4" }), asset("sky")],
    episodes: [episode("one", "a"), episode("two", "c", "b")],
    shots: [
      shot("a", { assetRevisionIds: ["sky@1"] }),
      shot("b", { mode: "SD2.5", assetRevisionIds: ["girl@1", "clip@1", "gone@1"], subtitle: "走吧" }),
      shot("c", {
        referenceBindings: [
          { assetRevisionId: "girl@1", role: "reference_image" },
          { assetRevisionId: "sky@1", role: "first_frame" },
        ],
      }),
    ],
  });
  const second = project.episodes[1];
  // Shot "c" binds the girl first, yet its picture is the sky, because a first frame has
  // precedence. Shot "b" has no first frame: the girl is its picture, the clip is only a reference
  // as it is no image, and "gone@1" keeps its label although no revision has that id.
  expect(sectionContents(project, second).storyboard).toMatchObject([
    {
      title: "镜头 01 · 4.5 秒 · H3",
      detail: "c.\n未设置对白",
      assets: [{ id: "sky@1" }],
      references: ["角色 · girl", "首帧 · sky"],
    },
    {
      title: "镜头 02 · 4.5 秒 · SD2.5",
      detail: "b.\n对白：走吧",
      assets: [{ id: "girl@1" }],
      references: ["角色 · girl", "参考视频 · clip", "参考图 · 素材不可用"],
    },
  ]);
  expect(assetUsage(project, second)).toEqual(
    new Map([
      ["girl@1", ["01", "02"]],
      ["sky@1", ["01"]],
      ["clip@1", ["02"]],
      ["gone@1", ["02"]],
    ]),
  );
  // The third fact is the length: two shots of 4500 ms make 9 seconds.
  expect(projectFacts(project, second)[2]![1]).toBe("2 镜头 · 9 秒 · 9:16");
});

test("pictures that no character shows get rows of their own, and a style's picture is shown twice", () => {
  const drawn = { role: "background", assetRevisionId: "station@1" } as never;
  const project = quickFilm({
    structure,
    assetRevisions: [asset("girl"), asset("film", { roles: ["style"] }), asset("station", { kind: "scene" })],
    canvas: { schemaVersion: 1, nodes: [drawn], viewport: { x: 0, y: 0, zoom: 1 } },
  });
  const contents = sectionContents(project, project.episodes[0]);
  // The film is a picture for a style that no character refers to, so it gets a row of its own,
  // and the style's row shows it again.
  expect(contents.characters.map(({ title, detail, assets }) => [title, detail, assets?.map(({ id }) => id)])).toEqual([
    ["小雨", "主角\n短发\n不笑", ["girl@1"]],
    ["film", "", ["film@1"]],
    ["视觉风格", "胶片 · 琥珀", ["film@1"]],
  ]);
  // The station qualifies by its kind and by the node on the canvas, but still gets a single row,
  // ahead of the scene.
  expect(contents.environment.map(({ title }) => title)).toEqual(["station", "站台"]);
  expect(contents.keywords).toMatchObject([{ detail: "剧情 · 温暖", isPlaceholder: false }]);
  expect(contents.cinematography.at(-1)).toEqual({ title: "连续性要求", detail: "伞一直是黄色" });
});

test("a project with nothing in it says in each section what belongs there", () => {
  const project = quickFilm({ shots: [], episodes: [episode("one")] });
  const contents = sectionContents(project, project.episodes[0]);
  // `Object.entries` keeps the order of the keys, so the order of the sections is checked too.
  // Cinematography is the one section that may stay empty, as it has no row to stand in.
  expect(Object.entries(contents).map(([section, rows]) => [section, rows.map(({ title }) => title)])).toEqual([
    ["project", ["雨夜"]],
    ["characters", ["尚未添加角色或风格参考"]],
    ["environment", ["尚未设置场景"]],
    ["storyboard", ["尚未创建分镜"]],
    ["lighting", ["灯光与风格待补充"]],
    ["keywords", ["故事与场景基调"]],
    ["audio", ["音频待制作"]],
    ["cinematography", []],
  ]);
  const values = projectFacts(project, project.episodes[0]).map(([, value]) => value);
  expect(values).toEqual(["雨夜", "待补充", "0 镜头 · 0 秒 · 9:16", "待补充", "待补充"]);
});
