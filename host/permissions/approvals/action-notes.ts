// What runs without a question is noted in a small file of its own before it begins: writing the whole workbench each time
// would hold up every command.
import { hash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const folderOf = ({ storageRoot }: CorvantaBackendHost) => join(storageRoot, "actions-under-way");
const fileOf = (host: CorvantaBackendHost, sessionId: string) =>
  join(folderOf(host), `${hash("sha256", sessionId)}.json`);

export function noteAction(host: CorvantaBackendHost, sessionId: string, action: object): void {
  try {
    mkdirSync(folderOf(host), { recursive: true });
    writeFileSync(fileOf(host, sessionId), JSON.stringify([sessionId, action]), { mode: 0o600 });
  } catch (error) {
    // The workbench's next save names it too.
    console.warn("An action can't be noted before it runs:", error);
  }
}

export function removeNote(host: CorvantaBackendHost, sessionId: string): void {
  try {
    rmSync(fileOf(host, sessionId), { force: true });
  } catch (error) {
    console.warn("The note of an action stays:", error);
  }
}

/** The notes that the last run has left, which are gone afterwards. */
export function takeNotes(host: CorvantaBackendHost): unknown[] {
  let names: string[] = [];
  try {
    names = readdirSync(folderOf(host));
  } catch {
    // Nothing has run without a question yet.
  }
  return names.flatMap((name) => {
    const path = join(folderOf(host), name);
    try {
      const note: unknown = JSON.parse(readFileSync(path, "utf8"));
      rmSync(path);
      return [note];
    } catch (error) {
      console.warn("The note of an action can't be read:", error);
      return [];
    }
  });
}
