import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** What the application and its tests call, with the package of each; `windows` names other commands, or none. */
const needed = [
  { name: "ripgrep", commands: ["rg"], debian: "ripgrep", brew: "ripgrep" },
  { name: "zsh", commands: ["zsh"], windows: [], debian: "zsh", brew: "zsh" },
  { name: "git", commands: ["git"], debian: "git", brew: "git" },
  { name: "ffmpeg", commands: ["ffmpeg"], debian: "ffmpeg", brew: "ffmpeg" },
  { name: "Python 3", commands: ["python3"], windows: ["python3", "python", "py"], debian: "python3", brew: "python3" },
];
const browser = {
  name: "Chromium",
  commands: ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"],
  debian: "chromium",
};
const chineseFont = { name: "the Noto CJK fonts", debian: "fonts-noto-cjk" };
const pythonLibraries = [
  { name: "the PDF reader for Python", debian: "python3-pypdf", folder: "pypdf" },
  { name: "the picture library for Python", debian: "python3-pil", folder: "PIL" },
];
const chineseFontFolders = [
  "/usr/share/fonts/opentype/noto",
  "/usr/share/fonts/noto-cjk",
  "/usr/share/fonts/google-noto-cjk",
];

export function bringSystemPrograms() {
  const missing = findMissing();
  if (missing.length === 0) return;
  const isRoot = process.getuid?.() === 0;
  if (isRoot && isOnPath("apt-get")) {
    console.log(`Installing ${missing.map((entry) => entry.name).join(", ")} …`);
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    const quiet = { stdio: ["ignore", "ignore", "inherit"], env };
    spawnSync("apt-get", ["update", "-q"], quiet);
    spawnSync(
      "apt-get",
      ["install", "-y", "-q", "--no-install-recommends", ...missing.map((entry) => entry.debian)],
      quiet,
    );
  }
  const left = findMissing();
  if (left.length === 0) return;
  const names = left.map((entry) => entry.name).join(", ");
  throw new Error(`Corvanta needs ${names}. ${installAdvice(left)}`);
}

function installAdvice(missing) {
  if (process.platform === "win32") return "Install what is missing and put it on the PATH.";
  if (process.platform === "darwin")
    return `Install with: brew install ${missing.map((entry) => entry.brew).join(" ")}`;
  return `Install with: sudo apt-get install ${missing.map((entry) => entry.debian).join(" ")}`;
}

function isMissing(entry) {
  const commands = (process.platform === "win32" && entry.windows) || entry.commands;
  return commands.length > 0 && !commands.some(isOnPath);
}

function findMissing() {
  const missing = needed.filter(isMissing);
  // Their browsers aren't on the PATH: the start looks for them in their usual folders, and says so if none is there.
  if (process.platform === "darwin" || process.platform === "win32") return missing;
  if (isMissing(browser)) missing.push(browser);
  if (process.platform === "linux" && !chineseFontFolders.some((path) => existsSync(path))) missing.push(chineseFont);
  // Elsewhere the application installs them when they are first needed.
  const hasLibrary = ({ folder }) => existsSync(`/usr/lib/python3/dist-packages/${folder}`);
  if (isOnPath("apt-get")) missing.push(...pythonLibraries.filter((library) => !hasLibrary(library)));
  return missing;
}

function isOnPath(command) {
  const endings = process.platform === "win32" ? [".exe", ".cmd"] : [""];
  return (process.env.PATH ?? "")
    .split(delimiter)
    .some((folder) => endings.some((ending) => existsSync(join(folder, command + ending))));
}
