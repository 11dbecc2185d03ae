import { spawn } from "node:child_process";
import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { SystemPrograms } from "../../desktop-runtime.ts";

interface Call {
  program: string;
  args: string[];
  /** For a program of Windows that reads its command line in its own way. */
  isVerbatim?: boolean;
}

interface Openers {
  address(address: string): Call;
  path(path: string): Call;
  reveal(path: string): Call | Promise<Call>;
}

const otherOpeners: Openers = {
  address: (address) => ({ program: "xdg-open", args: [address] }),
  path: (path) => ({ program: "xdg-open", args: [path] }),
  async reveal(path) {
    const isFolder = await stat(path).then((entry) => entry.isDirectory());
    return { program: "xdg-open", args: [isFolder ? path : dirname(path)] };
  },
};

const openers: Partial<Record<NodeJS.Platform, Openers>> = {
  darwin: {
    address: (address) => ({ program: "open", args: [address] }),
    path: (path) => ({ program: "open", args: [path] }),
    reveal: (path) => ({ program: "open", args: ["-R", path] }),
  },
  win32: {
    // The file manager takes an address with a query for a folder.
    address: (address) => ({ program: "rundll32.exe", args: ["url.dll,FileProtocolHandler", address] }),
    // It would take a comma for the end of the path.
    path: (path) => ({ program: "explorer.exe", args: [`"${path}"`], isVerbatim: true }),
    reveal: (path) => ({ program: "explorer.exe", args: [`/select,"${path}"`], isVerbatim: true }),
  },
};

/** Whoever finds no program to open something says so within this time; others may run as long as what they opened. */
const refusalMs = 2_000;

export function createSystemPrograms(platform = process.platform): SystemPrograms {
  const { address: openerOf, path: pathOpener, reveal } = openers[platform] ?? otherOpeners;
  return {
    openAddress: (address) => start(openerOf(address)),
    openPath: async (path) => ((await start(pathOpener(path))) ? "" : `No program on this machine opens ${path}`),
    revealPath: async (path) => start(await reveal(path)),
  };

  function start({ program, args, isVerbatim }: Call): Promise<boolean> {
    return new Promise((resolve) => {
      const child = spawn(program, args, { detached: true, stdio: "ignore", windowsVerbatimArguments: isVerbatim });
      const timer = setTimeout(resolve, refusalMs, true);
      const settle = (isOpen: boolean) => {
        clearTimeout(timer);
        resolve(isOpen);
      };
      child.once("error", () => settle(false));
      // The programs of Windows end with any code.
      child.once("exit", (code) => settle(platform === "win32" || code === 0));
      child.unref();
    });
  }
}
