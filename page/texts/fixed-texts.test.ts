import { expect, test } from "vitest";
import { translated } from "./fixed-texts.ts";

test.each([
  ["Run command finished with exit code 3.", "运行命令失败，退出代码 3。"],
  ["Install Python dependency: tabulate finished successfully.", "安装 Python 依赖 tabulate已完成。"],
  ["Run command timed out after 600s.", "运行命令超过 600 秒的时限，已停止。"],
  ["42 tests finished", "42 tests finished"],
  ["constructor", "constructor"],
])("%s is told in Chinese", (text, chinese) => expect(translated(text)).toBe(chinese));

test("a long name that itself reads like outcomes is told at once", () => {
  const name = " finished successfully.".repeat(40_000);
  expect(translated(name)).toBe(name.replace(/ finished successfully\.$/, "已完成。"));
});
