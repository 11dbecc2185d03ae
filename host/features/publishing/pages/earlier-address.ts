import { open, readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { editedCopyOf } from "../html-studio/edited-copy.ts";
import { DEPLOYMENT_RECORD } from "./deploy-texts.ts";

/** Its first lines say what was published where. */
const READ_BYTES = 8 * 1024;

/** A project's name ends with the time at which it was made. */
const madeAt = (projectName: string) => Number.parseInt(projectName.slice(projectName.lastIndexOf("-") + 1), 36);

/** Where the same source, or the page that it is an edited copy of, was published the last time before, as the records beside this deploy's folder say. */
export async function earlierAddressOf(sourcePath: string, workingFolder: string): Promise<string | null> {
  const records = dirname(workingFolder);
  const names = (await readdir(records)).toSorted((one, other) => madeAt(other) - madeAt(one));
  for (const folder of names.map((name) => join(records, name)).filter((folder) => folder !== workingFolder)) {
    const record = await readStart(join(folder, DEPLOYMENT_RECORD)).catch(() => "");
    const address = /^- URL: (https?:\/\/\S+)$/m.exec(record)?.[1];
    const published = /^- Source path: (.+)$/m.exec(record)?.[1] ?? "";
    if (address && [published, editedCopyOf(published)].includes(sourcePath)) return address;
  }
  return null;
}

async function readStart(path: string): Promise<string> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(READ_BYTES));
  return buffer.toString("utf8", 0, bytesRead);
}
