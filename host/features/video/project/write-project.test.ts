/*
 * Runs `writeVideoCorvantaProject` on real temporary folders and checks the files it writes, what
 * its scene hash depends on, and that a refused input leaves the staging folder empty. Each case
 * starts from `projectInput`, which builds a valid input with folders of its own. The refusals
 * then spoil one thing: either the template's text before its identity is recorded, or the
 * finished input afterwards.
 */
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { PRACTICE_REGISTRIES, templateFiles } from "../../../../dev/render-runtime/template.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { TEMPLATE_FILES } from "../runtime/pins.ts";
import { packedArtifact } from "../runtime/runtime.fixture.ts";
import { checkScene } from "../scene/check-scene.ts";
import { materialAlias } from "./copy-materials.ts";
import { type ProjectInput, writeVideoCorvantaProject } from "./write-project.ts";

/** `edit` changes the template's texts before the runtime's manifest is made of them. */
function projectInput(edit = (text: string) => text): ProjectInput {
  const folder = folderWith({ "Logo.PNG": "logo", "shot.jpg": "shot" });
  const materials = [
    { role: "logo", sourcePath: join(folder, "Logo.PNG") },
    { role: "ui_image", sourcePath: join(folder, "shot.jpg") },
  ];
  // The edit comes before `packedArtifact` records the files, so the identity fits the edited text
  // and the refusal comes from the check of the content.
  const files = Object.fromEntries(Object.entries(templateFiles()).map(([path, text]) => [path, edit(text)]));
  const source = "export const Scene = (props) => props.clipCustomization;";
  return {
    stagingRoot: createTestFolder(),
    outputName: "project",
    scene: checkScene({ source, aliases: materials.map(materialAlias), props: { b: 1, a: 2 }, durationSeconds: 2 }),
    materials,
    template: {
      protocolVersion: "1",
      packageJson: files[TEMPLATE_FILES.packageJson]!.trimEnd(),
      packageLock: files[TEMPLATE_FILES.packageLock]!,
      thirdPartyNotices: files[TEMPLATE_FILES.thirdPartyNotices]!,
    },
    templateIdentity: packedArtifact("core", files).record,
    trustedRegistries: PRACTICE_REGISTRIES,
    identity: { selectedStyleKey: "style", recipeHash: "v1-a", frozenEnvelopeHash: "v1-b" },
  };
}

test("a project holds copies of the materials, and a second call leaves it alone", async () => {
  const input = projectInput();
  const { projectRoot } = await writeVideoCorvantaProject(input);
  // The second call fails at creating the project folder, before its cleanup applies, so the first
  // project must survive. The reads below confirm that.
  await expect(writeVideoCorvantaProject(input)).rejects.toThrow("EEXIST");
  expect(readdirSync(join(projectRoot, "assets"))).toEqual(["asset-001-logo.png", "asset-002-ui-image.jpg"]);
  expect(readFileSync(join(projectRoot, "assets/asset-001-logo.png"), "utf8")).toBe("logo");
  // The props went in as `b`, `a` and come out sorted.
  expect(readFileSync(join(projectRoot, "props.json"), "utf8")).toBe('{"a":2,"b":1}\n');
});

test("the scene hash depends on a material's content, not on its place", async () => {
  const changed = projectInput();
  // Overwritten before any project is made, so the copy itself succeeds and only the digest and
  // size differ.
  writeFileSync(changed.materials[1]!.sourcePath, "other");
  const [one, same, other] = await Promise.all(
    [projectInput(), projectInput(), changed].map(writeVideoCorvantaProject),
  );
  expect(same!.sceneHash).toBe(one!.sceneHash);
  expect(other!.sceneHash).not.toBe(one!.sceneHash);
});

// Each row holds the text to find, its replacement and words of the expected error. `replace` with
// a string changes just the first match in each template file.
test.each([
  ['"private": true', '"private": "file:../x"', "contains a local path"],
  ['"private": true', '"private"', "JSON is invalid"],
  ['"react-dom"', '"left-pad"', "dependencies are invalid"],
  ['"scripts": {', '"scripts": { "postinstall": "sh",', "scripts are invalid"],
  ['"lockfileVersion": 3', '"lockfileVersion": 2', "lockfile is invalid"],
  ["registry.invalid/", "registry.invalid.example/", "lock identity is invalid"],
  ['        "typescript"', '        "other"', "package identities do not match"],
])("a template with %s turned into %s is refused", async (from, to, words) => {
  await expect(writeVideoCorvantaProject(projectInput((text) => text.replace(from, to)))).rejects.toThrow(words);
});

// Each row spoils one part of a valid input. With the role `logo`, for instance, the second
// material would be named `asset-002-logo.jpg`, while the scene declares `asset-002-ui-image.jpg`.
test.each<[string, (input: ProjectInput) => void]>([
  ["identity does not match", ({ template }) => Object.assign(template, { packageLock: "{}" })],
  ["trusted identity is incomplete", ({ templateIdentity }) => templateIdentity.entrypoints.pop()],
  ["size is out of bounds", ({ materials }) => writeFileSync(materials[1]!.sourcePath, "")],
  ["name does not match", ({ materials }) => Object.assign(materials[1]!, { role: "logo" })],
  [
    "contains a symlink",
    ({ materials: [, shot] }) => {
      // The link also ends in `.jpg`, so its name still matches the declared asset and the link is
      // the only thing left to refuse.
      symlinkSync(shot!.sourcePath, `${shot!.sourcePath}.jpg`);
      shot!.sourcePath += ".jpg";
    },
  ],
])("no project is left after: %s", { tags: "posix" }, async (words, spoil) => {
  const input = projectInput();
  spoil(input);
  await expect(writeVideoCorvantaProject(input)).rejects.toThrow(words);
  // The material rows fail at the second material, when the folder and the first copy already
  // exist, so an empty staging folder proves the cleanup.
  expect(readdirSync(input.stagingRoot)).toEqual([]);
});
