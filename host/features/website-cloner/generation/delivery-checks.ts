// A game is not built or played here. Its source is searched for the four things that any game has: for their usual
// words, and where a game has words of its own, for what the code does.
import { join } from "node:path";
import type { ProjectFileReader } from "../../../permissions/security/project-files.ts";
import { enumerateRepairProjectSourceFiles } from "../project/project-listing.ts";

const MOST_SOURCE_BYTES = 1024 * 1024;

/** `count++`, `count = count + 1`, `{ count: state.count + 1 }`, `setCount((old) => old + 1)`, `found.push(` */
const growing = [
  /\b(\w{3,})\s*(?:\+\+|\+=|\.push\()/g,
  /\b(\w{3,})\s*[=:]\s*(?:\w+\.)?\1\s*\+/g,
  /\bset(\w{3,})\(\s*(?:\(?(\w+)\)?\s*=>\s*\2|\1)\s*\+/gi,
];
/** What is put into a text, between tags, on the canvas or into an element. */
const shown =
  /\$\{([^{}]*)\}|>[^<>{}]*\{([^{}]*)\}|\bfillText\(([^,]*)|\b(?:textContent|innerText|innerHTML)\s*=([^;\n]*)/g;

/** True if something that grows is written on the screen: what a player gathers can have any name. */
function showsProgress(source: string): boolean {
  const names = growing.flatMap((pattern) => [...source.matchAll(pattern)].map(([, name]) => name!.toLowerCase()));
  const texts = [...source.matchAll(shown)].map((match) => match.slice(1).join(" ").toLowerCase());
  const words = new Set(texts.join(" ").match(/\w{3,}/g));
  return names.some((name) => words.has(name));
}

const side = String.raw`\.(?:x|y|left|right|top|bottom|row|col(?:umn)?)\b`;
const end = [
  // Things can meet,
  new RegExp(
    String.raw`\bMath\.(?:hypot|sqrt|abs)\(|overlap|intersect|collid|touch(?:es|ing)|\b(?:near|hits?|fits?|reach|distance)\w*\(|${side}\s*(?:===?|[<>]=?|[+-]\s*[\w.]+\s*[<>])`,
    "i",
  ),
  // which changes how the run stands,
  /\bif\s*\([^;{}]{3,200}?\)\s*\{?[^{}]{0,120}?(?:=\s*true\b|\(true\)|-=|--)/,
  // and the player can begin anew.
  /restart|reset|\bagain\b|retry|game\s?over|\blives\b|start over|once more|\bnew (?:game|run|round)\b|重[新来开]|再[来玩试]|游戏结束/i,
];

/** True if a run can be over: rocks that sink a boat are a hazard too. */
const canEnd = (source: string): boolean => end.every((sign) => sign.test(source));

const checks: [words: RegExp, issue: string, isSeen?: (source: string) => boolean][] = [
  [
    /<canvas\b|createElement\(\s*["']canvas["']\s*[,)]|CanvasRenderingContext2D/,
    "Missing Canvas-based playable game surface.",
  ],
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
