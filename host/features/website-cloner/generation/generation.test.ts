/*
 * Runs game and clone generation from the user's request to the files on disk, against a gateway
 * that plays scripted model replies. Replies are queued before the approval that starts the
 * requests, because each request uses up the next one. Game tests mostly enter through
 * approvedGame, clone tests through startClone, which puts a prepared approval and its evidence in
 * place of a real capture. Many tests then restart the host, pause it or change the folder midway,
 * and judge the outcome by files, run state and messages. One group calls the delivery checks
 * directly on short sources.
 */
import { chmodSync, existsSync, readdirSync, symlinkSync } from "node:fs";
import { delimiter, join } from "node:path";
import { expect, test, vi } from "vitest";
import type { ModelReply } from "../../../../dev/gateway/model-call.ts";
import { practiceGame } from "../../../../dev/website-cloner/practice-game.ts";
import { practiceSite } from "../../../../dev/website-cloner/practice-site.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { onePixel } from "../../../agent/turn/scripted-host.fixture.ts";
import { running, startThread, write } from "../../../permissions/approvals/approvals.fixture.ts";
import { isSessionRunning } from "../../../sessions/threads/running-sessions.ts";
import { taskTimelineStoreForSession } from "../../../sessions/timeline/session-timelines.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { readStagedEvidence, stageEvidence } from "../evidence/staged-evidence.ts";
import { evidenceDocuments } from "../pack/evidence-documents.ts";
import { renderTargetEvidencePackForPrompt } from "../pack/render-pack.ts";
import { websiteClonerProjectFilesForEvidenceLabels } from "../project/generation-batches.ts";
import { samplePack } from "../sample-project.fixture.ts";
import { gameLiveDemoDeliveryIssues } from "./delivery-checks.ts";

type Thread = Awaited<ReturnType<typeof startThread>>;

/**
 * Makes one reply with a write call for each path. A shorter `paths` gives a partial delivery, and
 * its order is the order of the calls.
 */
const writing = (folder: string, files: Record<string, string>, paths = Object.keys(files)): ModelReply => ({
  toolCalls: paths.map((path) => write(folder + path, files[path]!)),
});
/**
 * The run's state comes first and the thread's statuses follow, which is why a good end reads as
 * "completed" twice.
 */
const state = (thread: Thread) => [thread.session().runtimeSummary.state, ...thread.statuses()];
/**
 * A run has ended only if it also gives back its slot; one that is still held would count against
 * later runs.
 */
const ended = (thread: Thread) => !isSessionRunning(thread.host, thread.session()) && thread.takenSlots() === 0;

async function approvedGame(thread: Thread, ...replies: ModelReply[]): Promise<void> {
  await thread.ask("/game-live-demo 接星星", ...replies);
  // No request may go out before the approval, so the scripted replies are used from the first
  // generation request onwards.
  expect([thread.approval()?.kind, thread.requests()]).toEqual(["game_live_demo", []]);
  await thread.approve();
}

// Three requests are expected: the first is answered with a command and discarded, the second
// brings one game file and a stray, the third the other eight. The stray is not on the required
// list, so the third request still says 1/9 and notes.txt is not written. The package.json of the
// surrounding project must stay untouched, as the game lies in game/.
test("a game that arrives in pieces is written as one, also inside a web project", async () => {
  const thread = await startThread({ files: { "package.json": "mine" } });
  const [first, ...rest] = Object.keys(practiceGame);
  const withStray = writing("game/", { ...practiceGame, "notes.txt": "" }, [first!, "notes.txt"]);
  const listing = running("ls");
  // Marks the call as one for a tool that was not offered, since a generation request offers only
  // file writing.
  const commands = { toolCalls: listing.toolCalls!.map((call) => ({ ...call, unoffered: true })) };
  await approvedGame(thread, commands, withStray, writing("game/", practiceGame, rest));
  expect([...state(thread), thread.requests().length]).toEqual(["completed", "completed", 3]);
  expect([thread.file("package.json"), thread.file("game/notes.txt")]).toEqual(["mine", null]);
  expect(thread.file("game/src/App.jsx")).toBe(practiceGame["src/App.jsx"]);
  expect(thread.answer()).toContain("点“预览”");
  expect(JSON.stringify(thread.requests()[2]!.turns.at(-1))).toContain("Project files generated: 1/9");
});

test.for(["default", "auto"] as const)("in %s mode a game replaces a file only after a card names it", async (mode) => {
  const thread = await startThread({ files: { "index.html": "mine" } });
  thread.setMode(mode);
  await thread.ask("/game-live-demo 接星星", writing("", practiceGame));
  // In default mode this first approval permits the generation; the card checked below is a second
  // one, for the file to be replaced.
  if (mode === "default") await thread.approve();
  const path = join(thread.workspace, "index.html");
  expect(thread.approval()).toMatchObject({ detail: expect.stringContaining(path), overwrites: [{ path }] });
  // package.json is new and would need no card by itself, but it waits too: the batch is written
  // as a whole or not at all.
  expect([thread.file("index.html"), thread.file("package.json")]).toEqual(["mine", null]);

  // The waiting card and its file contents have to survive a restart, since the approval below is
  // answered by the new host.
  await thread.restart();
  await thread.approve();
  expect([thread.file("index.html"), ...state(thread)]).toEqual([
    `${practiceGame["index.html"]}\n`,
    "completed",
    "completed",
  ]);
  expect(thread.answer()).toContain("点“预览”");
});

test("a game that was killed half written is named by its folder", async () => {
  const thread = await startThread();
  await thread.ask("/game-live-demo 接星星");
  const neverComplete = { text: "Never sent.", heldUntil: new Promise<void>(() => {}) };
  // The first reply brings two files, the empty one ends the collecting, and those two are
  // written. The third request is finishGame asking for the rest; it is held forever, so the host
  // stops with the game half written.
  thread.gateway.scriptReplies(
    writing("game/", practiceGame, ["package.json", "index.html"]),
    { text: "" },
    neverComplete,
  );
  // Not awaited, because the third reply keeps this call from finishing; the catch absorbs the
  // error that the restart may cause.
  thread.respond({}).catch(() => {});
  await expect.poll(() => thread.requests().length).toBe(3);
  await thread.restart();
  expect(thread.session().messages.at(-1)?.content).toContain(`\`${join(thread.workspace, "game")}\``);
});

test("a game that begins with its sources stays in its own folder", async () => {
  const thread = await startThread({ files: { "package.json": "mine" } });
  // Neither file marks the root of a project, so a search for the root could settle on the
  // workspace with its own package.json. Their place inside the proposed folder decides instead,
  // and the remaining seven files must follow them there.
  await approvedGame(thread, writing("game-demo/", practiceGame, ["src/App.jsx", "src/styles.css"]));
  expect([readdirSync(thread.workspace).sort(), ...state(thread)]).toEqual([
    ["game-demo", "package.json"],
    "completed",
    "completed",
  ]);
  expect(thread.file("game-demo/index.html")).not.toBeNull();
});

test("what a game lacks after a write that had a card is asked for, also after a restart", async () => {
  const thread = await startThread({ files: { "index.html": "mine" } });
  // The existing index.html calls for a card. "Later." brings no file and ends the collecting, so
  // the card covers just two files and the other seven are still absent after it.
  await approvedGame(thread, writing("", practiceGame, ["package.json", "index.html"]), { text: "Later." });
  await thread.restart();
  await thread.approve();
  // App.jsx was not in the approved batch, so it can only come from the request after the write.
  // It replaces nothing, hence no further card.
  expect([thread.file("src/App.jsx"), thread.approval(), ...state(thread)]).toEqual([
    practiceGame["src/App.jsx"],
    null,
    "completed",
    "completed",
  ]);
});

// Covers gameBatchCopy: the same nine files get the game's title, while an added run.sh takes it
// away. The files are written after approval in both cases; only the card's words differ.
test.for([
  [practiceGame, true],
  [{ ...practiceGame, "run.sh": "true" }, false],
] as const)("in an ordinary turn only a game's own files are asked for as a game: %#", async ([files, isGame]) => {
  const thread = await startThread();
  await thread.ask("把刚才说的写下来", writing("game/", files));
  expect(thread.approval()!.title === "生成 Game Live Demo 项目").toBe(isGame);
  await thread.approve();
  expect(thread.file("game/game-gdd.md")).not.toBeNull();
});

test("a game behind a link that leaves the workspace asks, and a denial writes nothing", {
  tags: "posix",
}, async () => {
  const [thread, outside] = [await startThread(), createTestFolder()];
  // By its path the game lies in the workspace, but the link leads elsewhere. The card has to say
  // that the real target is outside.
  symlinkSync(outside, join(thread.workspace, "game"));
  await approvedGame(thread, writing("game/", practiceGame));
  expect(thread.approval()?.detail).toContain("工作区之外");
  await thread.decide("reject");
  expect([readdirSync(outside), ended(thread)]).toEqual([[], true]);
  await thread.ask("能玩了吗？", { text: "还不能。" });
  // The model proposed the files itself and could believe they exist, so the denial must appear in
  // what it sees on the next turn.
  expect(JSON.stringify(thread.requests().at(-1)!.turns)).toContain("No file of the project was written.");
});

// In the first case no folder can be found. In the second the word "score" passes the reward
// check, but no canvas is there. In the third one empty reply ends the collecting and the other
// answers the single request after the write, leaving vite.config.js first among the missing.
test.for([
  [[{ text: "Imagine a game." }], "did not return file-writing tool calls"],
  [[writing("g/", { ...practiceGame, "src/App.jsx": "score" })], "Missing Canvas-based playable game surface."],
  [[writing("g/", practiceGame, ["package.json", "src/App.jsx"]), {}, {}], "Missing required files: vite.config.js"],
] as const)("a game that falls short fails and says why: %#", async ([replies, reason]) => {
  const thread = await startThread();
  await approvedGame(thread, ...replies);
  expect(state(thread)).toEqual(["failed", "failed"]);
  expect(JSON.stringify(thread.session().messages)).toContain(reason);
});

/**
 * Uses none of the usual words for reward or hazard, so the code itself must convince. `miles`
 * grows and is drawn by fillText, Math.hypot measures a meeting, the `if` sets `sunk` to true, and
 * "again" offers a new run.
 */
const boats = `export default function App() {
  const sea = useRef(null)
  useEffect(() => {
    function sail() {
      miles += 1
      if (rocks.some((rock) => Math.hypot(rock.x - boat.x, rock.y - boat.y) < 24)) sunk = true
      pen.fillText(sunk ? "Press space to sail again" : \`\${miles} miles\`, 9, 9)
      requestAnimationFrame(sail)
    }
  })
  return <canvas ref={sea} />
}`;

/**
 * The same proof in other forms: the canvas comes from createElement, `plums = plums + 1` grows
 * and goes into textContent, equal coordinates mean a meeting, and the restart is offered in
 * Chinese.
 */
const snake = `React.createElement("canvas", { ref })
function creep() {
  if (head.x === plum.x && head.y === plum.y) plums = plums + 1
  if (body.some((part) => part.x === head.x && part.y === head.y)) {
    isOver = true
    label.textContent = plums + " plums. 再试一次？"
  }
  requestAnimationFrame(creep)
}`;

/**
 * Has a growing counter on the screen, a distance and a reset, but its `if` only draws a stroke.
 * Since no condition changes how the run stands, the hazard is missing.
 */
const drawing = `<canvas onMouseMove={(event) => {
  strokes += 1
  if (Math.hypot(event.x - last.x, event.y - last.y) > 2) pen.stroke()
}} />; <p>{strokes} strokes</p>; <button>Reset</button>`;

test.each([
  ["rocks sink boats", boats, []],
  ["a snake eats plums", snake, []],
  ["one only draws", drawing, ["hazard"]],
  ["nothing can go wrong", boats.replace("Math.hypot", "far").replace("again", "on"), ["hazard"]],
  ["nothing is counted", boats.replace("miles += 1", ""), ["progress"]],
])("a game in which %s is judged by what it does", (_name, app, missing) => {
  const folder = folderWith({ "src/App.jsx": app });
  // Binding the folder as first argument leaves a function of path and size limit, the shape that
  // the checks expect of a reader.
  const issues = gameLiveDemoDeliveryIssues(folder, createTestHost().readProjectFileSync.bind(null, folder));
  // The whole list is compared, so an unexpected further issue fails the test as well as an absent
  // one.
  expect(issues).toEqual(missing.map((word) => expect.stringContaining(word)));
});

// No approve call appears here: in auto mode the request alone must lead to a finished game in the
// proposed folder.
test("under full access a game is generated and written without a card", async () => {
  const thread = await startThread();
  thread.setMode("auto");
  await thread.ask("$game-live-demo 接星星");
  expect([...state(thread), thread.file("game-demo/playtest.md") !== null]).toEqual(["completed", "completed", true]);
});

/** A clone that waits for its project's approval, as the capture leaves it. */
async function startClone() {
  const thread = await startThread();
  await thread.ask("复刻 https://tea.example");
  const documents = evidenceDocuments(samplePack);
  const siteFiles = websiteClonerProjectFilesForEvidenceLabels([...documents.keys()]);
  // Copies the approval that the request left and replaces its kind and project. The evidence
  // below is stored under the new id, which ties it to this approval.
  const { id } = thread.host.createPendingApproval({
    ...thread.approval()!,
    kind: "node_project",
    nodeProject: {
      prompt: renderTargetEvidencePackForPrompt(samplePack),
      projectLabel: "Website Cloner",
      projectDirectory: join(thread.workspace, "tea"),
      requiredFiles: siteFiles.map((path) => path.replaceAll("\\", "/")),
      sourceSkill: "website-cloner",
    },
  });
  const binaries = new Map([["public/images/a.png", onePixel.toString("base64")]]);
  await stageEvidence(thread.host, id, { documents, binaries });
  // Waits until the approval is stored; a test that restarts at once would otherwise find nothing
  // to approve.
  await thread.host.saved();
  return Object.assign(thread, {
    // Spreading turns an absent chain into an empty list, so the tests can compare values without
    // a check of their own.
    chain: () => Object.values({ ...thread.host.taskChains.getChain(thread.sessionId) }),
    hasStagedEvidence: async () => (await readStagedEvidence(thread.host, id)) !== null,
  });
}

const site = practiceSite(samplePack);
/**
 * A page that renders nothing is complete by its file name, but not by its content, so it gets
 * past the list of required files and fails at the fidelity gate.
 */
const emptyPage = { ...site, "src/app/page.tsx": "export default function Page() { return null }" };

test("after a restart the clone is written with its pictures, which never enter the thread", async () => {
  const clone = await startClone();
  await clone.restart();
  // The model names files from the project's folder, with backslashes, and tries its own scaffold.
  clone.gateway.scriptReplies({
    toolCalls: [write("src\\app\\globals.css", site["src/app/globals.css"]!), write("tea/package.json", "{}")],
  });
  await clone.approve();
  // These values show that the chain has moved on from the generation to the approval of the
  // build.
  expect(clone.chain()).toEqual(expect.arrayContaining(["awaiting_approval", "build-approval"]));
  // src\app\globals.css is not inside tea by its path, but matches a required file when read from
  // the workspace, so it must end up in tea and nowhere else.
  expect([clone.file("tea/src/app/globals.css"), clone.file("src/app/globals.css")]).toEqual([
    site["src/app/globals.css"],
    null,
  ]);
  // The host's own package.json is kept, because a file that is already collected is not replaced
  // by the model's "{}".
  expect(clone.file("tea/package.json")).toContain("next build");
  expect(clone.file("tea/public/images/a.png")).toBe(onePixel.toString());
  expect(JSON.stringify(clone.session())).not.toContain(onePixel.toString("base64"));
  expect(await clone.hasStagedEvidence()).toBe(false);
});

test("a site that fails the fidelity gate is repaired before it is written", async () => {
  const clone = await startClone();
  // Only the first reply is scripted and it fails the gate. The expected page can therefore only
  // come from a repair, and approving once must be enough to get it written.
  clone.gateway.scriptReplies(writing("tea/", emptyPage));
  await clone.approve();
  expect(clone.file("tea/src/app/page.tsx")).toBe(site["src/app/page.tsx"]);
});

// The first case uses up both repair rounds, with one refusal each. It leaves no folder, as does a
// clone without any files. The third only lacks files and is kept: beside the model's
// CLONE_BRIEF.md it holds package.json and public, which the model did not send.
test.for([
  [[writing("tea/", emptyPage), { text: "No." }, { text: "No." }], "must render all evidenced sections", []],
  [Array(3).fill({ text: "No." }), "did not return any files", []],
  [
    [writing("tea/", site, ["CLONE_BRIEF.md"]), ...Array(3).fill({ text: "No." })],
    "did not return these files",
    ["CLONE_BRIEF.md", "package.json", "public"],
  ],
] as const)(
  "a clone that stays incomplete fails, and keeps the files of one that only lacks some: %#",
  async ([replies, reason, kept]) => {
    const clone = await startClone();
    clone.gateway.scriptReplies(...replies);
    await clone.approve();
    expect(clone.session().executionHistory[0]?.summary).toContain(reason);
    const folder = join(clone.workspace, "tea");
    expect(existsSync(folder) ? readdirSync(folder) : []).toEqual(expect.arrayContaining([...kept]));
    expect([existsSync(folder), ended(clone), clone.statuses()[0]]).toEqual([kept.length > 0, true, "failed"]);
  },
);

test("a game or a clone whose folder another has taken meanwhile goes into the next free one", async () => {
  const thread = await startThread();
  await thread.ask("/game-live-demo 接星星");
  thread.gateway.scriptReplies({
    ...writing("game-demo/", practiceGame),
    heldUntil: eventually(() => expect(thread.requests()).toHaveLength(1)).then(() => {
      folderWith({ "index.html": "mine" }, join(thread.workspace, "game-demo"));
    }),
  });
  await thread.approve();
  expect([thread.file("game-demo/index.html"), ...state(thread)]).toEqual(["mine", "completed", "completed"]);
  expect(thread.file("game-demo-2/src/App.jsx")).toBe(practiceGame["src/App.jsx"]);

  const clone = await startClone();
  folderWith({ "public/images/a.png": "mine" }, join(clone.workspace, "tea"));
  await clone.approve();
  expect([clone.file("tea/public/images/a.png"), clone.chain()]).toEqual([
    "mine",
    expect.arrayContaining(["build-approval"]),
  ]);
  // The build must follow the project to its new folder; in tea it would run on files that belong
  // to someone else.
  expect(clone.approval()?.directSuggestion?.workingDirectory).toBe(join(clone.workspace, "tea-2"));
  expect(clone.file("tea-2/public/images/a.png")).toBe(onePixel.toString());
});

test("a clone with a file that the rules guard gets a card, after which the build is asked for", async () => {
  const clone = await startClone();
  const { host, workspace } = clone;
  const files = { allow: [], ask: [join(workspace, "tea/public/images/a.png")] };
  // Keeps the other settings and guards just one picture, so that a single file of the clone calls
  // for a card.
  host.securityCenterSettings.hydrate({ ...host.securityCenterSettings.get(), files });
  await clone.approve();
  expect(clone.file("tea/public/images/a.png")).toBeNull();
  // The first approval starts the generation, the second answers the card for the guarded picture.
  // Only then may the build be offered.
  await clone.approve();
  expect([clone.file("tea/public/images/a.png"), clone.chain()]).toEqual([
    onePixel.toString(),
    expect.arrayContaining(["build-approval"]),
  ]);
});

test("a type that the model imports and forgets to declare is supplied", async () => {
  const clone = await startClone();
  // The site is complete apart from an empty types module, while other files still import from it;
  // the missing declaration has to be added before the write.
  clone.gateway.scriptReplies(writing("tea/", { ...site, "src/types/index.ts": "export {}" }));
  await clone.approve();
  expect(clone.file("tea/src/types/index.ts")).toContain("export type SiteData");
});

test("a denial ends the clone and removes its evidence", async () => {
  // Evidence is staged when the clone starts waiting, so a denial has to clear it away, or it
  // would remain without an approval that refers to it.
  const clone = await startClone();
  await clone.decide("reject");
  expect([ended(clone), await clone.hasStagedEvidence()]).toEqual([true, false]);
});

test.for(["approve", "reject"] as const)("no row of the timeline waits after a card's answer: %s", async (decision) => {
  const thread = await startThread();
  await thread.ask("/game-live-demo 接星星");
  await thread.restart();
  await thread.decide(decision);
  const rows = taskTimelineStoreForSession(thread.host, thread.sessionId).entries.filter(
    ({ kind }) => kind === "approval",
  );
  // Two rows are expected, and both must carry the decision, although the restart came between the
  // request and the answer.
  expect(rows.map(({ status }) => status)).toEqual(Array(2).fill(decision === "approve" ? "approved" : "rejected"));
});

test("a clone that was interrupted while npm ran is resumed at its build", { tags: "posix" }, async () => {
  const programs = folderWith({ npm: "#!/bin/sh\ntouch installing; exec sleep 600\n" });
  chmodSync(join(programs, "npm"), 0o755);
  // The folder goes in front, so that this npm is found before a real one, while other programs
  // stay reachable.
  vi.stubEnv("PATH", programs + delimiter + process.env.PATH);
  const clone = await startClone();
  await clone.approve();
  await clone.respond();
  // The pause must come while npm runs; the empty file proves that it has started in the project's
  // folder.
  await eventually(() => expect(clone.file("tea/installing")).toBe(""));
  await clone.host.pauseSession(clone.sessionId);
  await clone.host.saved();
  await clone.restart();
  await clone.resume();
  // Resuming offers the build again in the same folder, rather than starting with a new
  // generation.
  expect(clone.approval()?.directSuggestion?.workingDirectory).toBe(join(clone.workspace, "tea"));
});

test("a stop during the generation ends the chain, and resuming asks only for the files that are missing", async () => {
  const clone = await startClone();
  const [first = "", ...others] = Object.keys(site);
  // The first request gets one file and the second hangs, so the pause comes when part of the site
  // is collected but nothing is finished.
  clone.gateway.scriptReplies(writing("tea/", site, [first]), {
    ...writing("tea/", site),
    heldUntil: new Promise(() => {}),
  });
  await clone.respond();
  await eventually(() => expect(clone.requests()).toHaveLength(2));
  await clone.host.pauseSession(clone.sessionId);
  expect(clone.chain()).toEqual(expect.arrayContaining(["failed", "user-cancelled"]));
  clone.gateway.scriptReplies(writing("tea/", site, others));
  await clone.resume();
  // The reply after the pause leaves out the first file, so its presence shows that it was kept.
  // Two requests before the pause and one after it make three.
  expect([clone.file(`tea/${first}`), clone.requests().length]).toEqual([site[first], 3]);
  expect(clone.chain()).toEqual(expect.arrayContaining(["awaiting_approval", "build-approval"]));
  expect(await clone.hasStagedEvidence()).toBe(false);
});

test("a stop during the repair of a site leaves it to be repaired when the clone is resumed", async () => {
  const clone = await startClone();
  // The first reply fills the list of required files but fails the gate, and the second request,
  // the repair, hangs. A stop there must not let the empty page pass as finished, so resuming has
  // to judge and repair it again.
  clone.gateway.scriptReplies(writing("tea/", emptyPage), { text: "Never", heldUntil: new Promise(() => {}) });
  await clone.respond();
  await eventually(() => expect(clone.requests()).toHaveLength(2));
  await clone.host.pauseSession(clone.sessionId);
  await clone.resume();
  expect(clone.file("tea/src/app/page.tsx")).toBe(site["src/app/page.tsx"]);
});
