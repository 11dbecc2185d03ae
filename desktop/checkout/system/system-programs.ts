import { spawn } from "node:child_process";
import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { SystemPrograms } from "../../desktop-runtime.ts";

const opener = { darwin: "open", win32: "explorer.exe" }[process.platform as string] ?? "xdg-open";

export const systemPrograms: SystemPrograms = {
  openAddress: (address) => start(opener, [address]),
  async openPath(path) {
    return (await start(opener, [path])) ? "" : `No program on this machine opens ${path}`;
  },
  async revealPath(path) {
    if (process.platform === "darwin") return start(opener, ["-R", path]);
    if (process.platform === "win32") return start(opener, [`/select,${path}`]);
    const isFolder = await stat(path).then((entry) => entry.isDirectory());
    return start(opener, [isFolder ? path : dirname(path)]);
  },
};

function start(program: string, args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { detached: true, stdio: "ignore" });
    child.once("error", () => resolve(false));
    child.once("spawn", () => {
      child.unref();
      resolve(true);
    });
  });
}
