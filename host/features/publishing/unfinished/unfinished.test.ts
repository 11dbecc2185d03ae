/*
 * Checks what the next start makes of a publishing, an upload or a build that was killed in the
 * middle. Some tests hold a real run at a chosen request or build step and start a second host
 * beside it. Others write the run's note by hand, or give it straight to `clearLeftovers`, to set
 * file times and missing folders exactly. The checks look at both sides: the user's files on disk,
 * and what `listUnfinishedRuns` tells.
 */
import { spawn, spawnSync } from "node:child_process";
import { hash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { startPublishingHost } from "../publishing.fixture.ts";
import { inTurnOfProject } from "../runs.ts";
import { clearLeftovers } from "./leftovers.ts";
import type { NotedRun } from "./run-notes.ts";

// Has to exceed the 60 seconds that one test alone may wait for its build to begin.
vi.setConfig({ testTimeout: 120_000 });

/**
 * The deploy's folder beside the page, in which each run has a folder of its own. With a wrong
 * name the check that it is gone would pass at once.
 */
const workingFolder = ".quenvara-cloudflare-pages";

/** A host that is publishing a page, and the next one, which finds it killed after `killedAt` was asked of Cloudflare. */
async function killWhilePublishing(killedAt: RegExp) {
  const started = await startPublishingHost();
  const { host, cloudflare, restart, connectTo } = started;
  await connectTo(host);
  const folder = folderWith({ "page.html": "<h1>Mine</h1>" });
  const source = {
    kind: "html-file",
    origin: "manual-picker",
    sourcePath: join(folder, "page.html"),
    displayName: "Mine",
  } as const;
  // Tells that the run has reached the chosen request. Going on earlier would kill it at some
  // unknown step.
  const asked = Promise.withResolvers<void>();
  cloudflare.behaviour.before = (path) => {
    if (!killedAt.test(path)) return undefined;
    asked.resolve();
    // Never settles, so the run stays in the middle of this request.
    return new Promise(() => {});
  };
  // Caught here and not at the `await` below, since the run may fail before anybody waits for it.
  const killed = host.deployCloudflarePages({ source }).catch(() => {});
  await asked.promise;
  // The next host starts while the old run still hangs. If the old one were stopped first, it
  // could still finish with its note, and there might be nothing to find.
  const next = restart();
  // From here on requests are answered again, for the next host. The one already held stays
  // unanswered.
  cloudflare.behaviour.before = () => undefined;
  host.stopPublishing();
  await killed;
  return { cloudflare, folder, source, next, connectTo };
}

test("a page whose publishing was killed is named after the next start, and published to the same project", async () => {
  // At this request the project has already been asked for, so the run may be public and is listed
  // with an address.
  const { cloudflare, folder, source, next } = await killWhilePublishing(/deployments$/);
  const [run] = await next.listUnfinishedRuns();
  expect(run).toMatchObject({ kind: "deploy", name: "Mine", address: expect.stringMatching(/mine-\w+\.pages\.dev/) });
  // The run's own folder is removed first, and the outer one goes only if that leaves it empty. It
  // is polled for, as `listUnfinishedRuns` stops waiting for the clearing after ten seconds.
  await expect.poll(() => existsSync(join(folder, workingFolder))).toBe(false);

  const result = await next.deployCloudflarePages({ source });
  expect(result).toMatchObject({ url: expect.stringContaining((run?.address ?? "").split("/").at(-1)!) });
  expect(await next.listUnfinishedRuns()).toEqual([]);
  // One from the killed run and one from the second, which asks for the same project again.
  expect(cloudflare.asked.filter((request) => /^POST .*\/pages\/projects$/.test(request))).toHaveLength(2);
  // The folder of the deploy that ended stays, and that of the killed one has not come back.
  expect(readdirSync(join(folder, workingFolder))).toHaveLength(1);
});

test("a page that was killed in two runs goes again to the address of the chosen one", () => {
  const host = createTestHost();
  const source = { kind: "html-file", origin: "manual-picker", sourcePath: "/page.html", displayName: "Mine" } as const;
  // `noteDeploy` only takes a run up again if its account is strictly equal to that of the config,
  // which is null in a fresh host.
  const run = { kind: "deploy", name: "Mine", source, accountId: null, mayBePublic: true } as const;
  host.unfinishedRuns.set("1", { ...run, projectName: "mine-one" }).set("2", { ...run, projectName: "mine-two" });
  // Without the id "2" the first match would be taken, and the page would go to "mine-one".
  expect(host.noteDeploy(source, "mine-new", "2").projectName).toBe("mine-two");
  // The new note takes the place of "2". It isn't listed itself, since a run only joins the
  // unfinished ones through `leave` or at a later start.
  expect([...host.unfinishedRuns.keys()]).toEqual(["1"]);
});

test("a page that may have gone public can be taken down, and one that never reached Cloudflare says so", async () => {
  const { cloudflare, next } = await killWhilePublishing(/upload-token$/);
  const [run] = await next.listUnfinishedRuns();
  expect(await next.takeDownDeploy(run!.id)).toBe("done");
  expect(cloudflare.asked.at(-1)).toMatch(/^DELETE .*\/pages\/projects\/mine-/);
  expect(await next.listUnfinishedRuns()).toEqual([]);

  // Killed while the token is still being checked, before any project is asked for. The run is
  // listed all the same, but without an address.
  const early = await killWhilePublishing(/tokens\/verify$/);
  expect(await early.next.listUnfinishedRuns()).toEqual([expect.not.objectContaining({ address: expect.anything() })]);
});

test("another account neither takes a page down nor publishes it again, and a lost network is named", async () => {
  const { cloudflare, source, next, connectTo } = await killWhilePublishing(/deployments$/);
  const [run] = await next.listUnfinishedRuns();
  const { accounts } = cloudflare.behaviour;
  // The same host now has another account than the one in the note.
  await connectTo(next, [{ id: "f".repeat(32), name: "Another" }]);
  const request = { source, unfinishedId: run!.id };
  expect(await next.deployCloudflarePages(request)).toEqual({ code: "OTHER_ACCOUNT" });
  expect(await next.takeDownDeploy(run!.id)).toBe("other-account");
  // Neither refusal may change the note, or the page would stay public with nobody told of it.
  expect(await next.listUnfinishedRuns()).toEqual([run]);

  // Back to the first account, as the account is compared before the network is used and
  // "other-account" would hide "offline".
  await connectTo(next, accounts);
  cloudflare.close();
  expect(await next.takeDownDeploy(run!.id)).toBe("offline");
});

test.each([
  { killedAt: "/domains/managed", isClosed: false },
  { killedAt: "/objects/", isClosed: false },
  { killedAt: "/objects/", isClosed: true },
])(
  "an upload killed at $killedAt is named until the same bucket has taken one, which is public unless the user has closed it: $isClosed",
  async ({ killedAt, isClosed }) => {
    const { host, cloudflare, restart, connect } = await startPublishingHost();
    await connect();
    const items = [{ localPath: join(folderWith({ "a.txt": "a" }), "a.txt") }];
    // Sent twice unchanged. The second time the bucket is already there, so with "if-created" a
    // public address depends on what the killed run has noted.
    const request = {
      bucketName: "assets",
      createIfMissing: true,
      enableDevUrl: "if-created",
      keyPrefix: null,
      items,
    } as const;
    const asked = Promise.withResolvers<void>();
    cloudflare.behaviour.before = (path) => {
      if (!path.includes(killedAt)) return undefined;
      asked.resolve();
      return new Promise(() => {});
    };
    const killed = host.uploadR2Objects(request).catch(() => {});
    await asked.promise;
    const next = restart();
    cloudflare.behaviour.before = () => undefined;
    host.stopPublishing();
    await killed;
    expect(await next.listUnfinishedRuns()).toMatchObject([{ kind: "upload", name: "assets", count: 1 }]);
    // Stands for the user closing the bucket's public address between the two uploads, which the
    // second upload must not open again.
    if (isClosed) cloudflare.sites.clear();
    const devUrlBase = isClosed ? null : expect.stringMatching(/r2\.dev$/);
    expect(await next.uploadR2Objects(request)).toMatchObject({ successCount: 1, devUrlBase });
    expect(await next.listUnfinishedRuns()).toEqual([]);
  },
);

test("a killed build leaves the project's sources, its last pages and the user's copies as they were", async () => {
  const { host, restart } = await startPublishingHost();
  // The state before the build, and also what is expected after the kill. The build below deletes
  // or overwrites all of it in "dist".
  const files = {
    "src/data.js": "<h1>Leaves</h1>",
    "dist/index.html": "<h1>Leaves</h1>",
    "dist/old.js": "old",
    "dist/index-edited.html": "Edited by hand",
  };
  const project = folderWith({
    ...files,
    "package.json": '{"scripts":{"build":"node build.cjs"}}',
    "node_modules/.package-lock.json": "{}",
    "build.cjs": `const fs = require("fs"); fs.rmSync("dist/old.js"); fs.rmSync("dist/index-edited.html")
      fs.writeFileSync("dist/index.html", fs.readFileSync("src/data.js")); fs.writeFileSync("dist/new.js", "new")
      fs.writeFileSync("begun", ""); setInterval(() => {}, 1000)`,
  });
  const sourceHtmlPath = join(project, "dist/index.html");
  await host.readHtmlStudioPreview({ sourceHtmlPath });
  const killed = host
    .changeHtmlStudioProject({
      sourceHtmlPath,
      texts: [{ from: "Leaves", to: "Buds", position: 0, count: 1, isTitle: false }],
      pictures: [],
    })
    .catch(() => {});
  // The build writes "begun" last and then runs on without end, so by now "dist" is changed in
  // full and the build hasn't finished.
  await vi.waitUntil(() => existsSync(join(project, "begun")), { timeout: 60_000 });
  const next = restart();
  const readSource = async () => readFileSync(join(project, "src/data.js"), "utf8");
  // Clearing takes its turn at the start, so this read waits behind it. It finds "Leaves", though
  // the killed run had written "Buds" for its trial.
  expect(await inTurnOfProject(next, project, undefined, readSource)).toBe("<h1>Leaves</h1>");
  // The one entry is the note, which stays until the user has answered. The kept files of the last
  // build are gone.
  await expect.poll(() => readdirSync(join(host.storageRoot, "publishing-runs"))).toHaveLength(1);
  const present = Object.fromEntries(
    ["src", "dist"].flatMap((folder) =>
      readdirSync(join(project, folder)).map((name) => [
        `${folder}/${name}`,
        readFileSync(join(project, folder, name), "utf8"),
      ]),
    ),
  );
  // What the build has added stays: files are put back, but "new.js" isn't removed.
  expect(present).toEqual({ ...files, "dist/new.js": "new" });
  expect(await next.listUnfinishedRuns()).toMatchObject([{ kind: "page", name: "dist/index.html" }]);
  // Stopped only after the checks, so that the old host's own tidying can't be what put the files
  // back.
  host.stopPublishing();
  await killed;
});

test("a build that outlives the application is undone once it has ended", async () => {
  const project = folderWith({
    "kept/index.html": "last page",
    "kept/photo.jpg": "photo",
    "dist/index.html": "last page",
    "dist/photo.jpg": "photo",
  });
  const [folder, kept] = [join(project, "dist"), join(project, "kept")];
  // A minute is more than the five seconds of `outliveMs`, so what the build writes now would pass
  // for the user's, were it not seen running. It must also lie within the build's time limit,
  // after which the process id is no longer believed.
  const killedAt = new Date(Date.now() - 60_000);
  utimesSync(kept, killedAt, killedAt);
  const program = `const fs = require("fs"); fs.rmSync("dist/photo.jpg"); fs.writeFileSync("dist/index.html", "next page")`;
  // Not waited for: the process has to be still running when `clearLeftovers` looks.
  const { pid } = spawn(process.execPath, ["-e", program], { cwd: project, stdio: "ignore" });
  const run = { kind: "page", name: "dist/index.html" } as const;
  const lastBuild = { folder, kept, isReplaced: false, isUndone: true };
  const builder = { pid: pid!, startedAt: killedAt.getTime() };
  // `builder` is dropped in any case, while `lastBuild` would still be there if putting it back
  // had failed.
  expect(await clearLeftovers({ ...run, lastBuild, builder })).toEqual(run);
  expect(readFileSync(join(folder, "index.html"), "utf8")).toBe("last page");
  expect(readdirSync(folder)).toEqual(["index.html", "photo.jpg"]);
});

test("where a build ended unseen after a kill, what was written since by hand stays", async () => {
  const root = folderWith({
    "kept/index.html": "last",
    "kept/app.js": "last",
    "dist/index.html": "mine",
    "dist/app.js": "next",
  });
  const [folder, kept] = [join(root, "dist"), join(root, "kept")];
  const killedAt = new Date(Date.now() - 60_000);
  // "app.js" gets the time of the kill and so counts as the build's. "index.html" keeps the
  // present time, a minute later, and counts as the user's.
  for (const path of [kept, join(folder, "app.js")]) utimesSync(path, killedAt, killedAt);
  // This process has ended before its id is used, so the build wasn't seen to outlive the kill and
  // the short limit of five seconds holds.
  const { pid } = spawnSync(process.execPath, ["--version"]);
  const lastBuild = { folder, kept, isReplaced: false, isUndone: true };
  await clearLeftovers({ kind: "page", name: "", lastBuild, builder: { pid, startedAt: killedAt.getTime() } });
  expect(["index.html", "app.js"].map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(["mine", "last"]);
});

/** A project whose build was killed, and then it was moved or its drive was taken out. */
function killAndMove(run: Pick<NotedRun, "kind" | "source" | "projectName">) {
  const storage = folderWith({ "publishing-runs/kept/index.html": "last", "publishing-runs/kept/photo.jpg": "photo" });
  const drive = folderWith({ "tea/src/data.js": "Buds", "tea/dist/index.html": "next" });
  const project = join(drive, "tea");
  const path = join(project, "src/data.js");
  // The digest is that of the present "Buds", which marks the file as the run's own work. With any
  // other digest `restoreFile` would leave it alone.
  const changedFiles = [{ path, original: btoa("Leaves"), digest: hash("sha256", "Buds") }];
  const kept = join(storage, "publishing-runs/kept");
  const lastBuild = { folder: join(project, "dist"), kept, isReplaced: false, isUndone: true };
  const source = { kind: "node-project", origin: "manual-picker", sourcePath: project, displayName: "Tea" } as const;
  const note = {
    name: "Tea",
    changedFiles,
    lastBuild,
    ...run,
    ...(run.kind === "deploy" && { source, accountId: null }),
  };
  // The file name gives the run its id, "1".
  writeFileSync(join(storage, "publishing-runs/1.json"), JSON.stringify(note));
  // Now `requireProject` fails for each step in the project, and its traces stay in the note for a
  // later start.
  renameSync(project, join(drive, "moved"));
  const open = () => createTestHost(storage);
  return {
    drive,
    source,
    open,
    // Unlike `open`, waits until the clearing has been tried.
    async start() {
      const host = open();
      await host.killedRunsSettled;
      return host;
    },
    bringBack: () => renameSync(join(drive, "moved"), project),
    // "photo.jpg" lies only among the kept files, so reading it proves that the last build was put
    // back.
    read: () => ["src/data.js", "dist/photo.jpg"].map((name) => readFileSync(join(project, name), "utf8")),
    notes: () => readdirSync(join(storage, "publishing-runs")),
  };
}

test("a project that isn't there after a kill is put in order, and named, once it is back", async () => {
  const { drive, start, bringBack, read } = killAndMove({ kind: "page" });
  // A page's run is named only once its project is as it was, and here that has failed.
  expect(await (await start()).listUnfinishedRuns()).toEqual([]);
  // The failed attempt must not make a new "tea" folder where the project used to be.
  expect(readdirSync(drive)).toEqual(["moved"]);
  bringBack();
  // Takes a new host, since leftovers are only looked at once in a start.
  expect(await (await start()).listUnfinishedRuns()).toMatchObject([{ kind: "page", name: "Tea" }]);
  expect(read()).toEqual(["Leaves", "photo"]);
});

test("a killed publishing that is dismissed while its project is put in order isn't named again", async () => {
  const host = killAndMove({ kind: "deploy", projectName: "tea-1" }).open();
  // Comes before the clearing has ended. The run is listed from the very start, so it can be
  // dismissed now, and `settleKilledRun` must notice that it is gone instead of listing it again.
  host.forgetUnfinishedRun("1");
  expect(await host.listUnfinishedRuns()).toEqual([]);
});

test("after a kill behind the end of a build the new page stays, and nobody hears of it", async () => {
  const storage = folderWith({ "publishing-runs/kept/index.html": "last" });
  const project = folderWith({ "dist/index.html": "next" });
  const [folder, kept] = [join(project, "dist"), join(storage, "publishing-runs/kept")];
  // With `isReplaced` the new page was complete, and only the kept files are left to remove. The
  // empty `changedFiles` has to go from the note as well, since `forgetRun` would keep the file
  // for it.
  const note = { kind: "page", name: "Tea", changedFiles: [], lastBuild: { folder, kept, isReplaced: true } };
  writeFileSync(join(storage, "publishing-runs/1.json"), JSON.stringify(note));
  // Listing waits for the clearing, so the checks below see its result.
  expect(await createTestHost(storage).listUnfinishedRuns()).toEqual([]);
  expect(readFileSync(join(folder, "index.html"), "utf8")).toBe("next");
  expect(readdirSync(join(storage, "publishing-runs"))).toEqual([]);
});

test.each(["dismissed", "published again"])(
  "what couldn't be put back of a killed publishing still is after it was %s",
  async (answer) => {
    const { source, start, bringBack, read, notes } = killAndMove({ kind: "deploy", projectName: "tea-1" });
    const host = await start();
    const [run] = await host.listUnfinishedRuns();
    // The second click finds the run no longer listed and must do nothing. Otherwise it would
    // delete the note that still says what to put back. Publishing again forgets the old run in
    // the same way, and `end` removes only the new note.
    if (answer === "dismissed") for (const _click of [1, 2]) host.forgetUnfinishedRun(run!.id);
    else host.noteDeploy(source, "tea-2", run!.id).end();
    expect(await host.listUnfinishedRuns()).toEqual([]);
    bringBack();
    // The note is marked as forgotten, so this start puts the files back without naming the run.
    expect(await (await start()).listUnfinishedRuns()).toEqual([]);
    expect(read()).toEqual(["Leaves", "photo"]);
    // With nothing left to put back, both the note and the kept files are gone.
    expect(notes()).toEqual([]);
  },
);
