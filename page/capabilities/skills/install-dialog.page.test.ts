/*
 * Drives the skill dialog in a real browser page while mocks answer for the host. Each test calls
 * start for a fresh dialog whose mocks succeed by default, replaces single answers with the Once
 * variants, then presses real buttons and reads the dialog's text. Most expected texts are
 * Chinese, so the tests depend on zh-CN being the language in force; the one that switches to
 * English has to switch back.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SkillApplyRequest, SkillInstallPreview } from "../../../shared/skills/skill-install.ts";
import type { SkillInstallReceipt } from "../../../shared/skills/skill-receipts.ts";
import { skill } from "../../composer/composer.fixture.ts";
import { setLanguage } from "../../texts/texts.ts";
import { createSkillManagementUi } from "./install-dialog.ts";

/**
 * The cast is needed because the summary also reads a description and a target path, which are
 * left out here. The conflicts are the part that decides whether Save is enabled.
 */
const plan = (conflicts: string[] = []) =>
  ({
    planId: "plan",
    name: "my-skill",
    fileCount: 1,
    totalBytes: 90,
    warnings: [] as string[],
    conflicts,
  }) as SkillInstallPreview;

function start() {
  // A native dialog has to be in the document before it can be opened as a modal.
  const dialog = document.body.appendChild(document.createElement("dialog"));
  const api = {
    selectSkillInstallSource: vi.fn(async () => ({ selectionId: "picked", label: "folder" })),
    previewSkillInstall: vi.fn(async () => plan()),
    getSkillInstallDraft: vi.fn(async (): Promise<SkillInstallPreview | null> => plan()),
    applySkillInstall: vi.fn(
      async (_: SkillApplyRequest) => ({ status: "installed", loaded: true }) as SkillInstallReceipt,
    ),
  };
  const updated = vi.fn();
  return { dialog, api, updated, installer: createSkillManagementUi(dialog, api, updated) };
}

const button = (name: string) => page.getByRole("button", { name });
const says = (text: string) => expect.element(page.getByRole("dialog")).toMatchTextContent(text);

// Removes the dialog of the finished test; otherwise the role lookups of the next one would find
// two.
afterEach(() => document.body.replaceChildren());

test("an edit drops the plan; a declined or unloaded save keeps it, and every attempt is a new request", async () => {
  const { dialog, api, updated, installer } = start();
  installer.create();
  await button("预览").click();
  await says("1 个文件，90 字节");
  await page.getByRole("textbox").click();
  await userEvent.keyboard("more");
  // The typed text dropped the plan, and without a plan there is nothing to save.
  await expect.element(button("保存")).toBeDisabled();

  await button("预览").click();
  // The code sits inside the text that Electron wraps around a rejected call, so this also checks
  // that a cancellation is found in the middle of a message.
  api.applySkillInstall.mockRejectedValueOnce(
    new Error("Error invoking remote method 'x': Error: SKILL_USER_CANCELLED"),
  );
  // An installed skill that was not loaded counts as unsaved. The receipt carries no error of its
  // own, so the dialog's general text appears.
  api.applySkillInstall.mockResolvedValueOnce({ status: "installed", loaded: false } as SkillInstallReceipt);
  // Save is pressed twice with no preview in between, which works only if a failed attempt leaves
  // the plan in place.
  for (const told of ["已取消保存。", "技能未保存，请重试。"]) {
    await button("保存").click();
    await says(told);
  }
  await button("保存").click();
  expect([dialog.open, updated.mock.calls.length]).toEqual([false, 1]);
  // Three attempts must have sent three different ids; a repeated one would shrink the set.
  expect(new Set(api.applySkillInstall.mock.calls.map(([{ requestId }]) => requestId)).size).toBe(3);
});

test("an update previews the picked source for that skill at once, and a conflict bars the save", async () => {
  const { api, installer } = start();
  api.previewSkillInstall.mockResolvedValueOnce(plan(["名称不能更改。"]));
  await installer.update(skill("mine", { management: "managed", scope: "workspace" }), "zip");
  // The purpose of the form is not part of the request, and the skill's own scope is kept.
  expect(api.previewSkillInstall).toHaveBeenCalledWith({
    source: { kind: "selection", selectionId: "picked" },
    scope: "workspace",
    replaceSkillId: "mine",
  });
  await says("名称不能更改。");
  await expect.element(button("保存")).toBeDisabled();
});

test("the agent's draft is saved as it was planned, and a thread without one says so", async () => {
  const { api, installer } = start();
  await installer.review("thread");
  await button("保存").click();
  // No preview ran here, so the plan id can only come from the draft.
  expect(api.applySkillInstall.mock.lastCall?.[0].planId).toBe("plan");
  api.getSkillInstallDraft.mockResolvedValueOnce(null);
  await installer.review("thread");
  await says("本会话还没有技能草稿。");
});

test("a refusal is explained, and names its file", async () => {
  const { api, installer } = start();
  api.previewSkillInstall.mockRejectedValueOnce(new Error("SKILL_PACKAGE_TAMPERED: notes.md"));
  await installer.import("zip");
  await says("已安装的副本被改动过");
  await says("notes.md");
});

test("a conflict is worded in the window's language", async () => {
  setLanguage("en-US");
  // Registered before anything can fail, so the language is restored even when the test does not
  // pass.
  onTestFinished(() => void setLanguage("zh-CN"));
  const { api, installer } = start();
  api.previewSkillInstall.mockResolvedValueOnce(plan(["该名称属于系统技能。"]));
  await installer.import("directory");
  await says("A built-in skill has this name.");
});
