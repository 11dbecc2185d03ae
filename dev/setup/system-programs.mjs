import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** What the application and its tests call, by the name of the command or a file, and the Debian package of each. */
const needed = [
  {
    name: "Chromium",
    commands: ["chromium", "chromium-browser", "google-chrome"],
    debian: "chromium",
    brew: "--cask chromium",
  },
  { name: "ripgrep", commands: ["rg"], debian: "ripgrep", brew: "ripgrep" },
  { name: "zsh", commands: ["zsh"], debian: "zsh", brew: "zsh" },
  { name: "git", commands: ["git"], debian: "git", brew: "git" },
  { name: "ffmpeg", commands: ["ffmpeg"], debian: "ffmpeg", brew: "ffmpeg" },
  { name: "Python 3", commands: ["python3"], debian: "python3", brew: "python3" },
];
const chineseFont = { name: "the Noto CJK fonts", debian: "fonts-noto-cjk" };
const pdfReader = { name: "the PDF reader for Python", debian: "python3-pypdf" };
const chineseFontFolders = [
  "/usr/share/fonts/opentype/noto",
  "/usr/share/fonts/noto-cjk",
  "/usr/share/fonts/google-noto-cjk",
];
const macBrowsers = ["/Applications/Chromium.app", "/Applications/Google Chrome.app"];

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
  throw new Error(`Corvanta needs ${names}. Install with: ${installCommand(left)}`);
}

function installCommand(missing) {
  if (process.platform === "darwin") return `brew install ${missing.map((entry) => entry.brew).join(" ")}`;
  return `sudo apt-get install ${missing.map((entry) => entry.debian).join(" ")}`;
}

function findMissing() {
  const missing = needed.filter((entry) => !entry.commands.some(isOnPath));
  if (process.platform === "darwin") {
    return missing.filter((entry) => entry.name !== "Chromium" || !macBrowsers.some((path) => existsSync(path)));
  }
  if (process.platform === "linux" && !chineseFontFolders.some((path) => existsSync(path))) missing.push(chineseFont);
  // Elsewhere the application offers to install it when it first meets a PDF.
  if (isOnPath("apt-get") && !existsSync("/usr/lib/python3/dist-packages/pypdf")) missing.push(pdfReader);
  return missing;
}

function isOnPath(command) {
  const endings = process.platform === "win32" ? [".exe", ".cmd"] : [""];
  return (process.env.PATH ?? "")
    .split(delimiter)
    .some((folder) => endings.some((ending) => existsSync(join(folder, command + ending))));
}
