/*
 * Builds a complete render project in a new folder under the staging root and returns its manifest
 * along with the part of it that a preview needs. Identity, template, staging root and material
 * count are checked before anything is written. Materials are copied first, since their digests go
 * into the manifest, and the manifest is in turn one of the text files written last. A failure
 * after the folder is created removes the folder and passes the error on.
 */
import { lstat, mkdir, realpath, rm, writeFile } from "node:fs/promises";
import { dirname, relative, resolve } from "node:path";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { slug } from "../../../../shared/video/asset-names.ts";
import { assertIdentifier } from "../../../../shared/video/identifiers.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";
import { PROJECT_MANIFEST } from "../files/artifacts.ts";
import { isWithin } from "../files/link-free-path.ts";
import { sha256OfText } from "../files/text-digest.ts";
import type { RuntimeArtifact } from "../runtime/manifest.ts";
import type { ValidatedVideoCorvantaScene } from "../scene/scene-records.ts";
import { type ProjectTemplate, templateDigests, validateTemplate } from "./check-template.ts";
import { copyMaterials, type Material, type ProjectAsset } from "./copy-materials.ts";
import { COMPILER_CONFIGURATION, INDEX_SOURCE, jsonText, README, rootSource } from "./project-files.ts";

/**
 * `stagingRoot` must already exist and be free of links. `outputName` is only a wish: its slug
 * names the folder, so a slug of `film` gives `film-source`.
 */
export interface ProjectInput {
  stagingRoot: string;
  outputName: string;
  scene: ValidatedVideoCorvantaScene;
  /** One for each of the scene's asset names, in their order. */
  materials: readonly Material[];
  template: ProjectTemplate;
  templateIdentity: RuntimeArtifact;
  trustedRegistries: readonly string[];
  identity: { selectedStyleKey: string; recipeHash: string; frozenEnvelopeHash: string };
}

/**
 * Derived from `describeProject`, so a field added there appears here by itself.
 */
export type ProjectManifest = ReturnType<typeof describeProject>;

/** Writes the whole project into a new folder, or nothing. */
export async function writeVideoCorvantaProject(input: ProjectInput) {
  const { stagingRoot, scene, materials } = input;
  for (const key of ["selectedStyleKey", "recipeHash", "frozenEnvelopeHash"] as const) {
    assertIdentifier(input.identity?.[key], `Video Corvanta project identity ${key}`);
  }
  const template = validateTemplate(input.template, input.templateIdentity, input.trustedRegistries);
  await assertPlainDirectory(stagingRoot);
  // `copyMaterials` walks the materials only, so without this count a declared asset that has no
  // material would go unnoticed.
  if (materials.length !== scene.assetNames.length) {
    throw new Error("Video Corvanta material count does not match declared assets");
  }
  const projectRoot = resolve(stagingRoot, `${slug(input.outputName, "video")}-source`);
  if (!isWithin(stagingRoot, projectRoot)) throw new Error("Video Corvanta project path is unsafe");

  // Not recursive, so an existing folder fails with EEXIST. It must stay outside the `try`, or the
  // cleanup would delete the project of an earlier call.
  await mkdir(projectRoot, { mode: 0o700 });
  try {
    for (const folder of ["src", "assets"]) await mkdir(resolve(projectRoot, folder), { mode: 0o700 });
    const projectManifest = describeProject(
      input,
      template,
      await copyMaterials(materials, scene.assetNames, projectRoot),
    );
    for (const [path, text] of projectFiles(scene, template, projectManifest)) {
      await writeProjectFile(projectRoot, path, text);
    }
    const { sceneHash, sourceFiles, propsSha256, assets, profile, durationFrames } = projectManifest;
    // Leaves out the identity, the source hash and both version fields of the manifest.
    const previewInput = {
      sceneHash,
      sourceFiles,
      propsSha256,
      assets,
      profile,
      durationFrames,
      template: projectManifest.template,
    };
    return { projectRoot, sceneHash, projectManifest, previewInput };
  } catch (error) {
    await rm(projectRoot, { recursive: true, force: true });
    throw error;
  }
}

async function assertPlainDirectory(path: string): Promise<void> {
  // `lstat` refuses a root that is itself a link; the next line finds links higher up.
  if (!(await lstat(path)).isDirectory()) throw new Error("Video Corvanta staging root is unsafe");
  if (relative(await realpath(path), path) !== "") throw new Error("Video Corvanta staging root contains a symlink");
}

/** The scene hash covers all that determines the video, and binds the preview and the MP4 to this project. */
function describeProject({ scene, identity: given }: ProjectInput, template: ProjectTemplate, assets: ProjectAsset[]) {
  const { protocolVersion } = template;
  const { selectedStyleKey, recipeHash, frozenEnvelopeHash } = given;
  // Picked by name, so further fields on the given identity reach neither the hash nor the
  // manifest.
  const identity = { selectedStyleKey, recipeHash, frozenEnvelopeHash };
  // Whatever is added here changes the scene hash and also shows up in the manifest. Assets carry
  // their path inside the project, not their source path, so the same content from another folder
  // gives the same hash.
  const content = {
    sourceHash: scene.sourceHash,
    sourceFiles: scene.files.map(({ relativePath, sha256 }) => ({ relativePath, sha256 })),
    propsSha256: scene.propsSha256,
    assets,
    profile: VIDEO_CORVANTA_VIDEO_PROFILE,
    durationFrames: scene.durationFrames,
    template: templateDigests(template),
  };
  // `manifestVersion` stays outside the hash, so raising it alone keeps existing scene hashes.
  const sceneHash = sha256OfText(canonicalJson({ identity, protocolVersion, ...content }));
  return { manifestVersion: 1, protocolVersion, sceneHash, ...identity, ...content };
}

/**
 * Scene files bring their own paths and come first. As each file is created exclusively, a scene
 * file at `src/Root.tsx` would make the later write of that name fail instead of being replaced.
 */
function projectFiles(
  scene: ValidatedVideoCorvantaScene,
  template: ProjectTemplate,
  manifest: ProjectManifest,
): [path: string, text: string][] {
  return [
    ...scene.files.map(({ relativePath, source }): [string, string] => [relativePath, source]),
    ["src/Root.tsx", rootSource(scene.durationFrames)],
    ["src/index.ts", INDEX_SOURCE],
    ["package.json", template.packageJson],
    ["package-lock.json", template.packageLock],
    ["tsconfig.json", COMPILER_CONFIGURATION],
    ["props.json", `${scene.propsJson}\n`],
    ["README.md", README],
    ["THIRD_PARTY_NOTICES.md", template.thirdPartyNotices],
    [PROJECT_MANIFEST, jsonText(manifest)],
  ];
}

async function writeProjectFile(root: string, relativePath: string, contents: string): Promise<void> {
  const path = resolve(root, relativePath);
  // `resolve` follows `..` and absolute paths, so a scene file's path could otherwise lead out of
  // the project.
  if (!isWithin(root, path)) throw new Error("Video Corvanta project write path is unsafe");
  // Scene files may lie deeper than the folders made at the start.
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await writeFile(path, contents, { flag: "wx", mode: 0o600 });
}
