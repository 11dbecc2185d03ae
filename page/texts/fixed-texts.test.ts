/*
 * Checks the fixed texts in both directions: samples with known Chinese, a very long input, and a
 * scan of the host's sources for sentences without a translation.
 */
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { websitePhases } from "../../shared/website-cloner/website-phases.ts";
import { translated } from "./fixed-texts.ts";
import { setLanguage } from "./texts.ts";

test.each([
  ["Run command finished with exit code 3.", "运行命令失败，退出代码 3。"],
  ["Install Python dependency: tabulate finished successfully.", "安装 Python 依赖 tabulate已完成。"],
  ["Run command timed out after 600s.", "运行命令超过 600 秒的时限，已停止。"],
  ["42 tests finished", "42 tests finished"],
  ["constructor", "constructor"],
])("%s is told in Chinese", (text, chinese) => expect(translated(text)).toBe(chinese));

test("a long name that itself reads like outcomes is told at once", () => {
  // The greedy label takes all but the last of the 40,000 endings, so only that one is reworded. A
  // pattern that retried at each ending could take far too long here.
  const name = " finished successfully.".repeat(40_000);
  expect(translated(name)).toBe(name.replace(/ finished successfully\.$/, "已完成。"));
});

test("whatever the host writes of a phase, a reason or a next step has its words in the other language", () => {
  const checkout = join(import.meta.dirname, "../..");
  const sources = globSync("host/**/*.ts", { cwd: checkout }).filter((path) => !/\.(test|fixture)\.ts$/.test(path));
  // Finds only double-quoted literals that directly follow one of the three names and a colon, "
  // =" or an opening parenthesis. Sentences built in other ways are not covered.
  const sentence = /\b(?:currentPhase|nextStep|blockingReason)(?::| =|\()\s*"([^"]+)"/g;
  const written = sources.flatMap((path) =>
    Array.from(readFileSync(join(checkout, path), "utf8").matchAll(sentence), ([, text = ""]) => text),
  );
  written.push(...Object.values(websitePhases));
  const isChinese = (text: string) => /\p{Script=Han}/u.test(text);
  // A scan that found nothing would let both empty-list checks pass.
  expect(written.length).toBeGreaterThan(100);
  // A text that comes back unchanged counts as untranslated.
  const untranslated = (texts: string[]) => texts.filter((text) => translated(text) === text);
  expect(untranslated(written.filter((text) => !isChinese(text)))).toEqual([]);

  // Registered before the switch, so Chinese is restored even if the last check fails.
  onTestFinished(() => setLanguage("zh-CN"));
  setLanguage("en-US");
  expect(untranslated(written.filter(isChinese))).toEqual([]);
});
