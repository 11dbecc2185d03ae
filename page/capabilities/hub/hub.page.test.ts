/*
 * Tests the hub on its own: show mounts it in a new section with mocked callbacks and connectors
 * and gives it a small catalog. The tests act through clicks and keys, or update the hub directly,
 * and compare titles, focus, scroll position and recorded calls. The current hub stays in a shared
 * variable so that the cleanup can destroy it.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { skill } from "../../composer/composer.fixture.ts";
import { socialSourcePluginCatalog } from "../catalog/social-source-entry.ts";
import { expert, plugin } from "../catalog.fixture.ts";
import { heldRequest } from "../recorded-services.fixture.ts";
import { type CapabilityHub, mountCapabilityHub } from "./hub.ts";
import type { HubCatalog } from "./hub-state.ts";

let hub: CapabilityHub;

const catalog: HubCatalog = {
  language: "zh-CN",
  experts: [
    expert("data-analyst", { category: "数据" }),
    expert("lawyer", { availability: "blocked" }),
    expert("content-writer"),
  ],
  plugins: socialSourcePluginCatalog([
    plugin("unranked"),
    plugin("cloudflare-delivery"),
    plugin("html-studio"),
    plugin("x-corvanta", { status: "disabled" }),
    plugin("bili-corvanta"),
    plugin("doz-ariz"),
  ]),
  skills: [skill("planner", { description: "Plans long work" }), skill("mine", { scope: "personal" })],
};

function show(changes: Partial<HubCatalog> = {}) {
  const root = document.body.appendChild(document.createElement("section"));
  // A fixed height makes a long list scroll inside the hub, which the test of the tabs' places
  // needs.
  root.style.height = "700px";
  const connectors = { openModal: vi.fn(), setVisible: vi.fn(), destroy() {} };
  const callbacks = {
    onSelectExpert: vi.fn(),
    onToggleSkill: vi.fn(),
    onOpenPlugin() {},
    onUseSkill() {},
    onToggleSkillImplicit() {},
  };
  const rest = { onUpdateSkill() {}, onRemoveSkill() {}, onClose() {}, onMarkdownInteraction: () => false };
  // The hub gets the very connectors that show returns, so a test can read what the hub called on
  // them.
  hub = mountCapabilityHub(root, { ...callbacks, ...rest, mountConnectors: () => connectors });
  // Changes replace whole lists: a test that passes experts keeps the usual plugins and skills.
  hub.update({ ...catalog, ...changes });
  return { ...callbacks, connectors };
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const titles = () => [...document.querySelectorAll(".catalog-card h3")].map((title) => title.textContent.trim());

afterEach(() => {
  // The hub goes first, while its elements are still in the page.
  hub.destroy();
  document.body.replaceChildren();
});

test("experts are found by scene, category, search and star; a category that has gone lets all through", async () => {
  show();
  await button("用数据做决定").click();
  // The scene lists two slugs, and the catalog has an expert for just one of them.
  expect(titles()).toEqual(["data-analyst"]);
  await expect.element(button("全部")).toHaveAttribute("aria-pressed", "false");
  await button("办公").click();
  // The search is trimmed and compared in lower case, so " LAW" finds "lawyer".
  await userEvent.type(page.getByRole("searchbox"), " LAW");
  expect(titles()).toEqual(["lawyer"]);
  await expect.element(button("召唤")).toBeDisabled();
  // The search has left a single card, so the button's name is unique and the star goes to
  // "lawyer".
  await button("收藏专家").click();
  await userEvent.clear(page.getByRole("searchbox"));
  await button("我的专家").click();
  expect(titles()).toEqual(["lawyer"]);
  // The category chosen above no longer exists in this catalog. Were it still to filter, the grid
  // would be empty.
  hub.update({ ...catalog, experts: [expert("lawyer", { category: "法务" })] });
  expect(titles()).toEqual(["lawyer"]);
});

test("an expert's dialog summons with the first prompt that isn't blank, and closes when the expert is blocked", async () => {
  const { onSelectExpert } = show({ experts: [expert("coach")] });
  await button("coach").click();
  await userEvent.keyboard("{Escape}");
  // The focus has to be back on the card, because the next Enter is meant to open the dialog
  // again.
  await expect.element(button("coach")).toHaveFocus();
  // Without a key in between the second press would belong to the first.
  await userEvent.keyboard("{Enter}{Shift}{Enter}");
  expect(onSelectExpert.mock.calls).toEqual([["coach", "Ask coach"]]);
  await button("coach").click();
  // The dialog is open when the expert becomes blocked, so the update itself has to close it.
  hub.update({ ...catalog, experts: [expert("coach", { availability: "blocked" })] });
  expect(document.querySelector("dialog[open]")).toBeNull();
});

test("apps stand in their fixed order before the skills, and only in the scopes of the system", async () => {
  show();
  hub.setTab("skills");
  // "unranked" comes first in the catalog and last among the apps, so the order can't be that of
  // the input.
  expect(titles()).toEqual(["doz-ariz", "媒体情报站", "html-studio", "unranked", "Skill planner", "Skill mine"]);
  await page.getByRole("combobox").selectOptions("personal");
  expect(titles()).toEqual(["Skill mine"]);
});

test("each tab keeps its search and its place, and the connectors run only while they show", async () => {
  // Forty cards are more than the section can show, so a scroll position of 300 is possible.
  const { connectors } = show({ experts: Array.from({ length: 40 }, (_, at) => expert(`coach ${at}`)) });
  const content = () => document.querySelector(".capability-hub-content")!;
  await userEvent.type(page.getByRole("searchbox"), "coach");
  content().scrollTop = 300;
  // Puts the focus on the tabs for the arrow keys. From the first tab, the left arrow goes round
  // to the last, the connectors.
  await page.getByRole("tab", { name: "专家" }).click();
  await userEvent.keyboard("{ArrowLeft}");
  expect(connectors.setVisible.mock.lastCall).toEqual([true]);
  await userEvent.keyboard("{ArrowLeft}");
  // Four apps and two skills: the search for "coach" belongs to the experts tab and doesn't filter
  // here.
  expect([titles().length, content().scrollTop]).toEqual([6, 0]);
  await userEvent.keyboard("{Home}");
  // Hiding and showing the hub must neither lose the place in the list nor start the connectors,
  // as the experts tab is the one that shows.
  hub.setVisible(false);
  hub.setVisible(true);
  expect([content().scrollTop, connectors.setVisible.mock.lastCall]).toEqual([300, [false]]);
  await expect.element(page.getByRole("searchbox")).toHaveValue("coach");
});

test("a failed action says so in the detail pane, but not after the user has gone back", async () => {
  const { onToggleSkill } = show();
  const late = heldRequest<void>();
  // The first call fails at once; the second stays open until the test rejects it.
  onToggleSkill.mockRejectedValueOnce(new Error("refused")).mockImplementationOnce(late.request);
  hub.setTab("skills");
  await button("Skill mine").click();
  await button("停用").click();
  await expect.element(page.getByRole("alert")).toMatchTextContent("操作未完成，请重试。");
  await button("停用").click();
  // While one action is pending, the skill's other actions are locked as well.
  await expect.element(button("在会话中使用")).toBeDisabled();
  await button("返回目录").click();
  await expect.element(button("Skill mine")).toHaveFocus();
  // Opens the same skill again, so the late failure meets a detail pane that could show it.
  await userEvent.keyboard("{Enter}");
  late.reject(new Error("refused"));
  // The button is enabled once the action has ended, so the check for the alert that follows
  // doesn't come too early.
  await expect.element(button("停用")).toBeEnabled();
  expect(page.getByRole("alert").query()).toBeNull();
});

test("a skill's introduction appears after a rest on its card, describes its button and goes with Escape", async () => {
  show();
  hub.setTab("skills");
  await button("Skill planner").hover();
  // The introduction appears after a delay, so the assertion waits for it.
  await expect.element(button("Skill planner")).toHaveAccessibleDescription("Plans long work");
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Skill planner")).not.toHaveAttribute("aria-describedby");
});

test("favorite experts are still there after a restart", () => {
  const star = () => document.querySelector<HTMLElement>("[data-hub-favorite]")!;
  show();
  // Stored favorites outlast a test, so the star may start in either state; the test compares with
  // that and not with a fixed value.
  const before = star().ariaPressed;
  star().click();
  // A new mount reads the stored ids afresh, which is what a restart comes down to for the hub.
  hub.destroy();
  show();
  expect(star().ariaPressed).not.toBe(before);
});
