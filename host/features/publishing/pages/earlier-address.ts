import { open, readdir } from "node:fs/promises";
import { join } from "node:path";
import { editedCopyOf } from "../site/edited-copy.ts";
import { DEPLOYMENT_RECORD } from "./deploy-texts.ts";

/** Its first lines say what was published where. */
const READ_BYTES = 8 * 1024;

/** A project's name ends with the time at which it was made. */
const madeAt = (projectName: string) => Number.parseInt(projectName.slice(projectName.lastIndexOf("-") + 1), 36);

interface Published {
  sourcePath: string;
  publicDirectory: string;
}

/** A page goes on as its edited copy, and a project can be published by itself or as the folder that it has built. */
const namesOf = ({ sourcePath, publicDirectory }: Published) => [sourcePath, editedCopyOf(sourcePath), publicDirectory];

/** Where the same page or site was published the last time, as the records say. `present` is the project of this time. */
export async function earlierAddressOf(
  published: Published,
  records: string,
  present?: string,
): Promise<string | null> {
  // Nothing was published yet.
  const names = await readdir(records).catch(() => []);
  for (const name of names.filter((name) => name !== present).toSorted((one, other) => madeAt(other) - madeAt(one))) {
    const record = await readStart(join(records, name, DEPLOYMENT_RECORD)).catch(() => "");
    const lineOf = (name: string) => new RegExp(`^- ${name}: (.+)$`, "m").exec(record)?.[1] ?? "";
    const earlier = namesOf({ sourcePath: lineOf("Source path"), publicDirectory: lineOf("Public directory") });
    const address = lineOf("URL");
    if (/^https?:/.test(address) && namesOf(published).some((name) => earlier.includes(name))) return address;
  }
  return null;
}

async function readStart(path: string): Promise<string> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(READ_BYTES));
  return buffer.toString("utf8", 0, bytesRead);
}
