/*
 * Drives the controls in a browser page as a user would, against a small host made of two mocks
 * that share the variable stored. Before each test the controls are mounted anew for one thread
 * and folder, at revision 4 in the default mode. A test then clicks by the visible names and
 * checks what was sent to updateAccess; assigning to stored or calling accept() imitates changes
 * made elsewhere.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PermissionAccessSnapshot, PermissionAccessUpdate } from "../../../shared/approvals/permission-access.ts";
import "../../styles/page.css";
import { setLanguage } from "../../texts/texts.ts";
import { createPermissionAccessControls, type PermissionAccessControls } from "./access-controls.ts";

let stored: PermissionAccessSnapshot;
let controls: PermissionAccessControls;
let trigger: HTMLButtonElement;

const getAccess = vi.fn(async () => stored);
/**
 * Guards the revision as a host would: a request made at 4 succeeds only while stored is at 4, and
 * moves it to 5.
 */
const updateAccess = vi.fn(async (request: PermissionAccessUpdate) => {
  if (request.expectedRevision !== stored.revision) throw new Error("Permission revision is stale.");
  const mode = request.action === "set_mode" ? request.mode : stored.globalMode;
  stored = { ...stored, revision: stored.revision + 1, globalMode: mode, effectiveMode: mode };
  return stored;
});

/**
 * Without exact, Full access would also match Allow full access.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const fullAccessSwitch = page.getByRole("switch");
const isDialogOpen = () => document.querySelector("[data-permission-full-confirmation]") !== null;

beforeEach(() => {
  setLanguage("en-US");
  vi.clearAllMocks();
  const resource = { kind: "command", command: "make", fingerprint: "f", workingDirectory: "/w" } as const;
  const owner = { sessionId: "thread", workspacePath: "/w", taskId: "task" };
  stored = {
    revision: 4,
    sessionId: null,
    workspacePath: null,
    savedRules: [],
    sessionModeInherited: false,
    globalMode: "default",
    effectiveMode: "default",
    sessionMode: "default",
    workspaceMode: "default",
    grants: [{ id: "grant", scope: "session", resource, ...owner, createdAt: "", sourceApprovalId: "approval" }],
  };
  trigger = document.createElement("button");
  const managementRoot = document.createElement("section");
  const column = document.createElement("div");
  column.append(managementRoot, trigger);
  document.body.replaceChildren(column);
  controls = createPermissionAccessControls({ trigger, managementRoot, getAccess, updateAccess });
  // No snapshot is passed, so this starts a first read through getAccess.
  controls.render(null, "thread", "/w");
});

afterEach(() => controls.dispose());

async function openDialog(): Promise<void> {
  await button("Default permissions").click();
  // In the default mode the switch doesn't change anything itself but opens the dialog.
  await fullAccessSwitch.click();
}

test("full access goes on only through its dialog, also after a conflict, and off at once", async () => {
  await openDialog();
  await expect.element(button("Cancel")).toHaveFocus();
  await page.getByRole("checkbox").click();
  await expect.element(button("Allow full access")).toBeDisabled();
  await page.getByRole("checkbox").click();
  expect(updateAccess).not.toHaveBeenCalled();

  // The page still holds revision 4, so the first attempt conflicts; the controls then read 5 by
  // themselves, the second attempt sends 5, and turning the mode off later sends 6.
  stored = { ...stored, revision: 5 };
  await button("Allow full access").click();
  await expect.element(page.getByText("Permissions changed elsewhere.", { exact: false })).toBeVisible();
  await button("Allow full access").click();
  await expect.element(button("Full access")).toHaveFocus();
  const mode = { action: "set_mode", scope: "global" };
  expect(updateAccess).toHaveBeenLastCalledWith({ ...mode, mode: "auto", confirm: true, expectedRevision: 5 });

  await button("Full access").click();
  await expect.element(fullAccessSwitch).toHaveFocus();
  await userEvent.keyboard(" ");
  await expect.element(fullAccessSwitch).not.toBeChecked();
  expect(updateAccess).toHaveBeenLastCalledWith({ ...mode, mode: "default", expectedRevision: 6 });
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Default permissions")).toHaveFocus();
});

test("Escape and a change of thread close the dialog without allowing anything", async () => {
  await openDialog();
  await userEvent.keyboard("{Escape}");
  expect([isDialogOpen(), document.activeElement]).toEqual([false, trigger]);
  await openDialog();
  controls.render(null, "other", "/w");
  expect(isDialogOpen()).toBe(false);
  expect(updateAccess).not.toHaveBeenCalled();
});

test("an answer older than what another place has seen is refused, and not read again by every render", async () => {
  // The page has now seen 9 while getAccess still answers with 4, so the read that opening the
  // popover starts is refused as outdated.
  controls.accept({ ...stored, revision: 9, globalMode: "auto", effectiveMode: "auto" });
  await button("Full access").click();
  await expect.element(page.getByText("Permissions changed. Reopen to continue.")).toBeVisible();
  await expect.element(fullAccessSwitch).toBeDisabled();
  getAccess.mockClear();
  // The context is the same and its last read failed, so rendering it again must not start a read.
  controls.render(null, "thread", "/w");
  expect(getAccess).not.toHaveBeenCalled();
});

test("a grant is widened only after a second confirmation", async () => {
  controls.renderManagement(true);
  // This only leaves the widening waiting for confirmation; the request goes out with the second
  // click.
  await button("Save for all").click();
  await expect.element(button("Cancel")).toHaveFocus();
  expect(updateAccess).not.toHaveBeenCalled();
  await button("Confirm").click();
  // No sessionId is sent, because the change comes from the management section, whose context
  // belongs to no thread.
  const saved = { action: "save_rule", grantId: "grant", scope: "global", confirm: true, expectedRevision: 4 };
  expect(updateAccess).toHaveBeenCalledExactlyOnceWith(saved);
  await expect.element(page.getByText("Saved")).toBeVisible();
});
