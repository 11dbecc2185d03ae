/*
 * Tests how a skill registry is put together and read, using temporary folders on disk and test
 * hosts. The compose helpers build a registry from a workspace, an empty library and some stored
 * entries, so each expectation covers only what the test supplied. Other tests install through the
 * skill screens, check the shipped documents against the real tool list, run the Python script
 * found in one of them, and read package files through the skill reader.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { processorMs } from "../../../shared/processor-time.fixture.ts";
import { getCorvantaToolDefinitions } from "../../context/tools/tool-catalogue.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { parseSkillHeader } from "../packages/skill-header.ts";
import { openSkillScreens, setSkillStatus, skillText } from "../skills.fixture.ts";
import { composeSkillRegistry } from "./compose-registry.ts";
import { findSkill } from "./skill-entries.ts";
import { readSkillResource } from "./skill-reader.ts";
import { SYSTEM_SKILLS } from "./system-skills.ts";

/**
 * An empty path means no workspace, which leaves only system and stored entries. The library root
 * is a folder made without files, so the personal skills of whoever runs the tests can't slip into
 * the result.
 */
const compose = (path: string, skills: unknown[] = []) =>
  composeSkillRegistry({
    workspace: path ? { path, read: createTestHost().readProjectFileSync.bind(null, path) } : null,
    skillLibraryRoot: folderWith({}),
    persisted: { skills },
  });
/**
 * Leaves out the system skills, so that an expectation can list the whole remaining result.
 */
const ownSkills = (...given: Parameters<typeof compose>) =>
  compose(...given).skills.filter(({ scope }) => scope !== "system");

test("a project's endless headers don't hold the host, and hide no other skill", () => {
  // `header(2)` gives the lines `key0: 1` and `key1: 1` between the two fences, followed by the
  // body. It has neither a name nor a description.
  const header = (keys: number) => `---\n${Array.from({ length: keys }, (_, n) => `key${n}: 1\n`).join("")}---\nBody`;
  // 200 headers of 1,200 keys make 240,000 keys, so the time must stay bounded for the sum of many
  // middling files as well as for one huge file.
  const many = Array.from({ length: 200 }, (_, n) => [`.corvanta/skills/many-${n}/SKILL.md`, header(1_200)]);
  const workspace = folderWith({
    ".corvanta/skills/a-trap/SKILL.md": header(40_000),
    ".corvanta/skills/an-honest-one/SKILL.md": skillText(),
    ...Object.fromEntries(many),
  });
  // Assigned inside the measured callback, because the measuring call returns the time and not the
  // callback's result.
  let names: string[] = [];
  expect(processorMs(() => (names = ownSkills(workspace).map(({ id }) => id)))).toBeLessThan(3_000);
  expect(names).toContain("workspace-skill:an-honest-one");
  // In name order the trap comes before the honest skill, so giving up on the whole folder at the
  // first bad header would fail the line above.
  expect(names).not.toContain("workspace-skill:a-trap");
});

test("finds a workspace's skills and tool files, and passes over what is broken", () => {
  // A document without a header still counts as a skill. A dot folder, an unclosed YAML list, a
  // folder without SKILL.md and cut-off JSON must each yield nothing, without stopping the rest.
  // The byte order mark before the tool's JSON must not break its parsing.
  const workspace = folderWith({
    ".corvanta/skills/Report/SKILL.md": "No header.",
    ".corvanta/skills/.hidden/SKILL.md": skillText(),
    ".corvanta/skills/broken/SKILL.md": "---\nname: [\n---\n",
    ".corvanta/skills/empty/notes.md": "",
    ".corvanta/tools/build.json": '\uFEFF{"trigger":"build;ship","outputs":"a,b|c/d;e,f,g"}',
    ".corvanta/tools/invalid.json": "{",
  });
  // Matching an array also compares its length, so an extra entry would fail. Outputs are split at
  // commas, bars, slashes and semicolons, and the list ends after six: `g`, the seventh, is
  // dropped.
  expect(ownSkills(workspace)).toMatchObject([
    { id: "workspace-skill:report", commandHint: "$Report", summary: "Workspace skill.", management: "external" },
    {
      id: "workspace-tool:build",
      description: "Workspace-managed tool memory entry. Trigger hints: build, ship Outputs: a, b, c, d, e, f",
      tags: ["workspace", "custom-tool", "prompt"],
      management: "historical",
    },
  ]);
});

test("a workspace's skill must really lie inside the workspace", { tags: "posix" }, () => {
  // This document has no header, which the test above shows to be acceptable, so its location is
  // the only reason to turn it away.
  const outside = folderWith({ "SKILL.md": "A private file." });
  const workspace = folderWith({ "shared/SKILL.md": skillText() });
  const root = join(workspace, ".corvanta/skills");
  mkdirSync(join(root, "file"), { recursive: true });
  // Three links are tried: a file leading outside, a folder leading outside, and a folder leading
  // to another place in the same workspace. Only the last is accepted, and its id comes from the
  // link's name, `inside`, not from the target's, `shared`.
  symlinkSync(join(outside, "SKILL.md"), join(root, "file/SKILL.md"));
  symlinkSync(outside, join(root, "folder"));
  symlinkSync(join(workspace, "shared"), join(root, "inside"));
  expect(ownSkills(workspace).map(({ id }) => id)).toEqual(["workspace-skill:inside"]);
});

test("only the user's choices are taken from stored entries", () => {
  // Each entry tries one rule: an id that is found again under another one, forged text with an
  // unknown status, a personal entry without a path, one whose file doesn't exist, and no entry at
  // all.
  const registry = compose("", [
    { id: "video-corvanta", status: "disabled" },
    { id: "task-planner", skillMarkdown: "Forged", status: "odd", implicitInvocationOverride: false, usageCount: 3 },
    { id: "kept", scope: "personal", removable: true },
    { id: "gone", scope: "personal", sourcePath: "/gone/SKILL.md" },
    null,
  ]);
  expect(findSkill(registry, "clip-corvanta")).toMatchObject({ status: "disabled", allowImplicitInvocation: false });
  // The forged text gives way to the shipped document and the odd status to `enabled`, while the
  // override and the counter are kept.
  expect(findSkill(registry, "task-planner")).toMatchObject({
    skillMarkdown: expect.stringContaining("task-plan-"),
    status: "enabled",
    allowImplicitInvocation: false,
    usageCount: 3,
  });
  // System skills come first, so cutting off their number leaves the stored remainder. Its length
  // of one also proves that `gone` and the null were dropped.
  expect(registry.skills.slice(SYSTEM_SKILLS.length)).toMatchObject([
    { id: "kept", management: "historical", removable: false },
  ]);
});

test("a switch lasts over a restart, and an edited package is no longer the one that was installed", async () => {
  const host = createTestHost();
  const { skillId, targetPath } = await openSkillScreens(host).install(folderWith({ "SKILL.md": skillText() }));
  await setSkillStatus(host, skillId, "disabled");
  // Written after the status was stored, so the next host meets a package that differs from the
  // installed one. That host shares only the storage root with the first, which is what a restart
  // amounts to.
  writeFileSync(join(targetPath, "SKILL.md"), skillText("Edited"));
  const skill = findSkill(createTestHost(host.storageRoot).skillRegistry, skillId);
  expect(skill).toMatchObject({ status: "disabled", management: "managed", removable: true });
  expect(skill).not.toHaveProperty("packageIdentity");
});

test.each(SYSTEM_SKILLS)(
  "the document of $id is a valid skill that names only tools that exist",
  ({ id, skillMarkdown }) => {
    expect(parseSkillHeader(skillMarkdown)).toEqual({ name: id, description: expect.stringMatching(/^Use /) });
    // A turn is offered these only while their feature is in use, and the documents say so.
    const conditional = ["video_corvanta_render", "wecom_read", "wecom_write"];
    const tools = [...getCorvantaToolDefinitions().map(({ name }) => name), ...conditional];
    // Names that the documents quote in the same form as tools, but that are fields of data. A new
    // field of this kind has to be added here.
    const fields = /^(?:evidence_refs|last_contact_stage|intent_stage|chinese_summary|reply_draft|source_row)$/;
    // Picks lower-case words joined by underscores between backticks: `skills_read` is taken,
    // `SKILL.md` is not. Without a match the result is null, hence the empty list.
    const named = skillMarkdown.match(/(?<=`)[a-z]+(?:_[a-z]+)+(?=`)/g) ?? [];
    expect(named.filter((name) => !tools.includes(name) && !fields.test(name))).toEqual([]);
  },
);

test("the dashboard's own script puts the data into the page, also on a second run", () => {
  // The note contains a closing script tag. Written as it is, it would end the data element early,
  // so the script has to escape it in a way that JSON parsing undoes.
  const rows = "region,note\n华东,</script><b>\n";
  const page = '<script id="data" type="application/json">[]</script><script src="chart.js"></script>';
  // The byte order mark must not end up in the first column's name, which is expected to be plain
  // `region`.
  const folder = folderWith({ "sales.csv": `\uFEFF${rows}`, "dashboard-2026-03-05.html": page });
  const { skillMarkdown } = SYSTEM_SKILLS.find(({ id }) => id === "dashboard-builder")!;
  const [, script = ""] = /```python\n(.*?)```/s.exec(skillMarkdown) ?? [];
  // The second run finds the element already filled, so the replacement can't depend on the
  // initial `[]`.
  for (let run = 1; run <= 2; run += 1) execFileSync("python3", ["-c", script], { cwd: folder });
  const written = readFileSync(join(folder, "dashboard-2026-03-05.html"), "utf8");
  // The lazy group stops at the first closing tag. Unescaped data would be cut short there and
  // fail to parse, and the remainder of the page would differ too.
  const [, data = "", rest] = /^<script id="data" type="application\/json">(.*?)<\/script>(.*)$/s.exec(written) ?? [];
  expect(JSON.parse(data)).toEqual([{ region: "华东", note: "</script><b>" }]);
  expect(rest).toBe('<script src="chart.js"></script>');
});

test("a sentence may start every skill but the one that only the user chooses", () => {
  const explicit = compose("").skills.filter(({ allowImplicitInvocation }) => !allowImplicitInvocation);
  expect(explicit.map(({ id }) => id)).toEqual(["clip-corvanta"]);
});

// Each row holds a path, an offset and a fragment of the answer. 2.7 is rounded down to 2 and 0 is
// raised to 1. `huge.txt` is a single byte over the limit, and the first line of `long.txt` uses
// up a page by itself.
test.each([
  [" ./SKILL.md ", 2.7, "lines 2-2 of 2\n\nsecond"],
  ["SKILL.md", 0, "lines 1-2 of 2"],
  ["SKILL.md", 3, "offset 3 is past the end of the file (2 lines)."],
  ["references", 1, "files:\n- references/guide.md"],
  ["references\\guide.md", 1, "relative links in this file resolve under references/"],
  ["guide.md", 1, 'did you mean "references/guide.md"?'],
  ["nothing.md", 1, 'Call skills_read with path "." to list its files.'],
  ["../secret", 1, "The path resolves outside the skill package."],
  ["link", 1, "The path resolves outside the skill package."],
  ["/etc/hosts", 1, "Use a path relative to the skill package"],
  ["picture.png", 1, "binary file, 2 bytes."],
  ["huge.txt", 1, "huge.txt is 1048577 bytes, above the 1 MB skill resource limit."],
  ["long.txt", 1, "[More lines remain. Call skills_read with offset=2 to continue.]"],
])("reading %j from line %d", { tags: "posix" }, (path, offset, expected) => {
  const folder = folderWith({
    secret: "",
    "report/references/guide.md": "Guide",
    "report/picture.png": "\0\0",
    "report/huge.txt": "a".repeat(1024 * 1024 + 1),
    "report/long.txt": `${"长".repeat(20_000)}\nrest`,
  });
  // Both the link and `../secret` lead to a file that exists. A missing one would be answered as
  // not found before the check for leaving the package is reached.
  symlinkSync(join(folder, "secret"), join(folder, "report/link"));
  // SKILL.md is never written to this folder: its text comes from the entry, even though the path
  // names a file.
  const skill = { id: "report", skillMarkdown: "first\r\nsecond", sourcePath: join(folder, "report/SKILL.md") };
  const result = readSkillResource(skill, path, offset);
  expect(result.ok ? result.content : result.error).toContain(expected);
});
