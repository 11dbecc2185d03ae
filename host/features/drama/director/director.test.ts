/*
 * Tests the desk from the folder search through the served responses to the saved frames and
 * set-ups. The server tests use real folders and a real loopback server, which startRuntime sets
 * up with a count of the searches. The save tests run against a test host and look at the project
 * and shot objects they already hold, since saving changes these in place.
 */
import { readdirSync, readFileSync, symlinkSync } from "node:fs";
import { request as send } from "node:http";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { onePixel } from "../../../agent/turn/scripted-host.fixture.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { createPromptCorvantaDramaDirectorRuntime } from "./desk-server.ts";
import { findPreparedRoot } from "./prepared-folder.ts";

/**
 * The upper-case tag, the unquoted type, the single quotes and the leading slash are forms that
 * the search in the page has to cope with.
 */
const desk = { "index.html": `<SCRIPT type=module SRC='/desk.js'></SCRIPT><link href="desk.css">` };
const whole = { ...desk, "desk.js": "start()", "desk.css": "a{}" };

function startRuntime(root: string) {
  // Counts how often the runtime asks for its folders, which shows whether calls shared one start.
  let searches = 0;
  const candidateRoots = async () => {
    searches += 1;
    return [root];
  };
  const runtime = createPromptCorvantaDramaDirectorRuntime({ candidateRoots });
  // Runs after a failed assertion too, so no server outlives its test.
  onTestFinished(() => runtime.dispose());
  return { runtime, searches: () => searches };
}

/** As `curl --path-as-is`: nothing tidies the path on its way. */
async function ask(address: string, path: string, method = "GET") {
  // The path goes to request apart from the address. Inside a URL, "/../" would be resolved before
  // sending, and the server's own check would go untested.
  const { hostname, port } = new URL(address);
  const response = await new Promise<import("node:http").IncomingMessage>((resolve, reject) => {
    send({ hostname, port, path, method }, resolve).on("error", reject).end();
  });
  return { status: response.statusCode, type: response.headers["content-type"], body: await text(response) };
}

// Each row breaks one rule for a whole desk. In the last one the page names files that the folder
// does not hold.
test.each<[string, Record<string, string>]>([
  ["without a script", { "index.html": "<p>" }],
  ["with a script from elsewhere", { ...whole, "index.html": '<script src="https://a.example/desk.js"></script>' }],
  ["with a query behind its script", { ...whole, "index.html": '<script src="desk.js?v=1"></script>' }],
  ["with an empty style sheet", { ...whole, "desk.css": "" }],
  ["without its script", desk],
])("a desk %s is passed over", async (_, files) => {
  const prepared = folderWith(whole);
  // A blank entry, a folder that does not exist and the broken desk come before the whole one, so
  // none of them may end the search. The result is a real path, so toBe needs folderWith to give
  // one free of links.
  expect(await findPreparedRoot(["", join(prepared, "gone"), folderWith(files), prepared])).toBe(prepared);
  await expect(findPreparedRoot([folderWith(files)])).rejects.toThrow("导演台组件尚未准备好");
});

test("the desk is served from one server, and nothing outside its folder", { tags: "posix" }, async () => {
  const folder = folderWith({ "secret.txt": "secret" });
  // The desk lies directly below the folder with secret.txt, so "/../secret.txt" names a file that
  // exists. The 404 then comes from the check and not from absence.
  const root = folderWith({ ...whole, "scene/房间.glb": "glTF" }, join(folder, "desk"));
  symlinkSync(join(folder, "secret.txt"), join(root, "link.txt"));
  const { runtime, searches } = startRuntime(root);
  const [{ url }, again] = await Promise.all([runtime.ensure(), runtime.ensure()]);
  // Two calls at once and one afterwards get the same address from a single search.
  expect([again.url, (await runtime.ensure()).url, searches()]).toEqual([url, url, 1]);

  expect(await ask(url, "/corvanta-bridge.html?nonce=1")).toMatchObject({ status: 200, type: /^text\/html/ });
  expect(await ask(url, "/")).toMatchObject({ status: 200, body: desk["index.html"] });
  expect(await ask(url, "/desk.js")).toMatchObject({ type: "text/javascript; charset=utf-8", body: "start()" });
  expect(await ask(url, encodeURI("/scene/房间.glb"), "HEAD")).toMatchObject({ status: 200, body: "" });
  // In order: a climb in plain form and an encoded one, a link that leads out, a malformed escape,
  // a folder in place of a file, and a path that is absolute once its first slash is cut.
  for (const path of ["/../secret.txt", "/%2e%2e/secret.txt", "/link.txt", "/%", "/scene", "//etc/passwd"]) {
    expect(await ask(url, path)).toMatchObject({ status: 404, body: "Director resource unavailable" });
  }
  expect((await ask(url, "/", "POST")).status).toBe(405);
});

test("a desk that is closed while it starts leaves no server", async () => {
  const { runtime } = startRuntime(folderWith(whole));
  // Not awaited, so that dispose comes while the start is still searching for its folder.
  const starting = runtime.ensure();
  const disposed = runtime.dispose();
  await expect(starting).rejects.toThrow("导演台已关闭");
  await disposed;
  await expect(runtime.ensure()).rejects.toThrow("导演台已关闭");
  // The folder is still whole, so false can only come from the runtime being disposed.
  expect(await runtime.inspectAvailable()).toBe(false);
});

const dataUrl = `data:image/png;base64,${onePixel.toString("base64")}`;

test("a camera picture becomes the shot's only first frame, and its set-up is kept", () => {
  const host = createTestHost();
  const project = host.createPromptCorvantaDramaProject({ brief: "一个女孩捡到一封信。" });
  const [first, second] = project.shots;
  const inShot = { projectId: project.id, shotId: first!.id };
  // Sends this shot down the path of referTo that uses bindings. The second shot keeps its mode
  // and gets a plain reference.
  first!.referenceMode = "frames";
  host.savePromptCorvantaDramaFrame({ ...inShot, dataUrl });
  // One more byte at the end makes the content differ, while the signature at the start still
  // passes.
  const other = `data:image/png;base64,${Buffer.concat([onePixel, Buffer.from([0])]).toString("base64")}`;
  host.savePromptCorvantaDramaFrame({ ...inShot, dataUrl: other });
  const newest = project.assetRevisions.at(-1)!;
  expect(newest).toMatchObject({ revision: 2, kind: "scene", name: "机位首帧 · 镜头 1" });
  // The second picture has taken the place of the first one and does not stand beside it.
  expect(first!.referenceBindings).toEqual([{ assetRevisionId: newest.id, role: "first_frame" }]);
  expect(first!.assetRevisionIds).toEqual([newest.id]);

  host.savePromptCorvantaDramaFrame({ projectId: project.id, shotId: second!.id, dataUrl });
  expect(second).toMatchObject({ assetRevisionIds: [project.assetRevisions.at(-1)!.id] });
  expect(second!.referenceBindings).toBeUndefined();
  // The capture file only carries the picture over to the asset, so none may be left after three
  // saves.
  expect(readdirSync(join(dirname(host.storageFile), "prompt-corvanta-captures"))).toEqual([]);

  // The format check knows nothing of "own", yet it must come back from the file unchanged.
  const document = { projectSchemaVersion: 1, projectFingerprint: "f", project: { version: 1, cameras: [] }, own: 1 };
  host.savePromptCorvantaDramaDirection({ ...inShot, document });
  expect(JSON.parse(readFileSync(first!.directorDocumentUri!, "utf8"))).toEqual(document);
});

// Each row spoils one part of a save. "AAAA" follows the right prefix but decodes to three zero
// bytes, so it passes the first check of the picture and fails at the signature.
test.each([
  [{ dataUrl: dataUrl.replace("png", "jpeg") }, "相机截图必须是20MB以内的PNG"],
  [{ dataUrl: "data:image/png;base64,AAAA" }, "相机截图PNG无效"],
  [{ shotId: "gone" }, "项目或镜头不存在"],
  [{ document: { projectSchemaVersion: 2 } }, "导演台工程格式不受支持"],
])("a save with %j is refused", (changes, message) => {
  const host = createTestHost();
  const { id: projectId } = host.createPromptCorvantaDramaProject({ brief: "一封信。" });
  const save = { projectId, shotId: "shot-1", dataUrl, ...changes };
  const act = () =>
    "document" in changes
      ? host.savePromptCorvantaDramaDirection({ ...save, document: changes.document })
      : host.savePromptCorvantaDramaFrame(save);
  expect(act).toThrow(message);
  // A refusal must come before the project gets an asset.
  expect(host.promptCorvantaDramaProjects.projects[0]!.assetRevisions).toEqual([]);
});
