/*
 * Feeds small scene sources to the static check and compares the outcome with tables of cases.
 * Most cases go through one helper, which lays a change over an input that would pass by itself,
 * so a refusal can be put down to that change. A refusal is matched by both its reason code and a
 * piece of its message. The last two tests leave the helper: one replaces asset aliases in source
 * text, the other sends the built-in avatar grid through the wider scene check with its aliases.
 */
import { expect, test } from "vitest";
import { materializeVideoCorvantaAssetAliases } from "./asset-aliases.ts";
import { checkScene } from "./check-scene.ts";
import type { VideoCorvantaSceneSourceInput } from "./scene-records.ts";
import { getAvatarGridSource } from "./templates/avatar-grid.ts";
import { validateVideoCorvantaSceneSource } from "./validate-scene.ts";

/**
 * The smallest scene that passes: it exports Scene by name and renders clip, the one prop that the
 * helper requires.
 */
const SCENE = "export const Scene = ({ clip }) => <p>{clip}</p>;";
const STATIC_FILE = 'import { staticFile } from "remotion";';
/**
 * Without a source the module gets the valid scene, so path tests needn't supply one.
 */
const module = (relativePath: string, source = SCENE) => ({ relativePath, source });

/**
 * The changes are spread last and replace whole fields: passing files drops the default module
 * instead of adding to it. Since requiredSceneProps stays at clip unless changed, a replacement
 * Scene must still use that prop to pass.
 */
function validate(changes: Partial<VideoCorvantaSceneSourceInput>) {
  const input = { files: [module("src/Scene.tsx")], assetNames: ["logo.png"], durationSeconds: 5.6, props: {} };
  return validateVideoCorvantaSceneSource({ ...input, requiredSceneProps: ["clip"], ...changes });
}
const validateSource = (source: string) => validate({ files: [module("src/Scene.tsx", source)] });
/**
 * Both parts are needed, because many rules share a reason: resource_not_allowed alone wouldn't
 * show whether an unknown asset or an absolute path was refused.
 */
const refusal = (reason: string, words: string) =>
  expect.objectContaining({ reason, message: expect.stringContaining(words) });

// The check stops at the first violation, so these rows also fix which rule wins when several
// could apply. A bare import of timers is worded as an import refusal but carries the timer
// reason, and window.fetch counts as network access although window alone is a forbidden global.
test.each([
  ["const a = ;", "parse_failed", "parse failed: src/Scene.tsx"],
  ['/// <reference lib="dom" />', "import_not_allowed", "reference directive"],
  ['import fs from "node:fs";', "import_not_allowed", "import is not allowed: node:fs"],
  ['import "timers";', "timer_not_allowed", "import is not allowed: timers"],
  ['export * from "../../secret";', "import_not_allowed", "path is unsafe"],
  ['import "./Card";', "import_not_allowed", "unresolved: ./Card"],
  ['import * as all from "remotion";', "import_not_allowed", "namespace imports"],
  ['type T = import("react").FC;', "import_not_allowed", "import syntax"],
  ['import("react");', "import_not_allowed", "dynamic import"],
  ['import { staticFile as file } from "remotion";', "resource_not_allowed", "staticFile alias"],
  [STATIC_FILE + STATIC_FILE, "resource_not_allowed", "import is duplicated"],
  ['staticFile("logo.png");', "resource_not_allowed", "must be imported"],
  [`${STATIC_FILE} staticFile("other.png");`, "resource_not_allowed", "unknown asset"],
  ["const f = ({ a: [staticFile] }) => 1;", "resource_not_allowed", "staticFile binding"],
  ['React.createElement("p");', "dynamic_code_not_allowed", "createElement"],
  ['require("fs");', "commonjs_not_allowed", "require"],
  ["module.exports = 1;", "commonjs_not_allowed", "module.exports"],
  ['new Function("1");', "dynamic_code_not_allowed", "dynamic code"],
  ['window.fetch("https://a.example");', "network_not_allowed", "network access"],
  ["new WebSocket(a);", "network_not_allowed", "network access"],
  ['globalThis["fetch"];', "network_not_allowed", "network access"],
  ["setTimeout(a);", "timer_not_allowed", "timer"],
  ["const r = Math.random;", "nondeterministic_source", "nondeterministic"],
  ["WebAssembly.compile;", "dynamic_code_not_allowed", "WebAssembly"],
  ["[].map.constructor;", "dynamic_code_not_allowed", "constructor access"],
  ["const { constructor: c } = a;", "dynamic_code_not_allowed", "constructor access"],
  ["const { [key]: c } = a;", "computed_property_not_allowed", "computed property"],
  ["list[index];", "computed_property_not_allowed", "computed property"],
  ["<IFRAME />;", "unsafe_jsx", "unsafe JSX"],
  ["<p dangerouslySetInnerHTML={a} />;", "unsafe_jsx", "unsafe JSX"],
  ['<img src="https://a.example/a.png" />;', "resource_not_allowed", "external resource is not allowed"],
  ["<img src={address} />;", "resource_not_allowed", "static local asset"],
  ['const a = "url(//a.example/a.png)";', "resource_not_allowed", "contains an external resource"],
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the source of a scene
  ["const a = `https://a.example/${b}`;", "resource_not_allowed", "contains an external resource"],
  ['const a = "/etc/passwd";', "resource_not_allowed", "absolute path"],
  ["String.raw`C:\\Users`;", "resource_not_allowed", "absolute path"],
  ["const go = fetch;", "forbidden_global", "forbidden global"],
  ["(0, eval)(text);", "forbidden_global", "forbidden global"],
  ["const a = { document };", "forbidden_global", "forbidden global"],
  ["declare const window: any;", "forbidden_global", "forbidden global"],
  ['import type { process } from "react";', "forbidden_global", "forbidden global"],
])("%s is refused as %s", (code, reason, words) => {
  // The valid scene follows the snippet, so a missing export or an unused prop can't be what
  // causes the refusal.
  expect(() => validateSource(`${code}\n${SCENE}`)).toThrow(refusal(reason, words));
});

// Near misses that must stay allowed: a local variable named like a browser global, a property
// called window, a literal index, slashes and colons in ordinary text, and an asset whose name
// differs from logo.png in case alone.
test.each([
  "const location = 1; Math.min(location, list[0], list.at(1).window);",
  'const styles = ["0 4px 10px rgba(0,0,0,.04)", "#3A3A3E", "24/7", "9:16", "/", "Data: 42", "our-shop.com"];',
  `${STATIC_FILE} <><img src={staticFile("LOGO.png")} /><img src="./logo.png" /><use href="#dot" /></>;`,
])("%s passes", (code) => {
  // The default 5.6 seconds at 30 frames a second make 168 frames.
  expect(validateSource(`${code}\n${SCENE}`).durationFrames).toBe(168);
});

// Here the source replaces the valid scene altogether. Exporting Scene through a separate list
// doesn't count as the export, a callback parameter that shadows clip doesn't count as using the
// prop, and neither does a use inside a component wrapped in memo.
test.each([
  ["const Scene = ({ clip }) => clip; export { Scene };", "missing_scene_export"],
  ["export const Scene = ({ clip }) => null;", "required_prop_not_consumed"],
  ["export const Scene = ({ clip }) => [1].map((clip) => clip);", "required_prop_not_consumed"],
  ["export const Scene = memo(({ clip }) => clip);", "required_prop_not_consumed"],
])("%s offers no usable scene", (source, reason) => {
  expect(() => validateSource(source)).toThrow(refusal(reason, "Scene"));
});

test.each<[Partial<VideoCorvantaSceneSourceInput>, string, string]>([
  [{ files: [] }, "source_bounds", "file count"],
  [{ durationSeconds: 1.01 }, "source_bounds", "duration"],
  [{ files: [module("src/scene.tsx")] }, "missing_scene_export", "canonical"],
  [{ files: [module("src/Scene.tsx"), module("src/SCENE.tsx")] }, "source_bounds", "duplicate path"],
  [{ files: [module("src/ROOT.tsx")] }, "source_bounds", "reserved"],
  [{ files: [module("src/../Scene.tsx")] }, "source_bounds", "unsafe"],
  [{ assetNames: ["logo.exe"] }, "asset_not_allowed", "name is invalid"],
  [{ props: { a: [Number.NaN] } }, "props_not_allowed", "JSON-serializable"],
  [{ props: JSON.parse('{ "__proto__": 1 }') }, "props_not_allowed", "unsafe key"],
  [{ props: JSON.parse(`${"[".repeat(14)}${"]".repeat(14)}`) }, "props_not_allowed", "depth"],
  [{ props: { a: " /Users/me/a.png" } }, "resource_not_allowed", "absolute path"],
])("the input %j is refused", (changes, reason, words) => {
  expect(() => validate(changes)).toThrow(refusal(reason, words));
});

// The input holds the entry in the middle and a path with a redundant dot segment. The result must
// put the entry first, sort the rest without regard to case, so that A comes before b, and give
// src/./b.ts as src/b.ts.
test("the order of the modules doesn't change the result", () => {
  const files = [
    module("src/./b.ts", "export {};"),
    module("src/Scene.tsx", `import "./b";${SCENE}`),
    module("src/A.tsx"),
  ];
  const scene = validate({ files });
  expect(scene.files.map(({ relativePath }) => relativePath)).toEqual(["src/Scene.tsx", "src/A.tsx", "src/b.ts"]);
  // Equality covers the whole result, so the source hash must not depend on the input order
  // either.
  expect(validate({ files: files.toReversed() })).toEqual(scene);
});

test("aliases are replaced in direct calls only", () => {
  const aliases = [{ alias: "asset-001-logo", targetName: "asset-001-logo.png" }];
  // The argument of f is fixed while both staticFile calls take the given name. Comparing with the
  // same template filled with the target name thus proves that the quoted and the backtick form
  // were replaced and the unrelated call was left alone.
  const source = (name: string) => `staticFile("${name}"); f("asset-001-logo"); staticFile(\`${name}\`);`;
  expect(materializeVideoCorvantaAssetAliases(source("asset-001-logo"), aliases)).toBe(source("asset-001-logo.png"));
  // Only the alias is changed, so it no longer agrees with the target name asset-001-logo.png, and
  // the pair itself is refused.
  expect(() => materializeVideoCorvantaAssetAliases("", [{ ...aliases[0]!, alias: "asset-002-logo" }])).toThrow(
    "alias is invalid",
  );
});

// One case has no media at all, the other an empty slot before a filled one. Empty slots are
// dropped from the alias list but still handed to the template, which has to keep its slot
// positions.
test.each([[[]], [[undefined, "asset-001-image"]]])("the avatar grid passes with the media %j", (media) => {
  const aliases = media.flatMap((alias) => (alias ? { alias, targetName: `${alias}.png` } : []));
  const { files } = checkScene({ source: getAvatarGridSource(media), aliases, props: {}, durationSeconds: 5.6 });
  // With no alias to show, the source must not mention staticFile at all; with one, it must.
  expect(files[0]!.source.includes("staticFile")).toBe(aliases.length > 0);
});
