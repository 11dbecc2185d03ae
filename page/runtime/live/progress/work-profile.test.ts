/*
 * Checks how a text is sorted into a kind of work, and which kind wins when phase and item
 * disagree.
 */
import { expect, test } from "vitest";
import { repairQueuedPhase } from "../../../../shared/website-cloner/website-phases.ts";
import { chooseProfile, detectProfile } from "./work-profile.ts";

// Near misses stand next to the hits: a line break between browser and evidence undoes the website
// match, and "vite" alone is a project while "Vite game" is a game.
test.each([
  [repairQueuedPhase(1, 2), "website"],
  ["浏览器已打开，取证中", "website"],
  ["浏览器已打开\n取证中", "generic"],
  ["Writing the HTML deck", "deck"],
  ["Fetching pages", "generic"],
  ["Publishing to Cloudflare", "deploy"],
  ["Searching the web", "web"],
  ["r2d2", "generic"],
  ["Vite game", "game"],
  ["vite", "project"],
  ["联网查资料", "web"],
  ["联网游戏", "generic"],
  ["Reading sales.csv", "data"],
  ["run_command", "command"],
  ["正在生成", "media"],
  ["正在生成代码", "generic"],
])("%s is work of the kind %s", (text, profile) => {
  expect(detectProfile(text)).toBe(profile);
});

test("a command that says nothing else of its work is a command", () => {
  expect(detectProfile("ls", true)).toBe("command");
  expect(detectProfile("cat sales.csv", true)).toBe("data");
});

// A generic phase gives way to its item, but web yields to project and not to data.
test.each([
  ["deploy", "deck", "deck"],
  ["web", "project", "project"],
  ["web", "data", "web"],
  ["generic", "data", "data"],
  ["image", "website", "website"],
] as const)("a phase of the kind %s with an item of the kind %s makes %s", (phase, item, profile) => {
  expect(chooseProfile(phase, item)).toBe(profile);
});
