// A game is not built or played here. Its source is searched for the four things that any game has: for their usual
// words, and where a game has words of its own, for what the code does.
import { join } from "node:path";
import type { ProjectFileReader } from "../../../permissions/security/project-files.ts";
import { enumerateRepairProjectSourceFiles } from "../project/project-listing.ts";

const MOST_SOURCE_BYTES = 1024 * 1024;

/** True if something that grows is written on the screen: what a player gathers can have any name. */
function showsProgress(source: string): boolean {
  const growing = /\b(\w{3,})\s*(?:\+\+|\+=)|\bset(\w{3,})\(\s*\(?(\w+)\)?\s*=>\s*\3\s*\+/g;
  const names = [...source.matchAll(growing)].flatMap(([, name, state]) => name ?? state ?? []);
  const shown = [...source.matchAll(/\$\{([^{}]*)\}|>[^<>{}]*\{([^{}]*)\}|\bfillText\(([^,]*)/g)].map((match) =>
    match.slice(1).join(" ").toLowerCase(),
  );
  return [...new Set(names)].some((name) => shown.some((text) => text.includes(name.toLowerCase())));
}

/** True if things can meet, and a run can be over: rocks that sink a boat are a hazard too. */
const canEnd = (source: string): boolean =>
  /\bMath\.(?:hypot|sqrt|abs)\(|overlap|intersect|collid|touches|\.x\s*\+\s*[\w.]+\s*[<>]/i.test(source) &&
  /restart|reset|\bagain\b|retry|game\s?over|\blives\b|重新|重来|再来|再玩|游戏结束/i.test(source);

const checks: [words: RegExp, issue: string, isSeen?: (source: string) => boolean][] = [
  [/<canvas\b|createElement\(["']canvas["']\)|CanvasRenderingContext2D/, "Missing Canvas-based playable game surface."],
  [
    /requestAnimationFrame|setInterval|setTimeout|onKeyDown|onPointerDown|onMouseMove|addEventListener\(["'](?:keydown|keyup|pointer|mousemove|touch)/,
    "Missing immediate player input or a time-stepped game loop.",
  ],
  [
    /score|reward|collect|supply|coin|pickup|补给|奖励|得分|收集/i,
    "Missing visible reward or progress feedback.",
    showsProgress,
  ],
  [
    /fail|hazard|enemy|patrol|damage|danger|collision|失败|敌人|巡逻|危险|碰撞/i,
    "Missing visible failure pressure or hazard.",
    canEnd,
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
  return checks.flatMap(([words, issue, isSeen]) => (words.test(source) || isSeen?.(source) ? [] : issue));
}
