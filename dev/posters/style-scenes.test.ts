import { readdirSync } from "node:fs";
import { join } from "node:path";
import * as react from "react";
import { createElement, type FunctionComponent } from "react";
import * as jsxRuntime from "react/jsx-runtime";
import { renderToStaticMarkup } from "react-dom/server";
import ts from "typescript-api";
import { expect, test } from "vitest";
import { materializeVideoCorvantaAssetAliases } from "../../host/features/video/scene/asset-aliases.ts";
import { validateVideoCorvantaSceneSource } from "../../host/features/video/scene/validate-scene.ts";
import { createField } from "../../page/features/video/clip/default-values.ts";
import { videoReelmarkCatalogData } from "../../shared/video/catalog/catalog.ts";
import { AVATAR_GRID_STYLE_KEY } from "../../shared/video/catalog/style.ts";
import type { ClipCustomizationField } from "../../shared/video/clip-customization/spec.ts";
import { checkout } from "../build/when-outdated.ts";
import * as framework from "../render-runtime/framework/index.ts";
import { defaultScene } from "./style-scenes.ts";

const { styles } = videoReelmarkCatalogData;
const families = Map.groupBy(styles, ({ recipe }) => recipe.family);

test.each([
  ["posters", "jpg"],
  ["previews", "webm"],
])("the %s are those of the catalog's styles", (folder, extension) => {
  const files = readdirSync(join(checkout, "page", "assets", `video-reelmark-${folder}`));
  // Equal lists mean that a leftover file of a removed style fails just like a missing one. Both
  // sides are sorted, as the order of the folder and of the catalog don't matter.
  expect(files.sort()).toEqual(styles.map(({ key }) => `${key}.${extension}`).sort());
});

/** Returns the markup of a frame. */
function load(source: string): (fields: ClipCustomizationField[], frame: number) => string {
  // Shared by the replaced `useCurrentFrame` and the function returned below, which sets it before
  // each rendering. Rendering is synchronous, so two frames can't mix.
  let frameNow = 0;
  const modules = new Map<string, unknown>([
    ["react", react],
    ["react/jsx-runtime", jsxRuntime],
  ]);
  // Every import but React's gets the framework, whatever its name. The scene and React's renderer
  // must share one React, or the hooks would fail.
  const require = (name: string) => modules.get(name) ?? { ...framework, useCurrentFrame: () => frameNow };
  // As CommonJS, the imports become calls of `require` and the scene lands on `exports`, the two
  // parameters of the function made below. Types are not checked here.
  const code = ts.transpile(
    source,
    { jsx: ts.JsxEmit.ReactJSX, module: ts.ModuleKind.CommonJS, target: ts.ScriptTarget.ES2022 },
    "Scene.tsx",
  );
  const exports = {} as { Scene: FunctionComponent<{ clipCustomization: unknown }> };
  new Function("require", "exports", code)(require, exports);
  return (fields, frame) => {
    frameNow = frame;
    return renderToStaticMarkup(createElement(exports.Scene, { clipCustomization: { fields } }));
  };
}

/** The least that the editor lets through, and an accent that no palette has. */
function sparse(field: ClipCustomizationField): ClipCustomizationField {
  if (field.kind === "color") return { ...field, value: "#ABCDEF" };
  if (field.kind === "text") return { ...field, value: field.fieldId === "title" ? "Ω" : "" };
  if (field.kind === "text_list") return { ...field, value: ["Ж", "Щ"] };
  // The rows stay but are all zero, so a chart that divides by their sum or maximum shows up as
  // NaN in the markup.
  if (field.kind === "data_rows") return { ...field, value: field.value.map((row) => ({ ...row, value: 0 })) };
  return field;
}

test.each([
  ["a dark one on a dark ground", "brand-frame-snap", [20, 30], "#FFFFFF"],
  ["a light one on a light ground", "logo-shrink-wordmark-lockup", [240, 250], "#14120F"],
  ["a dark one on a light ground", "logo-shrink-wordmark-lockup", [20, 30], undefined],
])("a logo gets a plate only where it would vanish: %s", async (_, key, tones, plate) => {
  const style = styles.find((one) => one.key === key)!;
  const scene = await defaultScene(style, { logo: "logo.png", logoLook: { aspect: 12, tones } });
  const markup = load(scene.source)(style.editableSchema.fields.map(createField), 100);
  // Finds the background colour in the tag directly around the image: `[^<]*><img` allows no other
  // tag between them. Without a plate nothing matches, and the result is undefined, as the third
  // case expects.
  expect(/(?<=background:)#\w+(?=[^<]*><img)/.exec(markup)?.[0]).toBe(plate);
});

test.for([...families.keys()])(
  "the %s scenes pass the contract and show what the user gave",
  { timeout: 240_000 },
  async (family) => {
    for (const style of families.get(family)!) {
      const { key, editableSchema: schema } = style;
      // Slots are numbered across all fields of the style, so two fields with two slots each ask
      // for asset-001-image to asset-004-image.
      const slots = schema.fields.flatMap((field) => ("slots" in field ? field.slots : []));
      const pictures = slots.map((_, index) => `asset-00${index + 1}-image`);
      const logo = schema.fields.some(({ kind }) => kind === "logo") ? "asset-009-logo" : undefined;
      const aliases = [...pictures, ...(logo ? [logo] : [])].map((alias) => ({ alias, targetName: `${alias}.png` }));
      const scene = await defaultScene(style, { pictures, logo });
      const source = materializeVideoCorvantaAssetAliases(scene.source, aliases);
      const assetNames = aliases.map(({ targetName }) => targetName);
      const validate = () =>
        validateVideoCorvantaSceneSource({
          files: [{ relativePath: "src/Scene.tsx", source }],
          assetNames,
          durationSeconds: scene.durationFrames / 30,
          props: scene.props,
          requiredSceneProps: ["clipCustomization"],
        });
      // Soft, so that one run names every failing style of the family and not only the first.
      expect.soft(validate, key).not.toThrow();
      // This style is held to the contract only and is not drawn.
      if (key === AVATAR_GRID_STYLE_KEY) continue;

      const draw = load(source);
      const fields = schema.fields.map(createField).map(sparse);
      // Five moments from the first frame to the last: of 150 frames these are 0, 30, 60, 89 and
      // 149. Their markup is joined, so a text may come and go as long as one of them shows it.
      const film = [0, 0.2, 0.4, 0.6, 1].map((t) => draw(fields, Math.round(t * (scene.durationFrames - 1)))).join();
      const texts = fields.flatMap((field) => (field.kind === "text" || field.kind === "text_list" ? field.value : []));
      // A picture that belongs to an item leaves with it, so pictures are looked for in the full lists.
      const full = [0.2, 0.6, 0.9]
        .map((t) => draw(schema.fields.map(createField), Math.round(t * scene.durationFrames)))
        .join();
      const missing = [
        ...[...texts, "#ABCDEF"].filter((given) => !film.includes(given)),
        ...assetNames.filter((name) => !full.includes(name)),
      ];
      // Whatever is listed here is what went wrong: content that was not found, or the first
      // broken number or value in the markup.
      expect.soft([...missing, ...(film.match(/NaN|undefined|Infinity/) ?? [])], key).toEqual([]);
    }
  },
);
