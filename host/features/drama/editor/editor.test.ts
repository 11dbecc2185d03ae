import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { startStandInEditor } from "../../../../dev/video-editor/stand-in-editor.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { resolveDravelleLaunch } from "./launch.ts";

async function start() {
  const editor = await startStandInEditor();
  onTestFinished(editor.close);
  const folder = createTestFolder();
  const host = createTestHost(folder);
  const { id: projectId, delivery } = host.createPromptCorvantaDramaProject({ brief: "一封信。" });
  const artifact = (kind: "mp4" | "srt" | "project", relativePath: string, digit: string) => {
    return { kind, relativePath, bytes: 1, sha256: digit.repeat(64) };
  };
  // Changes the project in place, so the tests need no export; this relies on `delivery` being the
  // host's own object. The srt stands before the mp4 on purpose, to show that the hand-off sorts
  // them.
  Object.assign(delivery, {
    status: "delivered",
    outputUri: "/films/final.mp4",
    artifacts: [artifact("srt", "final.srt", "b"), artifact("mp4", "final.mp4", "a")],
  });
  // Another host can be passed in, to play the same project after a restart.
  const handOff = (of = host) => of.handoffPromptCorvantaDramaEditor({ projectId, baseUrl: editor.origin });
  return { host, folder, delivery, editor, handOff };
}

test("a film is imported once, also after the user had to agree, a restart of the editor and one of the host", async () => {
  const { host, folder, delivery, editor, handOff } = await start();
  editor.behaviour.asksUser = true;
  const waiting = { status: "needs_attention", message: "Dravelle 需要在编辑器中确认此操作", importedCount: 0 };
  expect(await handOff()).toMatchObject(waiting);
  editor.behaviour.asksUser = false;
  // Restarted between the two calls, so the second begins with a state that was made with the
  // editor before its restart.
  editor.restart();
  const done = { status: "complete", editorUrl: expect.stringContaining("/projects/"), importedCount: 2 };
  expect(await handOff()).toMatchObject(done);
  expect([...editor.imported.values()].map(({ path }) => path)).toEqual([
    "/films/final.mp4",
    join("/films", "final.srt"),
  ]);

  // The next host reads the same folder, so the hand-off state must be on disk first.
  await host.saved();
  expect(await handOff(createTestHost(folder))).toMatchObject(done);
  // Still two: the new host has found both digests in the saved state and sent nothing again.
  expect(editor.imported.size).toBe(2);

  // `outputUri` is still set, so the refusal comes from the status and not from a missing film.
  delivery.status = "draft";
  await expect(handOff()).rejects.toThrow("请重新导出后再交给剪辑器");
  Object.assign(delivery, { status: "delivered", outputUri: "/films/second.mp4" });
  await handOff();
  // A new film replaces the project's state instead of adding a second one.
  expect([...host.dramaEditorHandoffs.values()]).toMatchObject([{ deliveryUri: "/films/second.mp4" }]);
});

test("one hand-off of a project runs at a time, and stays with its editor", async () => {
  const { host, handOff } = await start();
  // Not awaited: the project is marked busy before the first await inside, so the next call meets
  // the mark at once.
  const first = handOff();
  await expect(handOff()).rejects.toThrow("正在连接剪辑器，请等待");
  await first;
  const [projectId] = host.dramaEditorHandoffs.keys();
  const other = await startStandInEditor();
  onTestFinished(other.close);
  // The film is the same, so the known state is found, and its address differs from this one.
  const moved = host.handoffPromptCorvantaDramaEditor({ projectId: projectId!, baseUrl: other.origin });
  await expect(moved).rejects.toThrow("此交付已绑定另一剪辑器地址");
});

test("an editor that ends is started again", async () => {
  const host = createTestHost();
  // Answers 404, which still counts as running because the probe accepts any status below 500, and
  // exits 50 ms after a request. That gives the test an editor that ends by itself.
  const script = `require("node:http").createServer((_, answer) => {
    answer.writeHead(404).end();
    setTimeout(() => process.exit(), 50);
  }).listen(Number(process.env.EDITOR_PORT), "127.0.0.1");`;
  const scripts = { "dev:isolated": "node server.cjs" };
  const root = folderWith({ "package.json": JSON.stringify({ scripts }), "server.cjs": script });
  // Started and closed merely to learn a free port, which the script then listens on.
  const editor = await startStandInEditor();
  editor.close();
  vi.stubEnv("EDITOR_PORT", new URL(editor.origin).port);
  onTestFinished(() => void vi.unstubAllEnvs());
  await expect(host.ensureDravelle(editor.origin)).rejects.toThrow("请设置 CORVANTA_DRAVELLE_ROOT");
  // The spaces show that the path is trimmed.
  vi.stubEnv("CORVANTA_DRAVELLE_ROOT", ` ${root} `);
  // The second round proves the restart: the host starts an editor only while `dravelleProcess` is
  // null, so the test waits for that after each round.
  for (let time = 0; time < 2; time += 1) {
    await host.ensureDravelle(editor.origin);
    await expect.poll(() => host.dravelleProcess, { timeout: 20_000 }).toBeNull();
  }
});

test.each<[string, Record<string, string>, string]>([
  ["without scripts", {}, "has no dev:isolated or dev script"],
  ["whose sources are missing", { dev: "node --watch src/main.js" }, "incomplete: missing src/main.js"],
])("a checkout %s is refused", (_, scripts, message) => {
  // The folder holds nothing but package.json, so the script in the second row points to a file
  // that isn't there.
  const root = folderWith({ "package.json": JSON.stringify({ scripts }) });
  expect(() => resolveDravelleLaunch(root)).toThrow(message);
});

test("the editor serves only this machine, whatever starts it", () => {
  const root = folderWith({ "package.json": JSON.stringify({ scripts: { dev: "vite" } }) });
  // The environment asks for every network interface; the launch must override that with the
  // loopback address.
  const env = { ComSpec: "C:\\cmd.exe", DRAVELLE_MCP_HOST: "0.0.0.0" };
  expect(resolveDravelleLaunch(root, { platform: "win32", env })).toMatchObject({
    command: "C:\\cmd.exe",
    args: ["/d", "/s", "/c", "npm run dev"],
    env: { DRAVELLE_MCP_HOST: "127.0.0.1", DRAVELLE_MCP_PORT: "5199" },
  });
  // Outside Windows no command shell is put in between, so the arguments are npm's own.
  expect(resolveDravelleLaunch(root, { platform: "darwin", env }).args).toEqual(["run", "dev"]);
});
