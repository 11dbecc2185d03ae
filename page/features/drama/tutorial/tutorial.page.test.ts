/*
 * Runs the tutorial in a real browser page and checks its guided path, its free form and how media
 * addresses arrive. Buttons are found by their Chinese names, so the tests expect that language.
 * The first four tests go through open, which mounts the tutorial on document.body with shared
 * mocks; the last works on findTutorialMedia alone.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { findTutorialMedia } from "./media.ts";
import { openDramaTutorial } from "./tutorial.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

const onClose = vi.fn();
const onModeChange = vi.fn();

// The mocks and the browser storage are shared by the tests; without clearing them, earlier calls
// and seen marks would show up in later ones.
afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
  vi.clearAllMocks();
});

function open(mode: "quick" | "professional", options: { guided?: boolean } = {}) {
  // Rejects, so the tests run without media files and the steps have to work all the same.
  const resolveMedia = () => Promise.reject(new Error("教程文件不可用"));
  return openDramaTutorial(document.body, { mode, resolveMedia, onClose, onModeChange, ...options }).element;
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const press = (name: string) => button(name).click();
/**
 * Spells out the storage key instead of importing it, so a change of the key, which would forget
 * what users have seen, fails here.
 */
const isSeen = (mode: string) => localStorage.getItem(`corvanta.prompt-corvanta.drama.tutorial.v1.${mode}.seen`);

test("leads through a quick film in five clicks", async () => {
  // Has focus before the tutorial opens, to show at the end that focus returns to it.
  const behind = document.body.appendChild(document.createElement("button"));
  behind.focus();
  open("quick");
  for (const name of ["开始制作", "确认生成", "放大观看", "返回教程", "返回创作"]) {
    await expect.element(page.getByText(`点击「${name}」继续`)).toBeInTheDocument();
    await expect.element(button(name)).toHaveFocus();
    await press(name);
  }
  expect(onClose.mock.calls).toEqual([["complete"]]);
  expect(isSeen("quick")).toBe("1");
  expect(document.activeElement).toBe(behind);
});

test("shows a revision before the overview, and the film before the end", async () => {
  open("professional");
  await press("查看镜头详情");
  // In the guided form the next step stays locked until the revision has been asked for.
  await expect.element(button("查看创作总览")).toBeDisabled();
  await press("AI 修订 · 查看示例");
  await expect.element(page.getByLabelText("画面与动作")).toHaveValue("瑞克在门口停住，回望空荡的走廊，镜头缓慢推近。");
  await press("查看创作总览");
  await expect.element(button("返回创作")).toBeDisabled();
  await press("查看示例成片");
  await press("返回教程");
  await expect.element(button("返回创作")).toHaveFocus();
});

test("Escape closes the film first, then the tutorial", async () => {
  const pressed = vi.fn();
  // Listens where keys end up after bubbling: no key pressed in the tutorial may get this far.
  document.addEventListener("keydown", pressed);
  const tutorial = open("quick");
  await press("开始制作");
  await press("确认生成");
  await press("放大观看");
  await userEvent.keyboard("{Escape}");
  expect(tutorial.isConnected).toBe(true);
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(onClose.mock.calls).toEqual([["close"]]);
  await expect.poll(() => tutorial.isConnected).toBe(false);
  expect(pressed).not.toHaveBeenCalled();
  document.removeEventListener("keydown", pressed);
});

test("the free form can be typed into, gone back in and changed to the other example", async () => {
  open("quick", { guided: false });
  await page.getByLabelText("故事想法").fill("一只猫学会了飞。");
  await press("开始制作");
  await expect.element(page.getByText("一只猫学会了飞。")).toBeVisible();
  await press("上一步");
  await expect.element(page.getByLabelText("故事想法")).toHaveValue("一只猫学会了飞。");
  await press("开始制作");
  await press("查看专业示例");
  await expect.element(page.getByText("01 / 03")).toBeVisible();
  await press("跳过教程");
  expect(onClose.mock.calls).toEqual([["skip"]]);
  expect(onModeChange.mock.calls).toEqual([["professional"]]);
  // Quick was left for the other example rather than ended, so it isn't marked as seen; skipping
  // marks professional.
  expect([isSeen("quick"), isSeen("professional")]).toEqual([null, "1"]);
});

test("asks for each file once, and leaves a film alone while it plays", async () => {
  const answer = Promise.withResolvers<string>();
  const resolve = vi.fn(() => answer.promise);
  const changed = vi.fn();
  const media = findTutorialMedia(resolve, changed);
  expect(media.address("film.mp4")).toBeUndefined();
  // Holds the address as it is now, undefined. The answer that arrives next doesn't show until the
  // hold is released.
  media.hold("film.mp4", true);
  answer.resolve("corvanta-media://film");
  await expect.poll(() => changed.mock.calls.length).toBe(1);
  expect(media.address("film.mp4")).toBeUndefined();
  media.hold("film.mp4", false);
  expect(media.address("film.mp4")).toBe("corvanta-media://film");
  expect(resolve).toHaveBeenCalledTimes(1);
});
