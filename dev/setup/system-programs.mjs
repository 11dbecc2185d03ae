import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";

/** What the application and its tests call, with the package of each. One without `winget` isn't used on Windows. */
const needed = [
  { name: "ripgrep", commands: ["rg"], debian: "ripgrep", brew: "ripgrep", winget: "BurntSushi.ripgrep.MSVC" },
  { name: "zsh", commands: ["zsh"], debian: "zsh", brew: "zsh" },
  { name: "git", commands: ["git"], debian: "git", brew: "git", winget: "Git.Git" },
  { name: "ffmpeg", commands: ["ffmpeg"], debian: "ffmpeg", brew: "ffmpeg", winget: "Gyan.FFmpeg" },
  { name: "Python 3", commands: ["python3"], debian: "python3", brew: "python3", winget: "Python.Python.3.13" },
];
const browser = {
  name: "Chromium",
  commands: ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"],
  debian: "chromium",
};
const chineseFont = { name: "the Noto CJK fonts", debian: "fonts-noto-cjk" };
const pythonLibraries = [
  { name: "the PDF reader for Python", debian: "python3-pypdf python3-pycryptodome", folder: "pypdf" },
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
      ["install", "-y", "-q", "--no-install-recommends", ...missing.flatMap((entry) => entry.debian.split(" "))],
      quiet,
    );
  }
  const left = findMissing();
  if (left.length === 0) return;
  const names = left.map((entry) => entry.name).join(", ");
  throw new Error(`Corvanta needs ${names}. ${installAdvice(left)}`);
}

function installAdvice(missing) {
  if (process.platform === "win32")
    return `Install with: winget install ${missing.map((entry) => entry.winget).join(" ")}\nThen open a new terminal.`;
  if (process.platform === "darwin")
    return `Install with: brew install ${missing.map((entry) => entry.brew).join(" ")}\nHomebrew itself is at https://brew.sh`;
  return `Install with: sudo apt-get install ${missing.map((entry) => entry.debian).join(" ")}`;
}

function isMissing({ name, commands, winget }) {
  if (process.platform !== "win32") return !commands.some(isOnPath);
  return name === "Python 3" ? !findWindowsPython() : winget !== undefined && !commands.some(isOnPath);
}

/**
 * Windows has an alias of this name also without a Python, where it only opens the store. So it has to run. Python's own
 * installer usually puts no more than the launcher on the PATH, which knows where the program is.
 */
function findWindowsPython() {
  const answerOf = (command, ...args) => {
    const env = { ...process.env, PYTHONUTF8: "1" };
    const { status, stdout } = spawnSync(command, args, { encoding: "utf8", windowsHide: true, env });
    return status === 0 ? stdout.trim() : "";
  };
  if (answerOf("python.exe", "--version").startsWith("Python 3")) return true;
  const program = answerOf("py.exe", "-3", "-c", "import sys; print(sys.executable)");
  if (program) process.env.PATH = `${dirname(program)}${delimiter}${process.env.PATH}`;
  return program !== "";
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
