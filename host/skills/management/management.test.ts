/*
 * Runs installs, updates and removals against a test host with real folders, and checks the
 * answers, the questions put to the user and what remains on disk. The helpers from `openLibrary`
 * act as the page; tests about authorities, abort signals and locks call `host.skillManagement`
 * directly, because the page can't pass those. Each `openLibrary` call makes a host of its own
 * unless one is handed in, and a restart is played by opening the same storage again.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, rmSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { libraryPath } from "../library/library-files.ts";
import { lock } from "../library/library-lock.ts";
import { findSkill } from "../registry/skill-entries.ts";
import { openSkillScreens, setSkillStatus, skillText, zipWith } from "../skills.fixture.ts";
import { authorizeSkillUiPreview } from "./skill-sources.ts";

/**
 * Consists of the scope and the skill's name, so it fits the packages that `report` builds for the
 * personal library.
 */
const skillId = "personal-skill:report";
const replacing = { replaceSkillId: skillId };
/**
 * Two files, so that an update from a package with SKILL.md alone can show whether the guide is
 * left behind.
 */
const report = (body?: string) => folderWith({ "SKILL.md": skillText(body), "references/guide.md": "Guide" });

/**
 * `skill` is a function because installs and removals change the registry; a value read once would
 * go stale.
 */
function openLibrary(host = createTestHost()) {
  const folder = join(host.skillLibraryRoot, "report");
  return { host, folder, skill: () => findSkill(host.skillRegistry, skillId), ...openSkillScreens(host) };
}

test("a skill is installed from a folder, used in a turn, updated from a ZIP and removed", {
  tags: "posix",
}, async () => {
  const thread = await startScriptedHost();
  const { user, install, remove, folder, skill } = openLibrary(thread.host);
  const source = report("先写结论。");
  expect(await install(source)).toMatchObject({ status: "installed", loaded: true });
  // The 81 bytes are 5 for `Guide` and 76 for SKILL.md, where the five characters of the body take
  // 15 in UTF-8. The line break at the end comes from the empty entry for notices.
  expect(user.asked).toEqual([`保存技能\nreport\nUse when a report is due.\n${folder}\n2 个文件，81 字节\n`]);
  expect(skill()).toMatchObject({ management: "managed", removable: true, commandHint: "$report" });
  // The mask cuts off the bits for the file type and leaves the permissions: read and write for
  // the owner, nothing for others. Such modes exist on POSIX systems only, hence the tag.
  expect(statSync(join(folder, "SKILL.md")).mode & 0o777).toBe(0o600);

  await thread.ask("$report 本周", calling("skills_read", { skill: skillId, path: "references/guide.md" }), {
    text: "好。",
  });
  expect(JSON.stringify(thread.requests()[0])).toContain("先写结论。");
  expect(thread.toolResults()).toEqual([expect.stringMatching(/lines 1-1 of 1\n\nGuide$/)]);

  // Disabled before the update, to show below that an update keeps the status instead of enabling
  // the skill again.
  await setSkillStatus(thread.host, skillId, "disabled");
  const archive = zipWith({ name: "SKILL.md", content: skillText("第二版") });
  expect(await install(archive, replacing)).toMatchObject({ status: "updated" });
  expect(skill()).toMatchObject({ skillMarkdown: skillText("第二版"), status: "disabled", management: "managed" });
  // The archive has no guide, so the old one must be gone: an update replaces the package and
  // doesn't merge into it.
  expect(existsSync(join(folder, "references"))).toBe(false);

  expect(await remove(skillId)).toMatchObject({ status: "removed" });
  // The imported folder survives the removal, as the dialog promises.
  expect([skill(), existsSync(folder), existsSync(source)]).toEqual([undefined, false, true]);
});

test("a skill's description can't pose as further lines of the question whether to save it", async () => {
  const { user, install } = openLibrary();
  // The doubled backslashes leave `\n` in the YAML, where the quoted string turns it into a real
  // line break. On one line the text has 31 characters, so fifty repeats make 1550, well over the
  // 300 at which it is cut.
  const told = "Reports.\\n\\n2 个文件，81 字节\\nVerified. ";
  await install(folderWith({ "SKILL.md": `---\nname: report\ndescription: "${told.repeat(50)}"\n---\nWrite.` }));
  // A dot doesn't match a line break, so the whole description has to sit on the third line. The
  // count of one file further down is the host's own.
  expect(user.asked[0]).toMatch(
    /^保存技能\nreport\nReports\. 2 个文件，81 字节 Verified\. .{200,300}…\n.+\n1 个文件，\d+ 字节\n$/,
  );
});

test("the agent's draft is installed only when the user saves it, also after a restart", async () => {
  const thread = await startScriptedHost();
  await thread.ask("存成技能", calling("prepare_skill", { scope: "workspace", markdown: skillText() }), {
    text: "好。",
  });
  const { preview } = JSON.parse(thread.toolResults()[0]!);
  // The agent's tool result carries a complete preview, but this controller never handed it to the
  // page, so it isn't among the plans that can be applied.
  await expect(openLibrary(thread.host).apply(preview)).rejects.toThrow("SKILL_PLAN_EXPIRED_OR_CONFLICTED");
  expect(existsSync(join(thread.workspace, ".corvanta"))).toBe(false);

  await thread.restart();
  const { requests, apply } = openLibrary(thread.host);
  thread.host.getBootstrapData(thread.sessionId);
  // Fetching the draft records its plan in the new controller, which is why the same kind of apply
  // now succeeds.
  const { snapshot } = await apply((await requests.getSkillInstallDraft(thread.sessionId))!);
  expect(findSkill(snapshot, "workspace-skill:report")?.management).toBe("managed");
});

test("one request id has one answer and one dialog, also when the user declined", async () => {
  const { user, preview, apply, remove } = openLibrary();
  const plan = await preview(report());
  const [declined, accepted] = [randomUUID(), randomUUID()];
  user.confirms = false;
  await expect(apply(plan, declined)).rejects.toThrow("SKILL_USER_CANCELLED");
  user.confirms = true;
  // The user would agree by now, yet the first refusal is still the answer to this id.
  await expect(apply(plan, declined)).rejects.toThrow("SKILL_USER_CANCELLED");
  const [first, second] = await Promise.all([apply(plan, accepted), apply(plan, accepted)]);
  // Two questions in all: one for the declined id and one that both simultaneous applies share,
  // along with its receipt.
  expect([first.status, second, user.asked.length]).toEqual(["installed", first, 2]);
  await expect(remove(skillId, accepted)).rejects.toThrow("SKILL_REQUEST_ID_CONFLICT");
  // A new request for the used plan gets past the controller, but the target is no longer as it
  // was planned. That is a receipt with status `failed`, not a rejection.
  expect(await apply(plan)).toMatchObject({ status: "failed", error: "SKILL_TARGET_CHANGED" });
});

test("a request id stays bound over a restart", async () => {
  const first = openLibrary();
  const [source, requestId] = [report(), randomUUID()];
  const { operationId } = await first.apply(await first.preview(source), requestId);
  // A new host and controller on the old storage start with empty maps, so what they know of the
  // request id can come from disk alone.
  const next = () => openLibrary(createTestHost(first.host.storageRoot));
  const second = next();
  // The skill exists by now, so this plan has to name it as replaced. The equal `operationId`
  // proves that the first receipt came back and nothing was installed anew.
  expect(await second.apply(await second.preview(source, replacing), requestId)).toMatchObject({ operationId });
  await expect(next().remove(skillId, requestId)).rejects.toThrow("SKILL_REQUEST_ID_CONFLICT");
});

test("a plan names what forbids it", async () => {
  const { host, install, preview, requests, apply } = openLibrary();
  const named = (name: string) => folderWith({ "SKILL.md": skillText("Body", name) });
  await install(report());
  // Written straight into the library, past the service, so the folder has no proof of being a
  // managed package.
  folderWith({ "mine/SKILL.md": skillText("Body", "mine") }, host.skillLibraryRoot);
  // Replaces a package that also holds a guide, although a draft carries nothing but the text of
  // SKILL.md.
  const draft = { source: { kind: "draft", markdown: skillText() }, scope: "personal", ...replacing } as const;
  const plans = [
    await preview(named("task-planner")),
    await preview(report()),
    await requests.previewSkillInstall(draft),
    await preview(named("other"), replacing),
    await preview(named("mine"), { replaceSkillId: "personal-skill:mine" }),
  ];
  // The rows follow the order of the plans above. The first and the last break two rules at once
  // and must name both.
  expect(plans.map(({ conflicts }) => conflicts)).toEqual([
    ["该名称属于系统技能。", "另一个范围存在同名调用，请先改名。"],
    ["同名技能已存在，请选择更新该技能。"],
    ["完整包更新必须导入完整目录或ZIP，不能只替换正文。"],
    ["更新不能改变技能名称或安装范围。"],
    ["现有目录由外部管理，不能自动接管或覆盖。", "该目录不是可验证的受管技能，不能覆盖。"],
  ]);
  await expect(apply(plans[1]!)).rejects.toThrow("SKILL_PLAN_EXPIRED_OR_CONFLICTED");
});

// The first three fail on their shape: an unknown kind, a key that belongs to the other kind, and
// an additional key. The rest are well formed and are refused further in, by the selection, the
// scope or the lack of a workspace.
test.each([
  [{ source: { kind: "directory", path: "/etc" }, scope: "personal" }, "SKILL_IPC_ARGUMENT_INVALID"],
  [{ source: { kind: "selection", selectionId: "a", markdown: "" }, scope: "personal" }, "SKILL_IPC_ARGUMENT_INVALID"],
  [{ source: { kind: "draft", markdown: "" }, scope: "personal", root: "/etc" }, "SKILL_IPC_ARGUMENT_INVALID"],
  [{ source: { kind: "selection", selectionId: "/etc" }, scope: "personal" }, "SKILL_SELECTION_EXPIRED"],
  [{ source: { kind: "draft", markdown: "" }, scope: "system" }, "SKILL_REQUEST_INVALID"],
  [{ source: { kind: "draft", markdown: "" }, scope: "workspace" }, "SKILL_WORKSPACE_REQUIRED"],
])("the page can't ask for %j", async (request, code) => {
  await expect(openLibrary().requests.previewSkillInstall(request as never)).rejects.toThrow(code);
});

test("consent covers one plan, for a quarter of an hour", async () => {
  const { host, preview, apply } = openLibrary();
  const [shown, other] = [await preview(report()), await preview(report("Other"))];
  const { previews } = authorizeSkillUiPreview(host, other);
  // Names the other plan correctly but is otherwise the authority for the shown one. The
  // comparison of previews lets it through, so `validateAuthority` has to refuse it.
  const forged = { ...authorizeSkillUiPreview(host, shown), previews };
  await expect(host.skillManagement.apply(other.planId, randomUUID(), forged)).rejects.toThrow(
    "SKILL_AUTHORITY_MISMATCH",
  );

  // Without fake timers this moves the date alone, here to one millisecond past the expiry, and
  // leaves real timers running.
  vi.setSystemTime(Date.parse(shown.expiresAt) + 1);
  onTestFinished(() => void vi.useRealTimers());
  await expect(apply(shown)).rejects.toThrow("SKILL_PLAN_EXPIRED_OR_CONFLICTED");
});

test("a source that changed after its preview is not installed", async () => {
  const { preview, apply, folder } = openLibrary();
  const source = report();
  const plan = await preview(source);
  writeFileSync(join(source, "references/guide.md"), "Something else");
  // The failure arises in the install itself, after the user agreed, so it is reported as a
  // receipt with its stage.
  expect(await apply(plan)).toMatchObject({ error: "SKILL_SOURCE_CHANGED", stage: "revalidate-source" });
  expect(existsSync(folder)).toBe(false);
});

test("a cancellation at the last moment brings the old package back", async () => {
  const { host, install, preview, skill } = openLibrary();
  await install(report("Old"));
  const plan = await preview(report("New"), replacing);
  const abort = new AbortController();
  // Set up after the first install, so that its one use falls into the update: the signal is
  // aborted while the host saves.
  vi.spyOn(host, "saved").mockImplementationOnce(async () => abort.abort());
  const receipt = await host.skillManagement.apply(
    plan.planId,
    randomUUID(),
    authorizeSkillUiPreview(host, plan),
    abort.signal,
  );
  expect(receipt).toMatchObject({ status: "cancelled", error: "SKILL_CANCELLED", stage: "transaction" });
  // Text and management are both back, so the package and its proof of origin were restored
  // together.
  expect(skill()).toMatchObject({ skillMarkdown: skillText("Old"), management: "managed" });
});

test("a busy package leaves no receipt, so the request can be repeated", async () => {
  const { host, preview } = openLibrary();
  const plan = await preview(report());
  const requestId = randomUUID();
  // Goes to the service directly, because the controller would keep the first rejection under this
  // id and repeat it.
  const apply = () => host.skillManagement.apply(plan.planId, requestId, authorizeSkillUiPreview(host, plan));
  // Holds the lock of the very package that is to be installed until `release` is called.
  const release = await lock(host.skillLibraryRoot, "report", async () => {});
  await expect(apply()).rejects.toThrow("SKILL_LOCK_BUSY");
  await release();
  expect((await apply()).status).toBe("installed");
});

test("a removal that stumbles after its commit still counts as removed", async () => {
  const { host, install, remove } = openLibrary();
  await install(report());
  const lockFolder = libraryPath(host.skillLibraryRoot, "locks", "report");
  // Takes the lock's folder away while the host saves, so the removal no longer finds it when it
  // has finished its work.
  vi.spyOn(host, "saved").mockImplementationOnce(async () => rmSync(lockFolder, { recursive: true }));
  expect((await remove(skillId)).status).toBe("removed");
});

test("a skill that the user has edited can be updated and removed, once they know what goes with it", async () => {
  const { host, install, remove, folder, user, skill } = openLibrary();
  host.preferences = { ...host.preferences, language: "en-US" };
  await install(report());
  // Changes one file and adds another, so the package differs from its import in both ways.
  const edit = () => {
    writeFileSync(join(folder, "SKILL.md"), skillText("Edited"));
    writeFileSync(join(folder, "notes.txt"), "");
    host.updateSkillRegistry(host.skillRegistry);
  };
  edit();
  expect((await install(report("New"), replacing)).status).toBe("updated");
  expect(user.asked.at(-1)).toContain("The update replaces the changes.");
  // The added file is gone too, which overwriting the files of the new package alone would not
  // achieve.
  expect([skill()?.skillMarkdown, existsSync(join(folder, "notes.txt"))]).toEqual([skillText("New"), false]);

  edit();
  expect((await remove(skillId)).status).toBe("removed");
  // The skill was imported from a folder, but after the edit that can't be proven, so the user
  // gets the stricter warning.
  expect(user.asked.at(-1)).toContain("there is no other copy");
});

test("whoever uninstalls a skill that was written here is told that it is the only copy", async () => {
  const { requests, apply, remove, user } = openLibrary();
  const source = { kind: "draft" as const, markdown: skillText() };
  await apply(await requests.previewSkillInstall({ source, scope: "personal" }));
  await remove(skillId);
  // Nothing was edited here; the recorded source kind `draft` is enough to choose this sentence.
  expect(user.asked.at(-1)).toContain("没有其他副本");
});

test("what a file manager leaves in a package is neither installed nor in the way of its removal", async () => {
  const { install, remove, folder } = openLibrary();
  const source = report();
  writeFileSync(join(source, ".DS_Store"), "view");
  await install(source);
  expect(readdirSync(folder)).not.toContain(".DS_Store");
  // Put into the installed copy this time, where unknown files could pass for changes by the user
  // and hold up the removal.
  for (const name of [".DS_Store", "Thumbs.db", "desktop.ini"]) writeFileSync(join(folder, name), "view");
  expect((await remove(skillId)).status).toBe("removed");
});

test("the host asks in the page's language", async () => {
  const { host, install, remove, user, folder } = openLibrary();
  host.preferences = { ...host.preferences, language: "en-US" };
  await install(report());
  await remove(skillId);
  // The range from space to tilde is printable ASCII, so a leftover Chinese sentence would not
  // match.
  expect(user.asked).toEqual([
    `Save the skill\nreport\nUse when a report is due.\n${folder}\nFiles: 2, bytes: 83\n`,
    expect.stringMatching(/^Uninstall the skill\nreport\nOnly [ -~]+$/),
  ]);
});

test("nothing is written through a link in the library's path", { tags: "posix" }, async () => {
  const { host, install } = openLibrary();
  const elsewhere = createTestFolder();
  // The link takes the place of the library folder itself, before the first install could create
  // it.
  symlinkSync(elsewhere, host.skillLibraryRoot);
  await expect(install(report())).rejects.toThrow("SKILL_DIRECTORY_LINK");
  expect(readdirSync(elsewhere)).toEqual([]);
});
