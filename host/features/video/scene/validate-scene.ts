// The static check of a scene. It never runs the source, and no such check is complete: the driver's browser is locked too.
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import {
  isRenderableDuration,
  MAX_PROPS_BYTES,
  MAX_VIDEO_CORVANTA_ASSETS,
  MAX_VIDEO_CORVANTA_SOURCE_FILES,
  MAX_VIDEO_CORVANTA_SOURCE_TOTAL_BYTES,
  VIDEO_CORVANTA_VIDEO_PROFILE,
} from "../../../../shared/video/limits.ts";
import { sha256OfText } from "../files/text-digest.ts";
import { refuse, VideoCorvantaSourceContractError } from "./contract-error.ts";
import { reservedModulePaths, safeModulePath } from "./module-paths.ts";
import { validateModule } from "./module-walk.ts";
import { validateAssetNames } from "./rules/asset-names.ts";
import { validateProps } from "./rules/props.ts";
import {
  validateRequiredScenePropNames,
  validateRequiredSceneProps,
  validateSceneExport,
} from "./rules/scene-export.ts";
import {
  SCENE_ENTRYPOINT,
  type SceneModule,
  type ValidatedVideoCorvantaScene,
  type VideoCorvantaSceneSourceInput,
} from "./scene-records.ts";
import { createSourceProgram } from "./source-program.ts";

/** Stops at the first violation. Whatever it throws is a `VideoCorvantaSourceContractError`. */
export function validateVideoCorvantaSceneSource(input: VideoCorvantaSceneSourceInput): ValidatedVideoCorvantaScene {
  // A refusal made by a rule keeps its own reason. Anything else that is thrown, say by the parser
  // or while reading a malformed input, is turned into a refusal with the same message, so callers
  // have one error type to handle.
  try {
    return validate(input);
  } catch (error) {
    if (error instanceof VideoCorvantaSourceContractError) throw error;
    return refuse(error instanceof Error ? error.message : "Video Corvanta source contract validation failed");
  }
}

/**
 * Bounds on counts, duration and props come first, then paths and sizes, and the sources are
 * parsed last, so an oversized input is refused before a program is built from it. The result is
 * put together after all checks have passed.
 */
function validate(input: VideoCorvantaSceneSourceInput): ValidatedVideoCorvantaScene {
  const { assetNames, durationSeconds, props } = input;
  // The array test matters at run time, whatever the declared type says: a string has a length too
  // and would get past the bounds alone.
  if (!Array.isArray(input.files) || input.files.length < 1 || input.files.length > MAX_VIDEO_CORVANTA_SOURCE_FILES) {
    refuse("Video Corvanta source file count is out of bounds");
  }
  if (!Array.isArray(assetNames) || assetNames.length > MAX_VIDEO_CORVANTA_ASSETS) {
    refuse("Video Corvanta asset count is out of bounds");
  }
  if (!isRenderableDuration(durationSeconds)) refuse("Video Corvanta duration is out of bounds");
  // The props are checked before they are serialized, so the canonical text that is measured and
  // hashed below comes from a value that has passed the rules on keys and depth.
  validateProps(props);
  const propsJson = canonicalJson(props);
  // The limit is in UTF-8 bytes, not characters: a Chinese character counts as three.
  if (Buffer.byteLength(propsJson) > MAX_PROPS_BYTES) refuse("Video Corvanta props exceed the maximum size");

  const modules = keepModules(input.files);
  const entry = modules.find(({ relativePath }) => relativePath === SCENE_ENTRYPOINT);
  if (!entry) refuse("Video Corvanta source must include canonical src/Scene.tsx");
  const requiredProps = validateRequiredScenePropNames(input.requiredSceneProps);
  validateSources(modules, validateAssetNames(assetNames), requiredProps);

  // filter makes a new array, so sorting leaves the module list as it was. No two paths are equal
  // in lower case by now, which lets the order depend on the paths alone and not on how the caller
  // listed them.
  const others = modules
    .filter((module) => module !== entry)
    .sort((one, other) => one.relativePath.toLowerCase().localeCompare(other.relativePath.toLowerCase()));
  const files = [entry, ...others].map((module) => ({ ...module, sha256: sha256OfText(module.source) }));
  // The source hash covers the path and digest of each file in the sorted order, so renaming a
  // file changes it as much as editing one does. Props and assets are left out of it; the props
  // have their own hash.
  return {
    entrypoint: SCENE_ENTRYPOINT,
    files,
    props,
    propsJson,
    propsSha256: sha256OfText(propsJson),
    assetNames: [...assetNames],
    durationSeconds,
    durationFrames: durationSeconds * VIDEO_CORVANTA_VIDEO_PROFILE.fps,
    sourceHash: sha256OfText(canonicalJson(files.map(({ relativePath, sha256 }) => ({ relativePath, sha256 })))),
  };
}

/**
 * Returns the modules under their normalized paths, in the order given. The map is keyed by the
 * lower-case path, because two names that differ in case alone would be one file on some file
 * systems, while the value keeps the spelling.
 */
function keepModules(files: readonly SceneModule[]): SceneModule[] {
  const kept = new Map<string, SceneModule>();
  let bytes = 0;
  for (const { relativePath: given, source } of files) {
    const relativePath = safeModulePath(given) ?? refuse("Video Corvanta source path is unsafe");
    const key = relativePath.toLowerCase();
    if (reservedModulePaths.has(key)) refuse("Video Corvanta source path is reserved");
    if (kept.has(key)) refuse("Video Corvanta source contains a duplicate path");
    if (typeof source !== "string" || source === "") refuse("Video Corvanta source is empty");
    // The sum runs over all files and is tested after each one, so the loop ends at the file that
    // exceeds the limit.
    bytes += Buffer.byteLength(source);
    if (bytes > MAX_VIDEO_CORVANTA_SOURCE_TOTAL_BYTES) refuse("Video Corvanta source size is out of bounds");
    kept.set(key, { relativePath, source });
  }
  return [...kept.values()];
}

/**
 * Builds one program for all modules, so that the type checker can tell a local name from a global
 * and follow imports between files. Modules are checked in the order given; the use of the
 * required props is checked last, once each module has passed its own rules.
 */
function validateSources(modules: SceneModule[], assets: Set<string>, requiredProps: readonly string[]): void {
  const program = createSourceProgram(modules);
  const checker = program.getTypeChecker();
  const modulePaths = new Set(modules.map(({ relativePath }) => relativePath.toLowerCase()));
  // Looking up a file that the program doesn't hold ends in a refusal, so the code below can count
  // on having a source file.
  const parsed = (path: string) =>
    program.getSourceFile(path) ?? refuse(`Video Corvanta source could not be parsed: ${path}`);

  for (const { relativePath } of modules) {
    const file = parsed(relativePath);
    validateModule({ file, checker, modulePaths, assets });
    if (relativePath === SCENE_ENTRYPOINT) validateSceneExport(file);
  }
  validateRequiredSceneProps(requiredProps, parsed(SCENE_ENTRYPOINT), checker);
}
