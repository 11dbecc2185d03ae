// A game is not built or played here. Its source is searched for the four things that any game has.
import { join } from "node:path";
import type { ProjectFileReader } from "../../../permissions/security/project-files.ts";
import { enumerateRepairProjectSourceFiles } from "../project/project-listing.ts";

const MOST_SOURCE_BYTES = 1024 * 1024;

const checks: [RegExp, string][] = [
  [/<canvas\b|createElement\(["']canvas["']\)|CanvasRenderingContext2D/, "Missing Canvas-based playable game surface."],
  [
    /requestAnimationFrame|setInterval|setTimeout|onKeyDown|onPointerDown|onMouseMove|addEventListener\(["'](?:keydown|keyup|pointer|mousemove|touch)/,
    "Missing immediate player input or a time-stepped game loop.",
  ],
  [/score|reward|collect|supply|coin|pickup|补给|奖励|得分|收集/i, "Missing visible reward or progress feedback."],
  [
    /fail|hazard|enemy|patrol|damage|danger|collision|失败|敌人|巡逻|危险|碰撞/i,
    "Missing visible failure pressure or hazard.",
  ],
];

function collectGameLiveDemoSourceText(projectDirectory: string, read: ProjectFileReader): string {
  const sources = enumerateRepairProjectSourceFiles(join(projectDirectory, "src"))
    .files.filter((path) => /\.(?:[jt]sx?|css|html)$/i.test(path))
    .map((path) => join("src", path));
  return [...sources, "index.html", "prototype.html"]
    .flatMap((path) => read(join(projectDirectory, path), MOST_SOURCE_BYTES).bytes?.toString() ?? [])
    .join("\n");
}

export function gameLiveDemoDeliveryIssues(projectDirectory: string, read: ProjectFileReader): string[] {
  const source = collectGameLiveDemoSourceText(projectDirectory, read);
  return checks.flatMap(([pattern, issue]) => (pattern.test(source) ? [] : issue));
}
