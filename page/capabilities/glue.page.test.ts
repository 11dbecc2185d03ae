/*
 * Runs the hub together with the composer, the panels and the shell in a browser page, with
 * recorded services for the API. The parts are started once; before each test the secondary
 * surface, the registries and the expert catalog are set afresh through the shared state. The
 * tests then follow the way from a catalog card to a panel or to the draft, and check where text,
 * focus and scroll position end up. They share one page, so what the reset doesn't touch carries
 * over to the next test.
 */
import { render as draw, html } from "lit-html";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import { openComposer, skill } from "../composer/composer.fixture.ts";
import { getComposerText } from "../composer/editing/composer-text.ts";
import { neighbours } from "../composer/neighbours.ts";
import { panelHead } from "../controls/panels/panel-head.ts";
import { startFeatures } from "../features/glue.ts";
import { panels } from "../features/panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { el } from "../shell/elements.ts";
import { render, renderPlace } from "../shell/render.ts";
import { state } from "../shell/state.ts";
import { externalBrowserApps } from "./catalog/external-browser-app.ts";
import { useCapabilityHubExpert } from "./catalog/hand-off.ts";
import { openCapabilityHubPlugin } from "./catalog/open-plugin.ts";
import { expert, plugin } from "./catalog.fixture.ts";
import { startCapabilities } from "./glue.ts";
import { recordedServices } from "./recorded-services.fixture.ts";
import { persistSkillSwitch, removeCapabilityHubSkill, toggleCapabilityHubSkill } from "./skills/registry-actions.ts";
import { startTour } from "./tour/glue.ts";

const services = recordedServices();
/**
 * A sent prompt stays pending for good, so a test can look at the call without a reply changing
 * the page.
 */
const enqueuePrompt = vi.fn<CorvantaApi["enqueuePrompt"]>(() => new Promise(() => {}));
const removeSkill = vi.fn<CorvantaApi["removeSkill"]>();
const members: Partial<CorvantaApi> = {
  ...services.api,
  enqueuePrompt,
  removeSkill,
  // Echoes the skills it is given, so after a switch the registry holds just what the page sent.
  updateSkillRegistry: async ({ skills }) => ({ skills, lastUpdatedAt: "" }),
};

const button = (name: string) => page.getByRole("button", { name, exact: true });
const card = (id: string) => document.querySelector(`[data-hub-open-plugin="plugin-${id}"]`);
/**
 * The hub is imported at its first use, so the card may appear late; the long timeout leaves room
 * for that import.
 */
const open = async (id: string) => userEvent.click(await vi.waitUntil(() => card(id), { timeout: 20_000 }));

// Starting joins handlers and render steps to the page, so it happens once here and not before
// each test.
beforeAll(() => {
  openComposer(members);
  startCapabilities();
  startTour();
  startFeatures({
    "plugin-phone-agent": panels["plugin-phone-agent"],
    "plugin-trial": async () => ({
      // A panel with nothing but its head, since the test needs just the title and the close
      // button.
      mount: (root, { close }) => ({
        render: () => draw(html`${panelHead({ title: "Trial", icon: "books", close })}`, root),
      }),
    }),
  });
});

beforeEach(() => {
  setSecondarySurface("none");
  openComposer(members);
  const plugins = [plugin("trial"), plugin("phone-agent"), plugin("web"), plugin("x-corvanta")];
  // The tests rely on these differences: "mine" can be removed, and "draft" starts with a status
  // that the hub's own switch leaves alone.
  const skills = [skill("feishu-doc"), skill("mine", { removable: true }), skill("draft", { status: "draft" })];
  state.pluginRegistry = { plugins, lastUpdatedAt: "" };
  state.skillRegistry = { skills, lastUpdatedAt: "" };
  // The spread keeps the rest of the bootstrap and replaces the expert catalog alone.
  state.bootstrap = { ...state.bootstrap!, expertCatalog: [expert("coach")] };
  render();
});

test("an app opens in place of the hub, and closing it leads back to the conversation's old place", async () => {
  // 3000px of content in a box 400px high leaves enough room to scroll to both 500 and 900.
  const filler = el.conversationBody.appendChild(
    Object.assign(document.createElement("div"), { style: "min-height: 3000px" }),
  );
  el.conversationBody.style.cssText = "display: block; height: 400px; overflow: auto";
  el.conversationBody.scrollTop = 500;
  neighbours.openComposerCapabilityCatalog("skills");
  await open("trial");
  await expect.element(page.getByRole("heading", { name: "Trial", exact: true })).toBeVisible();
  expect(el.capabilityHub.hidden).toBe(true);
  // Moves the covered conversation, so that 500 at the end proves a restore and not just a
  // position nobody touched.
  el.conversationBody.scrollTop = 900;
  await button("返回会话").click();
  await expect.poll(() => [el.conversationBody.scrollTop, document.activeElement]).toEqual([500, el.composer]);
  filler.remove();
});

test("an app that isn't included says so; a folded member is refused; a web app gets a frame", async () => {
  neighbours.openComposerCapabilityCatalog("skills");
  await expect.element(page.getByText("未包含").first()).toBeVisible();
  await open("phone-agent");
  await expect.element(page.getByText("这个版本不包含手机操作。")).toBeVisible();
  await button("返回会话").click();
  neighbours.openComposerCapabilityCatalog("skills");
  // Opens by id with no card in between, so the refusal has to come from the opening itself.
  await openCapabilityHubPlugin("plugin-x-corvanta");
  await expect.element(page.getByText("该应用当前不可用，请先启用。")).toBeVisible();

  externalBrowserApps.set("plugin-web", { title: "Web", description: "", address: "about:blank" });
  await open("web");
  await expect.element(page.getByTitle("Web")).toBeVisible();
  // This button leads to the catalog and not to the conversation, which is why the hub has to be
  // visible again.
  await button("返回目录").click();
  expect(el.capabilityHub.hidden).toBe(false);
});

test("the surface steps aside for an approval and comes back after it", async () => {
  neighbours.openComposerCapabilityCatalog("experts");
  await expect.element(el.capabilityHub).toBeVisible();
  // The first pass shows the approval: the surface is invisible and the layout can be used,
  // because the approval lies in the layout. The second pass hides it again, and the surface
  // covers an inert layout.
  const seen = [true, false].map((isAsking) => {
    el.approvalModal.classList.toggle("hidden", !isAsking);
    renderPlace("capabilityHub");
    return [el.skillsSurface.checkVisibility(), el.layout.inert];
  });
  expect(seen).toEqual([
    [false, false],
    [true, true],
  ]);
});

test("an expert's prompt joins the draft once, and the marker takes the expert away", async () => {
  await userEvent.type(el.composer, "mine");
  // The second use finds the prompt already in the draft, so "mine" gains one line and not two.
  for (let times = 0; times < 2; times++) useCapabilityHubExpert("coach", "Ask coach");
  expect([getComposerText(), el.composerExpert.textContent.trim()]).toEqual(["mine\nAsk coach", "coach"]);
  await button("移除专家").click();
  expect([state.activeComposerExpert, document.activeElement]).toEqual([null, el.composer]);
});

test("the expert who has answered the latest prompt is asked again with one click", async () => {
  const asked = { id: "asked", role: "user", title: "You", content: "Plan", timestampLabel: "" } as const;
  const expertContext = { expertId: "coach", expertVersion: "1", profileDigest: "sha256:1" };
  // The expert is known from the message's context here, as the draft has no expert of its own
  // yet.
  state.session = { ...state.session!, messages: [{ ...asked, expertContext }] };
  render();
  await button("继续问coach").click();
  expect([state.activeComposerExpert?.expertId, el.composerExpert.textContent.trim()]).toEqual(["coach", "coach"]);
});

test("two quick switches both hold; only the dialog's switch touches a draft", async () => {
  const statuses = () => state.skillRegistry?.skills.map(({ status }) => status);
  // All three start before one has finished. If each wrote back a list taken at the start, the
  // later write would undo the earlier one and a skill would be enabled again.
  await Promise.all(["feishu-doc", "mine", "draft"].map(toggleCapabilityHubSkill));
  expect(statuses()).toEqual(["disabled", "disabled", "draft"]);
  // Unlike the hub's switch, this one also takes a draft, which goes straight to "disabled".
  void persistSkillSwitch("draft");
  await expect.poll(statuses).toEqual(["disabled", "disabled", "disabled"]);
});

test("a declined uninstall changes nothing; an accepted one takes the skill out of the draft", async () => {
  state.activeComposerSkillId = "mine";
  // The code inside the message marks the user's own refusal, so it must not turn up as an error.
  removeSkill.mockRejectedValueOnce(new Error("Error: SKILL_USER_CANCELLED"));
  await removeCapabilityHubSkill("mine");
  expect([state.activeComposerSkillId, state.lastError]).toEqual(["mine", null]);
  // The snapshot no longer holds the skill, so the draft has to let go of it as well.
  removeSkill.mockResolvedValueOnce({ status: "removed", snapshot: { skills: [], lastUpdatedAt: "" } } as never);
  await removeCapabilityHubSkill("mine");
  expect(state.activeComposerSkillId).toBeNull();
});

test("a draft for Feishu waits at a card that goes with the next edit, and is sent once the account is there", async () => {
  const card = page.getByRole("dialog", { name: "连接飞书后使用文档" });
  // Enter brings up the card here instead of sending, since no account is connected yet.
  await userEvent.type(el.composer, "/feishu-doc read it{Enter}");
  await expect.element(card).toBeVisible();
  el.composer.focus();
  // End puts the caret behind the text, so the exclamation mark is a plain edit of the draft.
  await userEvent.keyboard("{End}!");
  await expect.element(card).not.toBeInTheDocument();

  await userEvent.keyboard("{Enter}");
  // Documents need neither the calendar nor the tasks.
  services.stored.withholdsAgenda = true;
  await button("连接飞书").click();
  await button("返回输入框").click();
  // Connecting alone must not send the draft; it takes another Enter from the user.
  expect(enqueuePrompt).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => enqueuePrompt.mock.lastCall?.[0].skillId).toBe("feishu-doc");
});
