/*
 * Drives the security center in a browser against a small fake host that keeps its rules in
 * `stored`. Each test draws the controls, presses elements found by their data attributes, and
 * checks both the page and what reached the host. Replacing `stored` in the middle of a test plays
 * a change made elsewhere, because the page still holds the older revision. The three tests cover
 * a conflict with its retry, refused rules, and a failed first read followed by a removal and a
 * reset.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SecurityCenterSnapshot, SecurityCenterUpdate } from "../../../shared/approvals/security-center.ts";
import "../../styles/page.css";
import { setLanguage } from "../../texts/texts.ts";
import { createSecurityCenterControls, type SecurityCenterControls } from "./security-center.ts";

let stored: SecurityCenterSnapshot;
let controls: SecurityCenterControls;

const getSettings = vi.fn(async () => stored);
/**
 * Refuses an outdated revision with a message that the page recognizes as a conflict by its
 * wording. Otherwise the section sent replaces the stored one whole, so a list left out of it
 * would be lost. A reset only raises the revision here; no list is emptied.
 */
const updateSettings = vi.fn(async ({ expectedRevision, resetSection: _, ...section }: SecurityCenterUpdate) => {
  if (expectedRevision !== stored.revision) throw new Error("Security center settings revision is stale.");
  stored = { ...stored, ...section, revision: stored.revision + 1 } as SecurityCenterSnapshot;
  return stored;
});

/**
 * The argument continues the attribute name: `page="files"` becomes
 * `[data-security-page="files"]`. Despite the assertion the result can be null, which some tests
 * check for.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(`[data-security-${selector}]`)!;
const press = (selector: string) => userEvent.click(find(selector));
const status = () => find("status").textContent;
const rows = (group: string) => [...find(`rows="${group}"`).querySelectorAll("code")].map((code) => code.textContent);

/**
 * Types without clicking the input first, so it also relies on the opened editor taking the focus.
 */
async function add(group: string, rule: string): Promise<void> {
  await press(`add="${group}"`);
  await userEvent.keyboard(`${rule}{Enter}`);
}

// Call counts start at zero for each test. The fixture holds a file deny list that the page
// doesn't show and a workspace without rules, which the legacy text must leave out.
beforeEach(() => {
  setLanguage("en-US");
  vi.clearAllMocks();
  stored = {
    revision: 1,
    commands: { deny: [], ask: ["python"], allow: [] },
    files: { allow: [], ask: [], deny: ["/hidden"] },
    network: { blockAll: false, allow: ["example.com"], deny: [] },
    builtInFileAskRules: ["~/.ssh/"],
    legacyWorkspaceCommands: [
      { workspacePath: "/own", rules: { deny: ["rm", "dd"], ask: [], allow: [] } },
      { workspacePath: "/none", rules: { deny: [], ask: [], allow: [] } },
    ],
  };
  const root = document.createElement("section");
  document.body.replaceChildren(root);
  controls = createSecurityCenterControls(root, { getSettings, updateSettings });
});

test("a rule that meets a conflict is added to the newer rules by the retry, with the hidden list intact", async () => {
  controls.render(true);
  await press('page="files"');
  // The host is now at revision 2 while the page still sends 1, so the coming add is refused.
  stored = { ...stored, revision: 2, files: { ...stored.files, ask: ["/theirs"] } };
  await add("files.ask", " /mine ");
  await expect.poll(status).toMatch("Rules changed elsewhere");
  // The failed save has already read revision 2, so the retry adds "/mine" to a list that contains
  // "/theirs".
  await press("retry");
  await expect.poll(() => rows("files.ask")).toEqual(["~/.ssh/", "/theirs", "/mine"]);
  expect(stored.files.deny).toEqual(["/hidden"]);
  expect(find('editor="files.ask"')).toBeNull();
  expect(find("builtin").querySelector("button")).toBeNull();
});

test("a duplicate is refused before it is sent, and the host's refusal is explained beside the rule", async () => {
  controls.render(true);
  await press('page="network"');
  // Network rules are compared in lower case, so this equals the stored "example.com".
  await add("network.allow", "Example.COM");
  await expect.element(page.getByRole("textbox")).toHaveAccessibleDescription("This rule already exists.");
  expect(updateSettings).not.toHaveBeenCalled();

  updateSettings.mockRejectedValueOnce(new Error("Network rules require domain names."));
  // The refused text is still in the focused input, so this makes it "Example.COM/x", which is no
  // duplicate and reaches the host.
  await userEvent.keyboard("/x{Enter}");
  await expect.element(page.getByRole("textbox")).toHaveAccessibleDescription(/^Enter a domain/);
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(find('add="network.allow"'));
  // Cancelling the refused rule also clears its message and the offer to retry.
  expect([status(), find("retry").hidden]).toEqual(["", true]);

  await press("block-all");
  expect(stored.network).toEqual({ blockAll: true, allow: ["example.com"], deny: [] });
});

test("after a failed first read nothing can be changed until the rules are loaded; a reset asks first", async () => {
  getSettings.mockRejectedValueOnce(new Error("offline"));
  controls.render(true);
  await press('page="commands"');
  expect(status()).toBe("Could not finish: offline");
  expect(find('add="commands.ask"')).toBeDisabled();
  expect(find("empty")).toBeNull();

  await press("reload");
  expect(find("legacy").textContent.trim()).toMatch(/^Additional workspace rules · \/own\s.*Deny · rm · dd$/s);
  await page.getByRole("button", { name: "Remove python" }).click();
  expect(stored.commands.ask).toEqual([]);
  await press("reset");
  // The one call so far is the removal; pressing reset only asks for confirmation.
  expect(updateSettings).toHaveBeenCalledOnce();
  await press("reset-confirm");
  // The removal raised the revision from 1 to 2, and the reset must carry the new one.
  expect(updateSettings).toHaveBeenLastCalledWith({ expectedRevision: 2, resetSection: "commands" });
});
