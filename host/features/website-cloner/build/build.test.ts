/*
 * Drives the loop of install, build and repair through a test host, with a shell script in place
 * of npm and scripted replies in place of a model. Files in the project steer that script:
 * `offline` fails the install, `hangs` stalls the build, BROKEN under `src` fails it, and
 * `no-export` lets it pass without output. Each call is logged in `runs`, which the tests compare
 * with the state of the task chain. The last two tests need no host and check the install and
 * build commands themselves.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, readdirSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { delimiter, join } from "node:path";
import { expect, test, vi } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { startThread, write } from "../../../permissions/approvals/approvals.fixture.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { sampleProject, withReplaced } from "../sample-project.fixture.ts";
import { buildWebsiteClonerBuildVerificationApproval } from "./build-commands.ts";

// Does what the files of the project tell it to.
const npm = `#!/bin/sh
echo "$*" | sed 's/ --no-workspaces//' >> runs
[ "$1" = install ] && { [ ! -e offline ]; exit; }
[ -e hangs ] && sleep 600
grep -rl BROKEN src | sed 's/$/: Type error/' | grep . && exit 1
[ -e no-export ] || { mkdir -p out; echo page > out/index.html; }
`;

const [footer, page, data] = ["src/components/Footer.tsx", "src/app/page.tsx", "src/lib/site-data.ts"];
/**
 * `broken` appends the marker that the script searches for, and `repaired` is a model reply that
 * writes the intact content back, with paths that start at the workspace.
 */
const broken = (...paths: string[]) => Object.fromEntries(paths.map((path) => [path, `${sampleProject[path]}BROKEN`]));
const repaired = (...paths: string[]) => ({
  toolCalls: paths.map((path) => write(`site/${path}`, sampleProject[path]!)),
});

/**
 * Lets the model finish a first turn, then starts the chain by hand in its generation phase.
 * `written` holds replies to give before the closing "Written.", and a write that asks for
 * approval gets it here, so each test begins with a settled thread.
 */
async function startClone(changes: Record<string, string> = {}, ...written: ReturnType<typeof repaired>[]) {
  const programs = folderWith({ npm });
  chmodSync(join(programs, "npm"), 0o755);
  // The script's folder comes first, so it is found before a real npm, while `sed` and `grep` stay
  // reachable behind it.
  vi.stubEnv("PATH", programs + delimiter + process.env.PATH);
  const files = Object.entries({ ...sampleProject, ...changes }).map(([path, content]) => [`site/${path}`, content]);
  const thread = await startThread({ files: Object.fromEntries(files) });
  await thread.ask("Make the site", ...written, { text: "Written." });
  if (thread.approval()) await thread.approve();
  const { host, sessionId, workspace } = thread;
  const turn = thread.session().messages.findLast(({ role }) => role === "user")!.id;
  host.taskChains.startChain(sessionId, "website-cloner", turn, "generation");
  return Object.assign(thread, {
    stage: () => host.stageWebsiteClonerBuildVerification(sessionId, turn, "Clone", join(workspace, "site"), "Written"),
    // An absent log means that npm was never called and gives an empty list.
    runs: () => thread.file("site/runs")?.trim().split("\n") ?? [],
    chain() {
      const { state, phase } = thread.host.taskChains.getChain(sessionId)!;
      return `${state} ${phase}`;
    },
  });
}

test("files that depend on each other are repaired in batches under one card, and the second build delivers", {
  tags: "posix",
}, async () => {
  const clone = await startClone(broken(page, footer));
  await clone.stage();
  // Staging raises the card and runs nothing.
  expect([clone.chain(), clone.runs()]).toEqual(["awaiting_approval build-approval", []]);

  // The model first talks instead of writing, names one file from the project's folder, and adds one of its own.
  const stray = { toolCalls: [write(footer, sampleProject[footer]!), write("site/src/other.ts", "")] };
  // The first reply holds no file, so the same batch is asked again. The second brings the footer,
  // while `other.ts` is dropped because it isn't a target. That leaves the page, which the third
  // reply supplies.
  clone.gateway.scriptReplies({ text: "I would repair it." }, stray, repaired(page));
  await clone.approve();
  expect([clone.chain(), clone.approval()?.title]).toEqual([
    "awaiting_approval repair-1",
    "Repair 2 Website Cloner files",
  ]);
  // Collected repairs stay in memory until their card is approved, so the file on disk is still
  // broken.
  expect(clone.file(`site/${page}`)).toContain("BROKEN");

  await clone.approve();
  expect([clone.chain(), clone.runs()]).toEqual(["completed delivered", ["install", "run build", "run build"]]);
  // The footer was named from the project's folder, yet nothing may appear under that path in the
  // workspace itself.
  expect([clone.file("site/src/other.ts"), clone.file(footer)]).toEqual([null, null]);
  expect(clone.session().runtimeSummary).toMatchObject({ state: "completed", verificationStatus: "passed" });
});

test("repairs that are allowed after a restart still lead to the build", { tags: "posix" }, async () => {
  const clone = await startClone(broken(page, footer), { toolCalls: [write("site/TARGET_SNAPSHOT.json", "{}")] });
  await clone.stage();
  clone.gateway.scriptReplies(repaired(page, footer));
  await clone.approve();
  expect(clone.approval()?.title).toBe("Repair 2 Website Cloner files");

  // The restart drops the loop that waited for this card. The approved files are still written,
  // but a new card for install and build follows instead of the build.
  await clone.restart();
  await clone.approve();
  expect([clone.file(`site/${page}`)?.includes("BROKEN"), clone.chain()]).toEqual([
    false,
    "awaiting_approval build-approval",
  ]);
  // This time the card for install and build is the one that has to restore the loop.
  await clone.restart();
  await clone.approve();
  expect([clone.chain(), clone.session().runtimeSummary?.state]).toEqual(["completed delivered", "completed"]);
});

test("the repair of one file that is allowed after a restart leads to the build", { tags: "posix" }, async () => {
  const clone = await startClone(broken(footer), { toolCalls: [write("site/TARGET_SNAPSHOT.json", "{}")] });
  await clone.stage();
  clone.gateway.scriptReplies(repaired(footer));
  await clone.approve();
  await clone.restart();
  // The model asked for this write itself, so it is told the result and needs one more reply to
  // end its turn.
  clone.gateway.scriptReplies({ text: "Repaired." });
  await clone.approve();
  expect([clone.file(`site/${footer}`)?.includes("BROKEN"), clone.chain()]).toEqual([
    false,
    "awaiting_approval build-approval",
  ]);
  await clone.approve();
  expect(clone.chain()).toBe("completed delivered");
});

test("one broken file gets a whole turn, whose model hears that its write ran", { tags: "posix" }, async () => {
  const clone = await startClone(broken(footer));
  await clone.stage();
  clone.gateway.scriptReplies(repaired(footer), { text: "Repaired." });
  await clone.approve();
  // The first approval starts install and build, and this second one allows the repair.
  await clone.approve();
  expect(clone.toolResults().join()).toContain("Footer.tsx");
  expect([clone.chain(), clone.session().runtimeSummary?.state]).toEqual(["completed delivered", "completed"]);
});

test("under full access nothing is asked, and a broken contract is repaired before any build", {
  tags: "posix",
}, async () => {
  const clone = await startClone(withReplaced(data, "footer:", "end:"));
  clone.setMode("auto");
  clone.gateway.scriptReplies(repaired(data), ...Array(3).fill({ text: "That is all." }));
  await clone.stage();
  // A single build in the log shows that the contract was repaired before npm ran.
  expect([clone.chain(), clone.runs(), clone.approval()]).toEqual([
    "completed delivered",
    ["install", "run build"],
    null,
  ]);
});

test("a rule that asks for the build, also one added while a card waits, holds the loop without losing it", {
  tags: "posix",
}, async () => {
  const clone = await startClone();
  await clone.stage();
  clone.setRules("commands", { ask: ["npm run"] });
  // The rule arrives while the first card waits, so the first approval runs nothing yet. The
  // second lets the install through and the third the build.
  for (const runs of [[], ["install"], ["install", "run build"]]) {
    await clone.approve();
    expect(clone.runs()).toEqual(runs);
  }
  expect(clone.chain()).toBe("completed delivered");
});

// The number is how often npm is called. A failed install ends the task after 1 call, and a build
// without output after 2. The repair limit takes 4: the install, the first build and one build
// after each of two repairs, although the model writes nothing.
test.each<[string, Record<string, string>, number]>([
  ["dependency-install-failed", { offline: "" }, 1],
  ["export-missing", { "no-export": "" }, 2],
  ["repair-limit", broken(footer), 4],
])("the task ends as %s", { tags: "posix" }, async (phase, changes, runs) => {
  const clone = await startClone(changes);
  await clone.stage();
  clone.gateway.scriptReplies({ text: "No idea." }, { text: "Still none." });
  await clone.approve();
  expect([clone.chain(), clone.runs().length, clone.session().runtimeSummary?.state]).toEqual([
    `failed ${phase}`,
    runs,
    "failed",
  ]);
  // A loop left in this map could still be matched to a later approval.
  expect(clone.host.buildVerificationContinuations.size).toBe(0);
});

test("a denial, a stop, a deny rule and a missing npm each end the task", { tags: "posix" }, async () => {
  const denied = await startClone();
  await denied.stage();
  await denied.decide("reject");

  const stopped = await startClone({ hangs: "" });
  await stopped.stage();
  await stopped.respond();
  // The build is logged before the script sleeps, so the stop hits a running build. Pausing sooner
  // could catch the install and leave one call in the log.
  await eventually(() => expect(stopped.runs()).toContain("run build"));
  await stopped.host.pauseSession(stopped.sessionId);

  const forbidden = await startClone();
  forbidden.setMode("auto");
  forbidden.setRules("commands", { deny: ["npm run"] });
  await forbidden.stage();

  const without = await startClone();
  // Set after `startClone`, which puts the script on PATH, and last of the four cases, because the
  // others need npm to be found.
  vi.stubEnv("PATH", createTestFolder());
  await without.stage();

  expect(
    [denied, stopped, forbidden, without].map((clone) => [clone.chain(), clone.runs().length, clone.approval()]),
  ).toEqual([
    ["failed user-cancelled", 0, null],
    ["failed user-cancelled", 2, null],
    ["failed command-denied", 0, null],
    ["failed runtime-missing", 0, null],
  ]);
  // The one request is that of the first turn: stopping the build must not set off a repair.
  expect(stopped.requests()).toHaveLength(1);
});

test("a repair is never shown a file that a link leads to", { tags: "posix" }, async () => {
  const clone = await startClone(broken(footer, "src/components/Header.tsx"));
  // The content has the shape of an asset manifest, so it would pass as one if the link were
  // followed.
  const secret = join(folderWith({ key: '{"assets":[{"source":"SECRET"}]}' }), "key");
  for (const path of ["ASSET_MANIFEST.json", page]) {
    rmSync(join(clone.workspace, "site", path));
    symlinkSync(secret, join(clone.workspace, "site", path));
  }
  await clone.stage();
  clone.gateway.scriptReplies(repaired(footer, "src/components/Header.tsx"));
  await clone.approve();
  // Proves that file contents were sent at all, without which the next check would pass on an
  // empty prompt.
  expect(JSON.stringify(clone.requests())).toContain("<<<FILE src/components/Footer.tsx>>>");
  expect(JSON.stringify(clone.requests())).not.toContain("SECRET");
});

test("npm leaves a package around the clone alone", { timeout: 120_000 }, () => {
  // Earlier tests put the script on PATH, and this one needs the real npm.
  vi.unstubAllEnvs();
  const around = folderWith({
    "package.json": JSON.stringify({ workspaces: ["*"], scripts: { postinstall: "mkdir ran" } }),
    "package-lock.json": "{}",
    "site/package.json": JSON.stringify({ name: "site", version: "1.0.0" }),
  });
  const cwd = join(around, "site");
  // Any platform but win32 yields npm's bare arguments, which can be passed on directly.
  const { args } = buildWebsiteClonerBuildVerificationApproval("s", null, "Clone", cwd, "darwin").installSuggestion;
  // The npm that runs the tests hands its own settings down.
  const env = { PATH: process.env.PATH, HOME: createTestFolder() };
  execFileSync("npm", [...args, "--offline", "--no-audit", "--no-update-notifier"], { cwd, env, stdio: "pipe" });
  // The pattern `*` makes `site` a workspace of the outer package. Had npm treated it so, a `ran`
  // folder or a rewritten lock file would show up here.
  expect([readdirSync(around).sort(), readFileSync(join(around, "package-lock.json"), "utf8")]).toEqual([
    ["package-lock.json", "package.json", "site"],
    "{}",
  ]);
});

test("on Windows no folder name ends the script's string", () => {
  const { buildSuggestion } = buildWebsiteClonerBuildVerificationApproval(
    "s",
    null,
    "Clone",
    "C:\\Ann's ’; calc",
    "win32",
  );
  // Both kinds of quote are doubled, so `; calc` stays inside the string as part of the folder's
  // name.
  expect(buildSuggestion.args.at(-1)).toContain(
    "-LiteralPath 'C:\\Ann''s ’’; calc'; if (-not $?) { exit 1 }; npm.cmd run build",
  );
});
