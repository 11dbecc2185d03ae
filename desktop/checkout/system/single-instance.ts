import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as wait } from "node:timers/promises";

export interface SingleInstance {
  release(): void;
}

/**
 * Claims a profile for this process. When another process holds it, the arguments go there and nothing is returned.
 * The claim is a lock of the operating system on a database file, so that it ends with its process, however that dies.
 */
export async function claimSingleInstance(
  profile: string,
  args: readonly string[],
  onSecondStart: (args: readonly string[]) => void,
): Promise<SingleInstance | undefined> {
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  chmodSync(profile, 0o700);
  const addressFile = join(profile, "instance.address");
  // Two starts in one instant can each make the other's lock fail, and the holder may not listen yet: whoever finds
  // neither the lock free nor somebody to speak to tries both again.
  for (let attempt = 0; attempt < 50; attempt++) {
    const lock = takeLock(join(profile, "instance.lock"));
    if (lock) return hold(lock, addressFile, onSecondStart);
    const address = existsSync(addressFile) && readFileSync(addressFile, "utf8").split("\n")[0];
    if (address && (await handOver(address, args))) return undefined;
    await wait(50 + Math.random() * 100);
  }
  throw new Error("Corvanta is already running and does not answer.");
}

async function hold(
  lock: DatabaseSync,
  addressFile: string,
  onSecondStart: (args: readonly string[]) => void,
): Promise<SingleInstance> {
  let stopListening = () => {};
  try {
    stopListening = await listen(addressFile, onSecondStart);
  } catch (error) {
    // Whoever has a full disk must get in to free some space. The lock still keeps a second start out.
    console.warn("A second start can't be answered:", (error as Error).message);
  }
  return {
    release() {
      stopListening();
      lock.close();
    },
  };
}

async function listen(addressFile: string, onSecondStart: (args: readonly string[]) => void): Promise<() => void> {
  // Socket paths may hold only about a hundred characters, fewer than many a profile's path has. This folder is short,
  // only its owner can enter it, and nobody can foresee its name.
  const folder = mkdtempSync(join(tmpdir(), "corvanta-"));
  const address = process.platform === "win32" ? `\\\\.\\pipe\\${basename(folder)}` : join(folder, "socket");
  const server = await receive(address, onSecondStart);
  const stop = () => {
    server.close();
    rmSync(folder, { recursive: true, force: true });
  };
  try {
    // In place of the old address, since a full disk has no room for another file.
    writeFileSync(addressFile, `${address}\n`, { flag: existsSync(addressFile) ? "r+" : "w" });
  } catch (error) {
    stop();
    throw error;
  }
  return stop;
}

function takeLock(file: string): DatabaseSync | undefined {
  const database = new DatabaseSync(file);
  try {
    // Nothing is ever written, and a journal on the disk would need room there.
    database.exec("PRAGMA journal_mode = MEMORY; PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE;");
    return database;
  } catch (error) {
    database.close();
    const { message } = error as Error;
    // Nobody can hold a damaged one. The next attempt makes another.
    if (/not a database|malformed/.test(message)) renameSync(file, `${file}.damaged`);
    else if (!/locked/.test(message)) throw error;
    return undefined;
  }
}

function receive(address: string, onSecondStart: (args: readonly string[]) => void): Promise<Server> {
  const server = createServer((socket) => {
    let received = "";
    socket.setEncoding("utf8");
    socket.on("data", (piece) => {
      received += piece;
    });
    socket.on("end", () => {
      try {
        onSecondStart(JSON.parse(received) as string[]);
      } catch {
        console.error("A second start broke off before it had said what it wants.");
      }
      socket.end();
    });
    socket.on("error", (error) => console.error("A second start broke off:", error.message));
  });
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(address, () => resolve(server));
  });
}

/** Returns true if somebody has taken the arguments. */
function handOver(address: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(JSON.stringify(args)));
    socket.once("error", () => resolve(false));
    socket.once("close", (failed) => resolve(!failed));
    socket.resume();
  });
}
