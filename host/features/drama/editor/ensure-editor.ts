import { existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { startProgram } from "../../../core/programs/start-program.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { resolveDravelleLaunch } from "./launch.ts";

const PROBE_TIMEOUT_MS = 1_200;
const START_TIMEOUT_MS = 30_000;
const PROBE_INTERVAL_MS = 500;

/** Returns once the editor answers at the address. One on another machine is its user's own business. */
export async function ensureDravelle(host: CorvantaBackendHost, baseUrl: string): Promise<void> {
  const { hostname } = new URL(baseUrl);
  if (hostname !== "127.0.0.1" && hostname !== "localhost") return;
  if (await answers(baseUrl)) return;

  const root = process.env.CORVANTA_DRAVELLE_ROOT?.trim();
  if (!root) {
    throw new Error(
      "Dravelle 未启动。请设置 CORVANTA_DRAVELLE_ROOT 指向 Dravelle 仓库，Corvanta 会自动启动本机 5199 服务。",
    );
  }
  if (!existsSync(join(root, "package.json"))) throw new Error("CORVANTA_DRAVELLE_ROOT 不是有效的 Dravelle 仓库目录");
  if (!host.dravelleProcess) startEditor(host, root);

  const deadline = performance.now() + START_TIMEOUT_MS;
  while (performance.now() < deadline) {
    if (await answers(baseUrl)) return;
    await wait(PROBE_INTERVAL_MS);
  }
  throw new Error("Dravelle 自动启动超时。请确认 Node.js >=24、依赖已安装，并检查 Dravelle 日志。");
}

/** All projects share it, until it ends or the host does. */
function startEditor(host: CorvantaBackendHost, root: string): void {
  const { command, args, cwd, env } = resolveDravelleLaunch(root);
  const editor = startProgram(command, args, { cwd, env });
  // Unread output would stop it in the end.
  editor.child.stdout.resume();
  editor.child.stderr.resume();
  host.dravelleProcess = editor;
  void editor.closed.then(() => {
    if (host.dravelleProcess === editor) host.dravelleProcess = null;
  });
}

/** An editor that has no page there is running all the same. */
async function answers(baseUrl: string): Promise<boolean> {
  try {
    const { status, body } = await fetch(new URL("/", baseUrl), { signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) });
    await body?.cancel();
    return status < 500;
  } catch {
    return false;
  }
}
