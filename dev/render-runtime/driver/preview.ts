// The preview is a folder that works from "file:", and it is also the page from which the frames are captured.
import { hash } from "node:crypto";
import { constants, copyFile, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type TypeScript from "typescript-api";
import { PREVIEW_SIDECAR } from "../../../host/features/video/files/artifacts.ts";
import type { SceneModule } from "../../../host/features/video/scene/scene-records.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../shared/video/limits.ts";
import { BUNDLE_GLOBAL } from "../player/scene-bundle.ts";

/**
 * What a preview is made from. The props and the module sources go into the page as text, while
 * the assets are copied beside it.
 */
export interface Clip {
  /**
   * Written into the page and into the sidecars of the preview and the MP4, which ties all three
   * to the same scene.
   */
  sceneHash: string;
  durationFrames: number;
  props: unknown;
  modules: SceneModule[];
  /** The file of each asset, by its name. */
  assets: Record<string, string>;
}

export interface PreviewTools {
  /** The same compiler as in the host's check, so that what runs is what was checked. */
  ts: typeof TypeScript;
  /** The player with React and the framework, as one classic script. */
  player: string;
}

const { width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;

/**
 * The sidecar is written last, so a folder that has one also has its assets and its page.
 */
export async function writePreview(folder: string, clip: Clip, { ts, player }: PreviewTools): Promise<void> {
  const { sceneHash, durationFrames } = clip;
  // Not recursive: it fails if the folder exists already or its parent doesn't. The mode keeps
  // other users of the machine out.
  await mkdir(folder, { mode: 0o700 });
  for (const [name, file] of Object.entries(clip.assets)) {
    // Shares the blocks with the original where the file system can do that, and makes an ordinary
    // copy elsewhere.
    await copyFile(file, join(folder, name), constants.COPYFILE_FICLONE);
  }
  // Classic scripts run in the order of the page, so the bundle must come before the player for
  // its global to be set when the player starts.
  await writeFile(join(folder, "index.html"), page(sceneHash, [sceneScript(clip, ts), player]));
  await writeFile(join(folder, PREVIEW_SIDECAR), `${JSON.stringify({ sceneHash, durationFrames })}\n`);
}

/**
 * Turns each module into a function under its lower-case path, so that loading the script runs
 * none of them. Scene.tsx becomes the key "scene.tsx" with a function that takes require and
 * exports.
 */
function sceneScript({ modules, props, assets, durationFrames }: Clip, ts: typeof TypeScript): string {
  // CommonJS output calls require and fills exports, which are the two parameters of the wrapper
  // below. The import that the JSX setting adds goes through the same require.
  const compilerOptions = {
    jsx: ts.JsxEmit.ReactJSX,
    target: ts.ScriptTarget.ES2022,
    module: ts.ModuleKind.CommonJS,
    esModuleInterop: true,
    removeComments: true,
  };
  // Each file is compiled alone and its types aren't checked here.
  const compiled = modules.map(({ relativePath: fileName, source }) => {
    const { outputText } = ts.transpileModule(source, { fileName, compilerOptions });
    return `${JSON.stringify(fileName.toLowerCase())}: function (require, exports) {\n${outputText}}`;
  });
  // The test for touchesElements is a search of the source text: the word ref, or a name that ends
  // in Effect, such as useLayoutEffect. A mention in a comment counts too.
  const data = {
    ...VIDEO_CORVANTA_VIDEO_PROFILE,
    durationInFrames: durationFrames,
    props,
    assets: Object.keys(assets),
    touchesElements: modules.some(({ source }) => /\bref\b|Effect\b/.test(source)),
  };
  return `globalThis.${BUNDLE_GLOBAL} = { ...${JSON.stringify(data)}, modules: {\n${compiled.join(",\n")}\n} };`;
}

/**
 * The scripts are inside the page because its policy can then name them by digest: no other script runs, not even
 * another file of the disk.
 */
function page(sceneHash: string, sources: string[]): string {
  // Both replacements must come before the digests are taken. The HTML parser turns every line
  // ending into a plain line feed, so a carriage return left here would make the digest differ.
  // The escaped less-than sign keeps its meaning inside a string, but can no longer end the script
  // element early.
  const scripts = sources.map((source) => source.replace(/\r\n?/g, "\n").replace(/<(?=\s*\/\s*script|!--)/gi, "\\x3C"));
  const policy = [
    "default-src 'none'",
    `script-src ${scripts.map((script) => `'sha256-${hash("sha256", script, "base64")}'`).join(" ")}`,
    "style-src 'unsafe-inline'",
    ...["img-src", "media-src", "font-src"].map((kind) => `${kind} file: data:`),
    "form-action 'none'",
    "base-uri 'none'",
    "require-trusted-types-for 'script'",
    "trusted-types 'none'",
  ];
  // The scripts must stand between their tags exactly as they were hashed; one added space or line
  // break and the browser refuses to run them.
  return `<!doctype html>
<html data-corvanta-probe-protocol="frame-query-v2" data-corvanta-scene-hash="${sceneHash}"
  data-corvanta-autoplay-count="1" data-corvanta-final-hold="true">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy.join("; ")}">
<title>Video Corvanta</title>
<style>
  * { box-sizing: border-box; }
  body { margin: 0; height: 100vh; display: grid; place-content: center; overflow: hidden; background: #111113; }
  #target { position: relative; overflow: hidden; }
  #stage { position: absolute; width: ${width}px; height: ${height}px; overflow: hidden; contain: paint;
    transform-origin: 0 0; background: #fff; font-family: Inter, sans-serif; }
  #replay, #failure { position: fixed; left: 50%; translate: -50%; color: #fff; font: 500 14px system-ui, sans-serif; }
  #replay { bottom: 24px; padding: 9px 22px; border: 1px solid #fff4; border-radius: 99px; background: #111113cc; cursor: pointer; }
  #failure:not(:empty) { top: 45%; padding: 12px 18px; border-radius: 10px; background: #111113; }
</style>
<div id="target" data-corvanta-preview-target="frame-query-v2"><div id="stage"></div></div>
<button id="replay" data-corvanta-replay="true" hidden></button>
<p id="failure" role="alert"></p>
<div id="pictures" hidden></div>
${scripts.map((script) => `<script>${script}</script>`).join("\n")}
</html>
`;
}
